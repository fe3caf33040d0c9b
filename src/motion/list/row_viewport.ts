import { Emitter, ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import { keyOrderDiff } from './key_order_diff';

/** From `first` up to, and without, `end`. */
interface RowRange {
  readonly first: number;
  readonly end: number;
}

interface ShownRange extends RowRange {
  /** The list was last scrolled upwards. */
  readonly up: boolean;
}

/** Rows come in groups, so that a scroll renders some at once and then none for a while. */
const step = 2;

/**
 * Knows which rows of a scrolling list can be seen. All rows have the same height, so this is arithmetic, and
 * only those near the screen need to be there.
 */
export class RowViewport {
  /** The groups of rows that can be seen, if only in part. */
  readonly onScreen = new ValueNotifier<ShownRange>(
    { first: 0, end: 3 * step, up: false },
    sameValue,
  );
  /** The list was scrolled or has another size. */
  readonly changes = new Emitter();
  rowHeight: number;
  /** How far the list is scrolled, as of the last change. */
  offset = 0;
  /** What can still be scrolled below. */
  rest = 0;
  /** Where the first row begins. */
  top = 0;
  /** The rows in the order that is shown. */
  order: readonly string[] = [];
  #viewHeight = 0;
  #scroller?: HTMLElement;
  #rows?: HTMLElement;

  constructor(rowHeight: number) {
    this.rowHeight = rowHeight;
  }

  /** `rows` holds the rows and lies in `scroller`. Returns what ends the watching. */
  attach(scroller: HTMLElement, rows: HTMLElement): () => void {
    this.#scroller = scroller;
    this.#rows = rows;
    const update = () => this.update();
    const sizes = new ResizeObserver(update);
    sizes.observe(scroller);
    sizes.observe(rows);
    scroller.addEventListener('scroll', update, { passive: true });
    update();
    return () => {
      sizes.disconnect();
      scroller.removeEventListener('scroll', update);
    };
  }

  update(): void {
    if (!this.#scroller || !this.#rows) return;
    const { scrollTop, scrollHeight, clientHeight } = this.#scroller;
    const { up } = this.onScreen.value;
    const isUp = scrollTop === this.offset ? up : scrollTop < this.offset;
    this.offset = scrollTop;
    this.rest = scrollHeight - clientHeight - scrollTop;
    this.top = this.#rows.offsetTop;
    this.#viewHeight = clientHeight;
    const { first, end } = this.visible;
    this.onScreen.value = {
      first: step * Math.floor(first / step),
      end: step * Math.ceil(end / step),
      up: isUp,
    };
    this.changes.emit();
  }

  get visible(): RowRange {
    const indexAt = (offset: number) => Math.max(0, (offset - this.top) / this.rowHeight);
    return {
      first: Math.floor(indexAt(this.offset)),
      end: Math.ceil(indexAt(this.offset + this.#viewHeight)),
    };
  }

  /**
   * What can be scrolled above and below the screen as soon as it shows `known`: rows may be held back for a while.
   * Endless while nothing of it is shown.
   */
  roomIn(known: readonly string[]): { above: number; below: number } {
    const { first, end } = this.visible;
    const isKnown = (key: string) => known.includes(key);
    const highest = this.order.slice(first).find(isKnown);
    const lowest = this.order.slice(0, end).findLast(isKnown);
    if (highest === undefined || lowest === undefined) return { above: Infinity, below: Infinity };
    const moreAbove = known.indexOf(highest) - this.order.indexOf(highest);
    const moreBelow =
      known.length - known.indexOf(lowest) - (this.order.length - this.order.indexOf(lowest));
    return {
      above: this.offset - this.top + moreAbove * this.rowHeight,
      below: this.rest + moreBelow * this.rowHeight,
    };
  }

  scrollTo(offset: number): void {
    if (this.#scroller) this.#scroller.scrollTop = offset;
    this.update();
  }

  /** Takes rows of another height, and keeps the row that lies at `edge` under the top bar in its place. */
  changeRowHeight(rowHeight: number, edge: number): void {
    const { offset, top, rowHeight: before } = this;
    this.rowHeight = rowHeight;
    this.update();
    const rowsAbove = (offset + edge - top) / before;
    if (rowsAbove > 0) this.scrollTo(this.top - edge + rowsAbove * rowHeight);
    else this.scrollTo(offset <= 1 ? 0 : (offset * this.top) / top);
  }

  /**
   * Rows are shown in another order. Those on screen stay where they are, however many came or went above them; whoever
   * sees the first row sees what comes there. With `hold`, that row is not the first of all.
   */
  show(after: readonly string[], { hold = false } = {}): void {
    const before = this.order;
    this.order = after;
    // It is measured again only when the browser lays out the list.
    this.rest += (after.length - before.length) * this.rowHeight;
    if (hold || this.visible.first > 0) this.#holdPlace(before, after);
    this.changes.emit();
  }

  #holdPlace(before: readonly string[], after: readonly string[]): void {
    const { first, end } = this.visible;
    const diff = keyOrderDiff(before, after);
    // Where one on screen has gone, those below it close the gap.
    if (diff.change === 'same' || (diff.change === 'removed' && diff.from >= first)) return;
    const moves = before.slice(first, end).flatMap((key, i) => {
      const now = after.indexOf(key);
      return now < 0 ? [] : [now - first - i];
    });
    // Single ones may have moved to another place of the list.
    const move = moves.sort((a, b) => a - b)[moves.length >> 1];
    if (move) this.scrollTo(this.offset + move * this.rowHeight);
  }
}
