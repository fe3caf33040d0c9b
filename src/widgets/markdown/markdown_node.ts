/** What a markdown text becomes: plain data that views are built from, never markup. */
export type MarkdownNode = string | MarkdownElement;

export interface MarkdownElement {
  readonly tag: MarkdownTag;
  readonly attributes: Readonly<Record<string, string>>;
  readonly children: readonly MarkdownNode[];
}

export type MarkdownTag = BlockTag | 'li' | 'thead' | 'tbody' | 'tr' | 'th' | 'td' | InlineTag;

type BlockTag =
  | 'p'
  | 'h1'
  | 'h2'
  | 'h3'
  | 'h4'
  | 'h5'
  | 'h6'
  | 'ul'
  | 'ol'
  | 'pre'
  | 'blockquote'
  | 'hr'
  | 'table'
  | 'footnotes';

type InlineTag =
  | 'em'
  | 'strong'
  | 'del'
  | 'code'
  | 'a'
  | 'img'
  | 'br'
  | 'sup'
  | 'kelvo-mention'
  /** Its children are the parts of one long word, between which a narrow column may break it. */
  | 'word';

const none: MarkdownElement['attributes'] = {};

export function element(
  tag: MarkdownTag,
  children: readonly MarkdownNode[] = [],
  attributes = none,
): MarkdownElement {
  return { tag, attributes, children };
}

/** The text that a reader sees. */
export function textOf(node: MarkdownNode): string {
  if (typeof node === 'string') return node;
  return node.tag === 'br' ? '\n' : node.children.map(textOf).join('');
}

export function holdsHeading(node: MarkdownNode): boolean {
  return (
    typeof node !== 'string' && (/^h[1-6]$/.test(node.tag) || node.children.some(holdsHeading))
  );
}

/**
 * `next` with every part that is equal to the one at the same place of `old` replaced by it, so that a view
 * sees by identity what has changed.
 */
export function keepEqual<T extends MarkdownNode>(old: readonly T[], next: readonly T[]) {
  const kept = next.map((node, index) => keepEqualNode(old[index], node) as T);
  const isSame = kept.length === old.length && kept.every((node, index) => node === old[index]);
  return isSame ? old : kept;
}

function keepEqualNode(old: MarkdownNode | undefined, next: MarkdownNode): MarkdownNode {
  if (old === next || typeof next === 'string') return next;
  if (old === undefined || typeof old === 'string' || old.tag !== next.tag) return next;
  const children = keepEqual(old.children, next.children);
  const isSame = children === old.children && sameAttributes(old.attributes, next.attributes);
  return isSame ? old : { ...next, children };
}

function sameAttributes(a: MarkdownElement['attributes'], b: MarkdownElement['attributes']) {
  if (a === b) return true;
  const names = Object.keys(a);
  return names.length === Object.keys(b).length && names.every((name) => a[name] === b[name]);
}
