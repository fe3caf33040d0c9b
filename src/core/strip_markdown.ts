/** A text that was cut, or is still being written, may lack the end of its last mark: "**正在写的". */
const halfMark = /(^|[\s\u2e80-\uffef])(?:\*\*|`)(?=[^\s*`])([^*`]*)\*?$/;

/** The text of a message in one plain line: for previews, quotes and search hits. */
export function stripMarkdown(text: string): string {
  const plain = text
    .replace(/\*\*([^*]*)\*\*/g, '$1')
    .replace(/__([^_]*)__/g, '$1')
    .replace(/`([^`]*)`/g, '$1')
    .replace(halfMark, '$1$2')
    .replace(/^#{1,6}\s+/gm, '');
  return linksAsText(plain).replace(/\n+/g, ' ');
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
    if (end < 0 && (close === open + 1 || !/^\([!-~]*$/.test(text.slice(from)))) break;
    result += text.slice(written, open) + text.slice(open + 1, close);
    if (end < 0) return result;
    from = end + 1;
    written = from;
  }
  return result + text.slice(written);
}
