/** The longest message that a member may send, in Unicode code points. */
const longest = 80_000;

export function isTooLong(text: string): boolean {
  // A code point takes one or two units, so most texts need no count.
  if (text.length <= longest) return false;
  return text.length > 2 * longest || codePointCount(text) > longest;
}

function codePointCount(text: string): number {
  let count = 0;
  for (const _ of text) count++;
  return count;
}
