/** The beginning of a text, of at most `most` characters as people count them: a family in one picture is one. */
export function firstCharacters(text: string, most: number): string {
  if (text.length <= most) return text;
  const characters = [...new Intl.Segmenter().segment(text)];
  return text.slice(0, characters[most]?.index);
}
