/**
 * While the search is bound to one chat, its text begins with this invisible character. On-screen keyboards tell
 * nothing of a backspace in an empty field, but they do delete this.
 */
export const scopeMark = '\u200b';

export function withoutMark(text: string): string {
  return text.replaceAll(scopeMark, '');
}

/** The text with the mark where it belongs, and the caret where the member left it; undefined when all is well. */
export function mended(text: string, caret: number): { text: string; caret: number } | undefined {
  if (text.startsWith(scopeMark)) return undefined;
  const plain = withoutMark(text);
  return { text: scopeMark + plain, caret: Math.min(caret, plain.length) + 1 };
}
