/** The beginning of a text, of at most `limit` UTF-16 units; a character of two units is not torn apart. */
export function firstUnits(text: string, limit: number): string {
  const isTorn = text.length > limit && /[\ud800-\udbff]/.test(text.charAt(limit - 1));
  return text.slice(0, isTorn ? limit - 1 : limit);
}
