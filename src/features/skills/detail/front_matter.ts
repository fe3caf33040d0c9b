const frontMatter = /^\uFEFF?---[ \t]*\n(?:(?!---)[^\n]*\n)*---[ \t]*(?:\n|$)/;

/** The text without the block of facts that it may begin with; one that is never closed is part of the text. */
export function stripFrontMatter(text: string): string {
  const lines = text.replace(/\r\n?/g, '\n');
  const [block] = frontMatter.exec(lines) ?? [];
  return block === undefined ? text : lines.slice(block.length);
}
