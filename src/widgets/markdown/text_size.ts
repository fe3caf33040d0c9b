/** In CSS pixels. */
export interface TextSize {
  readonly width: number;
  readonly height: number;
}

/** About what some markdown takes in a column of this width, told from its lines alone. */
export function estimateSize(source: string, column: number): TextSize {
  let width = 0;
  let height = 0;
  let isBelowGap = false;
  let isCode = false;
  for (const line of source.split('\n').map((line) => line.trim())) {
    if (line === '') {
      isBelowGap = true;
      continue;
    }
    if (isBelowGap && height > 0) height += 8;
    isBelowGap = false;
    const isFence = /^(?:```|~~~)/.test(line);
    if (isFence) isCode = !isCode;
    if (isFence || isCode) {
      width = Math.max(width, column);
      height += 18;
    } else if (line.startsWith('|')) {
      width = Math.max(width, column);
      height += 32;
    } else {
      const length = lengthOf(line);
      width = Math.max(width, length);
      height += Math.ceil(length / column) * 21;
    }
  }
  return { width, height };
}

/** Of text without breaks: Chinese characters are square, others about half as wide. */
function lengthOf(text: string): number {
  const narrow = text.replace(/[\u2e80-\uffff]+/g, '').length;
  return narrow * 9.35 + (text.length - narrow) * 17;
}
