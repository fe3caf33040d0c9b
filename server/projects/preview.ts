/** The beginning of a text in markdown as one plain line, for rows and cards. */
export function previewOf(text: string | undefined): string | undefined {
  return text
    ?.replace(/[*_`#>]+/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 80);
}
