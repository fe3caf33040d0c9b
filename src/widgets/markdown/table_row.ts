/*
 * The cells of one row of a table, as text. A row's outer bars are optional; a bar after a backslash belongs to
 * the cell's text.
 */

export function cellCount(row: string): number {
  return innerBars(row).length + 1;
}

/** Adds cells that hold `filler` at the end. */
export function padCells(row: string, count: number, filler: string): string {
  if (count < 1) return row;
  const text = row.trimEnd();
  const closed = text.endsWith('|') && !text.endsWith('\\|') ? text : `${text}|`;
  return closed + `${filler}|`.repeat(count);
}

/** Makes bars inside inline code part of its text, if the row has `count` cells then. */
export function escapeCodeBars(row: string, count: number): string {
  const escaped = changeSpans(row, codeSpans(row), escapeBars);
  return cellCount(escaped) === count ? escaped : row;
}

/** Makes bars inside formulas such as $|x|$ part of their text. */
export function escapeMathBars(row: string): string {
  if (!row.includes('$') || !row.includes('|')) return row;
  const text = changeSpans(row, codeSpans(row), mask);
  const blocks = matches(text, /\$\$[\s\S]+?\$\$/g);
  const inline = /(?<![\\$\d])\$(?![\s$])(?:\\[^\n]|[^\n$\\])*?[^\s\\$]\$(?![$\d])/g;
  const formulas = [...blocks, ...matches(changeSpans(text, blocks, mask), inline)];
  return changeSpans(
    row,
    formulas.sort(([a], [b]) => a - b),
    escapeBars,
  );
}

/** Cuts off empty cells beyond the last column. */
export function dropEmptyCells(row: string, columns: number): string {
  const bars = innerBars(row);
  let cut = -1;
  for (let index = bars.length - 1; index >= columns - 1; index--) {
    const bar = bars[index] ?? 0;
    const cell = row.slice(bar + 1, bars[index + 1]);
    if (!/^[ \t]*\|?[ \t]*$/.test(cell)) break;
    cut = bar + 1;
  }
  return cut < 0 ? row : row.slice(0, cut);
}

/** Makes cells beyond the last column part of its text. */
export function mergeExtraCells(row: string, columns: number): string {
  let merged = '';
  let from = 0;
  for (const bar of innerBars(row).slice(columns - 1)) {
    merged += `${row.slice(from, bar)}\\`;
    from = bar;
  }
  return merged + row.slice(from);
}

/** Where the bars between two cells stand. */
function innerBars(row: string): number[] {
  const first = row.length - row.trimStart().length;
  const last = row.trimEnd().length - 1;
  const bars: number[] = [];
  for (let at = row.indexOf('|', first + 1); at >= 0 && at < last; at = row.indexOf('|', at + 1)) {
    if (row[at - 1] !== '\\') bars.push(at);
  }
  return bars;
}

/** Start and end of each piece of inline code: from a run of backticks to the next one of its length. */
function codeSpans(row: string): Span[] {
  const runs = [...row.matchAll(/`+/g)];
  // Read from the end, so that each run knows the next one of its length without a search.
  const closers: (number | undefined)[] = [];
  const nextOfLength = new Map<number, number>();
  for (let index = runs.length - 1; index >= 0; index--) {
    const length = runs[index]?.[0].length ?? 0;
    closers[index] = nextOfLength.get(length);
    nextOfLength.set(length, index);
  }
  const spans: Span[] = [];
  for (let index = 0; index < runs.length; index++) {
    const closer = closers[index];
    const [open, close] = [runs[index], runs[closer ?? -1]];
    if (closer === undefined || !open || !close) continue;
    spans.push([open.index, close.index + close[0].length]);
    index = closer;
  }
  return spans;
}

type Span = [start: number, end: number];

function matches(text: string, pattern: RegExp): Span[] {
  return [...text.matchAll(pattern)].map((match) => [match.index, match.index + match[0].length]);
}

function changeSpans(text: string, spans: readonly Span[], change: (part: string) => string) {
  let changed = '';
  let from = 0;
  for (const [start, end] of spans) {
    changed += text.slice(from, start) + change(text.slice(start, end));
    from = end;
  }
  return changed + text.slice(from);
}

function escapeBars(text: string): string {
  return text.replace(/(?<!\\)\|/g, '\\|');
}

/** Keeps the length, so that places stay the same. */
function mask(text: string): string {
  return '\ue000'.repeat(text.length);
}
