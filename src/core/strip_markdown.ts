/** A text that was cut, or is still being written, may lack the end of its last mark: "**正在写的". */
const halfMark = /(^|[\s\u2e80-\uffef])(?:\*\*|`)(?=[^\s*`])([^*`]*)\*?(…?)$/;
/** Where a part was cut out of a text, the beginning may be missing: "…写完的** 然后", "…文档](https://a.b)". */
const endOfMark = /([^\s*`])(?:\*\*|`)(?=[\s\u2e80-\uffef]|$)/;
const endOfLink = /^([^[\]]*)\]\([^)]*\)/;

/** The text of a message in one plain line: for previews, quotes and search hits. */
export function stripMarkdown(text: string): string {
  return withoutMarks(text).replace(/\n+/g, ' ');
}

/** The same in its own lines, for longer texts; only a table comes as one. */
export function withoutMarks(text: string): string {
  const plain = text
    .replace(/\*\*([^*]*)\*\*/g, '$1')
    .replace(/__([^_]*)__/g, '$1')
    .replace(/`([^`]*)`/g, '$1')
    .replace(halfMark, '$1$2$3')
    .replace(/(?:[*`]+|\s#{2,6})…$/, '…')
    .replace(/^#{1,6}\s+/gm, '')
    // Lines that were joined.
    .replace(/([\s…])#{2,6}\s+/g, '$1')
    // The boxes of a list of things to do.
    .replace(/(^|[\s…])[-*+] \[[ xX]\] /g, '$1');
  const whole = plain.startsWith('…') ? withoutEnds(plain) : plain;
  return tableAsText(linksAsText(whole));
}

function withoutEnds(text: string): string {
  return text
    .replace(/^…[*`]+/, '…')
    .replace(endOfMark, '$1')
    .replace(endOfLink, '$1');
}

/** Only a table has a line below its head, or one row after another. */
const table = /\|\s*:?---|\|\s+\|/;
/** One that was cut in its head comes after a blank line. Pipes between commands have less space before them, or more. */
const cutTable = /(?:^|\S\s\s)\|\s[^|]+(?:\||…$)/;

/** The cells one after the other. */
function tableAsText(text: string): string {
  const isCut = text.endsWith('…') && cutTable.test(text);
  if (!isCut && !table.test(text)) return text;
  const cells = text.replace(/[\s|:-]+/g, (gap) => (gap.includes('|') ? ' ' : gap));
  return cells.trim();
}

/** By hand, in one pass: a pattern would take seconds over a long text of nothing but "[". */
function linksAsText(text: string): string {
  let result = '';
  let written = 0;
  let from = 0;
  for (;;) {
    const open = text.indexOf('[', from);
    const close = open < 0 ? -1 : text.indexOf(']', open);
    if (close < 0) break;
    from = close + 1;
    if (text[from] !== '(') continue;
    const end = text.indexOf(')', from);
    // Without its end, the rest may be a cut address.
    if (end < 0 && (close === open + 1 || !/^\([!-~]*…?$/.test(text.slice(from)))) break;
    result += text.slice(written, open) + text.slice(open + 1, close);
    if (end < 0) return result;
    from = end + 1;
    written = from;
  }
  return result + text.slice(written);
}
