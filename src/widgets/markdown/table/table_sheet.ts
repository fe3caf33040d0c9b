import * as CellSizes from './cell_sizes';
import * as PinPlan from './pin_plan';
import type { TableGeometry } from './table_geometry';

/**
 * A table on screen: measures it, and tells the style sheet by attributes how to lay it out. `frame` is the element
 * of the class `sheet`. Nothing of this goes through React, so that it happens between layout and painting.
 */
export class TableSheet {
  readonly #frame: HTMLElement;
  readonly #table: HTMLTableElement;
  readonly scroller: HTMLElement;
  #held: PinPlan.HeldColumn | undefined;

  constructor(frame: HTMLElement) {
    this.#frame = frame;
    this.#table = frame.querySelector('table') as HTMLTableElement;
    this.scroller = this.#table.parentElement as HTMLElement;
  }

  /** Sets or removes `data-…` where that is a change. */
  mark(name: 'natural' | 'overflows' | 'pinned' | 'held' | 'set', value: string | undefined): void {
    const { dataset } = this.#frame;
    if (dataset[name] === value) return;
    if (value === undefined) delete dataset[name];
    else dataset[name] = value;
  }

  /** How much larger than usual the member has set the text. */
  get textScale(): number {
    return Number.parseFloat(getComputedStyle(this.#table).lineHeight) / CellSizes.lineHeight;
  }

  get width(): number {
    return widthOf(this.#table);
  }

  widths(): number[] {
    return [...(this.#table.rows[0]?.cells ?? [])].map(widthOf);
  }

  /** How wide the cells of a column are that never break. */
  unbrokenWidth(column: number): number {
    const padding = CellSizes.padding * this.textScale;
    const widths = this.#cells(column).map((cell) =>
      'wraps' in cell.dataset ? 0 : this.#textBox(cell).width + padding,
    );
    return Math.max(0, ...widths);
  }

  /**
   * Decides which columns stay in sight. Like a `Fitting`, it yields between reading from the page and writing to it,
   * and begins and ends with reading.
   */
  *pinPlan(wish: PinPlan.PinWish): Generator<void, PinPlan.PinPlan> {
    // The rules know all measures at the usual text size.
    const scale = this.textScale;
    const widths = wish.widths.map((width) => width / scale);
    const asking = PinPlan.decide({ ...wish, widths, maxWidth: wish.maxWidth / scale });
    let next = asking.next();
    while (!next.done) {
      const hold = this.holding(grown(next.value, scale));
      yield;
      hold();
      yield;
      next = asking.next(this.#linesIn(next.value.column));
    }
    const { held, ...plan } = grown(next.value, scale);
    return held ? { ...plan, held: grown(held, scale) } : plan;
  }

  /** Reads what has to be known for it; what it returns gives one column this width, and all others their own. */
  holding(held: PinPlan.HeldColumn | undefined): () => void {
    const breakWords = held && this.#breakingWords(held.column, held.width);
    return () => {
      const old = this.#held;
      this.#held = held;
      breakWords?.();
      if (old?.column === held?.column && old?.width === held?.width) return;
      if (old) this.#columns[old.column]?.style.removeProperty('width');
      if (held) this.#columns[held.column]?.style.setProperty('width', `${held.width}px`);
      this.mark('held', held && String(held.column));
    };
  }

  /** Gives every column its width, whatever is in it. */
  setWidths(widths: readonly number[]): void {
    const total = widths.reduce((sum, width) => sum + width, 0);
    const breaking = widths.map((width, column) => this.#breakingWords(column, width));
    for (const breakWords of breaking) breakWords();
    widths.forEach((width, column) => {
      this.#columns[column]?.style.setProperty('width', `${width}px`);
    });
    this.#frame.style.setProperty('--total', `${total}px`);
    this.mark('set', '');
    const [header] = this.#table.rows;
    this.#frame.style.setProperty('--header', `${header?.offsetHeight ?? 0}px`);
  }

  unsetWidths(): void {
    for (const column of this.#columns) column.style.removeProperty('width');
    this.mark('set', undefined);
  }

  /** What is pinned stays at the left; `first` is the width of the first column. */
  pin({ count, width }: PinPlan.PinPlan, [first = 0]: readonly number[]): void {
    this.mark('pinned', count > 0 ? String(count) : undefined);
    if (count === 0) return;
    this.#frame.style.setProperty('--first', `${first}px`);
    this.#frame.style.setProperty('--pinned', `${width}px`);
  }

  geometryWith({ count, width }: PinPlan.PinPlan): TableGeometry {
    const rows = [...this.#table.rows];
    let edge = 0;
    return {
      columnEdges: [0, ...this.widths().map((column) => (edge += column))],
      rowEdges: [...rows.map((row) => row.offsetTop), this.#table.offsetHeight],
      pinnedColumns: count,
      pinnedWidth: width,
    };
  }

  get #columns() {
    return this.#table.querySelectorAll('col');
  }

  #cells(column: number): HTMLElement[] {
    return [...this.#table.rows].flatMap((row) => row.cells[column] ?? []);
  }

  #linesIn(column: number): number {
    const heights = this.#cells(column).map((cell) => this.#textBox(cell).height);
    const lineHeight = CellSizes.lineHeight * this.textScale;
    return Math.max(0, ...heights.map((height) => Math.round(height / lineHeight)));
  }

  /** What it returns lets the words of a column break between their parts where they are too wide for it. */
  #breakingWords(column: number, width: number): () => void {
    const scale = this.#scale;
    const padding = CellSizes.padding * this.textScale;
    const words = this.#cells(column)
      .flatMap((cell) => [...cell.querySelectorAll<HTMLElement>('[data-word]')])
      .map((word) => {
        // One that is broken already is as wide as its pieces.
        const lines = [...word.getClientRects()];
        const whole = lines.reduce((sum, line) => sum + line.width / scale, 0);
        return { word, isTooWide: whole > width - padding };
      });
    return () => {
      for (const { word, isTooWide } of words) {
        if (isTooWide !== 'broken' in word.dataset) word.toggleAttribute('data-broken', isTooWide);
      }
    };
  }

  #textBox(cell: HTMLElement): { width: number; height: number } {
    const range = document.createRange();
    range.selectNodeContents(cell);
    const { width, height } = range.getBoundingClientRect();
    return { width: width / this.#scale, height: height / this.#scale };
  }

  /** Other than 1 while the page around it grows into place. */
  get #scale(): number {
    return this.#table.getBoundingClientRect().width / this.#table.offsetWidth || 1;
  }
}

function grown<T extends { readonly width: number }>(sized: T, scale: number): T {
  return { ...sized, width: sized.width * scale };
}

/** Exact, and without the transforms around the element. */
function widthOf(element: Element): number {
  return Number.parseFloat(getComputedStyle(element).width) || 0;
}
