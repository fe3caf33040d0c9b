type CodeColour =
  | 'comment'
  | 'name'
  | 'number'
  | 'attribute'
  | 'string'
  | 'title'
  | 'keyword'
  | 'emphasis'
  | 'strong';

interface CodePart {
  readonly text: string;
  readonly colour?: CodeColour;
}

/** One line of code with its line break. */
export type CodeLine = readonly CodePart[];

/** The kinds of the highlighter by their colour; the others have that of the text around them. */
const kinds: Readonly<Record<CodeColour, string>> = {
  comment: 'comment quote',
  name: 'variable template-variable tag name selector-id selector-class regexp deletion',
  number: 'number built_in builtin-name literal type params meta link',
  attribute: 'attribute',
  string: 'string symbol bullet addition',
  title: 'title section',
  keyword: 'keyword selector-tag',
  emphasis: 'emphasis',
  strong: 'strong',
};

const colours = new Map(
  Object.entries(kinds).flatMap(([colour, names]) =>
    names.split(' ').map((name) => [name, colour as CodeColour]),
  ),
);

/** A node of the tree that the highlighter makes before it writes markup. */
export interface CodeNode {
  readonly scope?: string;
  readonly children: readonly (CodeNode | string)[];
}

export function linesOf(root: CodeNode): CodeLine[] {
  const lines: CodePart[][] = [[]];
  const add = (text: string, colour: CodeColour | undefined) => {
    for (const piece of text.split(/(?<=\n)/)) {
      lines.at(-1)?.push({ text: piece, colour });
      if (piece.endsWith('\n')) lines.push([]);
    }
  };
  const read = (node: CodeNode, outer: CodeColour | undefined) => {
    const colour = colours.get(node.scope?.split('.')[0] ?? '') ?? outer;
    for (const child of node.children) {
      if (typeof child === 'string') add(child, colour);
      else read(child, colour);
    }
  };
  read(root, undefined);
  return lines;
}
