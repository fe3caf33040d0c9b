/** Whether one of the texts holds the words that were typed, whatever their case. */
export function isMatch(typed: string, ...texts: readonly (string | undefined)[]): boolean {
  const words = typed.trim().toLowerCase();
  return texts.some((text) => text?.toLowerCase().includes(words));
}

/** The part of a long text around the first match. */
export function snippetOf(text: string, typed: string): string {
  const at = text.toLowerCase().indexOf(typed.trim().toLowerCase());
  const from = Math.max(0, at - 12);
  const part = text.slice(from, from + 80).replaceAll('\n', ' ');
  return `${from > 0 ? '…' : ''}${part}${from + 80 < text.length ? '…' : ''}`;
}
