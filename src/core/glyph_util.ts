/** The first character of a name, for an avatar without a picture; an emoji stays whole. */
export function glyphOf(text: string): string {
  const code = text.codePointAt(0);
  return code === undefined ? '' : String.fromCodePoint(code);
}
