/** Finds the list item that encloses a line. Lines must be asked for in their order; each is read once. */
export class ListColumns {
  readonly #lines: readonly string[];
  #read = 0;
  /** The content columns of the items above, growing: an item hides those above it that begin further in. */
  #columns: number[] = [];

  constructor(lines: readonly string[]) {
    this.#lines = lines;
  }

  /** Where the content begins of the nearest item above `line` that begins it at `limit` or before, or 0. */
  enclosing(line: number, limit: number): number {
    for (; this.#read < line; this.#read++) this.#readLine(this.#lines[this.#read] ?? '');
    return this.#columns.findLast((column) => column <= limit) ?? 0;
  }

  #readLine(line: string): void {
    const text = line.replace(/^(?:[ \t]*>[ ]?)*/, '');
    if (text.trim() === '') return;
    const [, indent = '', marker, space = ''] =
      /^( *)([-*+]|\d{1,9}[.)])([ \t]+|$)/.exec(text) ?? [];
    if (marker === undefined) {
      if (!/^[ \t]/.test(text)) this.#columns = [];
      return;
    }
    const gap = space.length >= 1 && space.length <= 4 ? space.length : 1;
    const column = indent.length + marker.length + gap;
    while ((this.#columns.at(-1) ?? 0) >= column) this.#columns.pop();
    this.#columns.push(column);
  }
}
