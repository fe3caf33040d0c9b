import { type MarkdownElement, type MarkdownNode, textOf } from '../markdown_node';

/* What the text of a table says about its columns, before anything is on screen. */

/** Text above this many units may break into several lines. */
const oneLine = 16;

const wide =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}\u3000-\u303f\uff00-\uffef]/u;

export function rowsOf(table: MarkdownElement): MarkdownElement[] {
  return elementsOf(table).flatMap(elementsOf);
}

export function elementsOf(node: MarkdownElement): MarkdownElement[] {
  return node.children.filter((child) => typeof child !== 'string');
}

/** How wide a text is: 2 for a Chinese, Japanese or Korean character or an emoji, 1 for any other. */
export function unitsOf(text: string): number {
  let units = 0;
  for (const character of text) units += wide.test(character) ? 2 : 1;
  return units;
}

/** Whether a cell may break into several lines: one with a picture or a long text. The others never do. */
export function wraps(cell: MarkdownElement): boolean {
  return holdsPicture(cell) || unitsOf(textOf(cell).slice(0, 2 * oneLine + 2)) > oneLine;
}

/** For each column, whether any of its cells may break. */
export function wrapColumns(table: MarkdownElement): boolean[] {
  const rows = rowsOf(table).map(elementsOf);
  return (rows[0] ?? []).map((_, column) => rows.some(({ [column]: cell }) => cell && wraps(cell)));
}

export interface FirstColumnKind {
  /** It counts the rows, or names groups of them. */
  readonly byContent: boolean;
  /** Its header says so. */
  readonly byHeader: boolean;
}

const countHeaders = ['#', 'no', 'no.', 'id', '序', '序号', '编号', '行号'];
const groupHeaders = ['组', '分组', '类别', '分类', '类型', 'group', 'category'];

/** Whether the first column only leads to the second, which then is worth seeing beside it. */
export function firstColumnKind(table: MarkdownElement): FirstColumnKind {
  const [head, ...rows] = rowsOf(table).map(elementsOf);
  if (!head || head.length < 3) return { byContent: false, byHeader: false };
  const textIn = ([cell]: MarkdownElement[]) => (cell ? textOf(cell).trim() : '');
  const column = rows.map(textIn);
  const counts = column.every((text) => /^[A-Za-z]{0,2}\d{1,4}[a-z]?$/.test(text));
  const runs = column.filter((text, index) => text !== column[index - 1]).length;
  const groups = column.length >= 3 * runs && column.every((text) => unitsOf(text) <= oneLine);
  return {
    byContent: column.length >= 4 && (counts || groups),
    byHeader: [...countHeaders, ...groupHeaders].includes(textIn(head).toLowerCase()),
  };
}

function holdsPicture(node: MarkdownNode): boolean {
  return typeof node !== 'string' && (node.tag === 'img' || node.children.some(holdsPicture));
}
