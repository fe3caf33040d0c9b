interface TextPart {
  readonly text: string;
  /** Where it begins. */
  readonly at: number;
  readonly isMatch: boolean;
}

/** The text in pieces, so that every occurrence of the query stands alone, whatever its case. */
export function partsOf(text: string, query: string): readonly TextPart[] {
  if (query === '') return [{ text, at: 0, isMatch: false }];
  const literal = query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  let at = 0;
  return text
    .split(new RegExp(`(${literal})`, 'giu'))
    .map((part, index) => {
      const piece = { text: part, at, isMatch: index % 2 === 1 };
      at += part.length;
      return piece;
    })
    .filter((part) => part.text !== '');
}
