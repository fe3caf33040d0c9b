import * as CellSizes from './cell_sizes';

/** The columns that stay in sight while a table scrolls sideways. */
export interface PinPlan {
  readonly count: 0 | 1 | 2;
  /** Of all of them together. */
  readonly width: number;
  /** One of them that must be narrower than its text, which then breaks into at most three lines. */
  readonly held?: HeldColumn;
}

export interface HeldColumn {
  readonly column: number;
  readonly width: number;
}

export const none: PinPlan = { count: 0, width: 0 };

/** The share of the room that pinned columns may take. */
const pinnedShare = 0.4;
const maxLines = 3;
/** So much must be left for the columns that scroll. */
const leastScrolled = 148;

export interface PinWish {
  /** How wide the columns want to be. */
  readonly widths: readonly number[];
  /** The second column may be pinned too. */
  readonly pinTwo: boolean;
  readonly maxWidth: number;
  /** A held column gets no narrower. */
  readonly floor?: number;
}

/** Yields a column that has to be laid out in a width, and is given the number of lines of its highest cell. */
type Asking<T> = Generator<HeldColumn, T, number>;

export function* decide(wish: PinWish): Asking<PinPlan> {
  const { widths, maxWidth } = wish;
  const [first = 0] = widths;
  if (widths.length < 2) return none;
  const two = wish.pinTwo && widths.length > 2 ? yield* pinTwo(wish) : undefined;
  const plan = two ?? (yield* pinOne(wish));
  if (!plan || maxWidth - plan.width < leastScrolled) return none;
  const { held } = plan;
  if (!held) return plan;
  const total = widths.reduce((sum, width) => sum + width, 0);
  if (maxWidth < total - (widths[held.column] ?? 0) + held.width) return plan;
  // Held, the column would leave nothing to scroll for.
  return held.column === 1 && maxWidth - first >= leastScrolled ? { count: 1, width: first } : none;
}

function* pinTwo(wish: PinWish): Asking<PinPlan | undefined> {
  const { widths, maxWidth, floor = 0 } = wish;
  const [first = 0, second = 0] = widths;
  const room = maxWidth * pinnedShare - first;
  if (room >= second) return { count: 2, width: first + second };
  const held = { column: 1, width: Math.max(room, floor) };
  if (room <= CellSizes.padding || !(yield* fitsInLines(wish, held))) return undefined;
  return { count: 2, width: first + held.width, held };
}

function* pinOne(wish: PinWish): Asking<PinPlan | undefined> {
  const { widths, maxWidth, floor = 0 } = wish;
  const [first = 0] = widths;
  const room = maxWidth * pinnedShare;
  if (room >= first) return { count: 1, width: first };
  const held = { column: 0, width: Math.max(room, floor) };
  return (yield* fitsInLines(wish, held)) ? { count: 1, width: held.width, held } : undefined;
}

function* fitsInLines({ widths }: PinWish, held: HeldColumn): Asking<boolean> {
  const text = (widths[held.column] ?? 0) - CellSizes.padding;
  // Too long even if every line were full: that needs no layout.
  const most = (held.width - CellSizes.padding + CellSizes.fontSize) * maxLines;
  return text <= most && (yield held) <= maxLines;
}
