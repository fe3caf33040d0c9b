import * as CellSizes from './cell_sizes';

/* How wide the columns of a table are on a page of its own. */

const least = 112;
const most = 364;
const mostLines = 6;

interface Column {
  /** With all of its text on one line. */
  readonly natural: number;
  /** Some of its cells may break into several lines. */
  readonly wraps: boolean;
  /** The widest of the cells that may not. */
  readonly unbroken: number;
}

/** Breaks long texts into as few lines as let the table fit, and shares out what is left then. */
export function choose(
  columns: readonly Column[],
  room: number,
): { widths: readonly number[]; fits: boolean } {
  const widest = Math.max(0, ...columns.map(({ natural, wraps }) => (wraps ? natural : 0)));
  const fewest = Math.max(1, Math.ceil((widest - CellSizes.padding) / (most - CellSizes.padding)));
  for (let lines = fewest; lines <= mostLines; lines++) {
    const widths = columns.map((column) => widthAt(column, lines));
    if (sum(widths) <= room) return { widths: spread(columns, widths, room), fits: true };
  }
  return { widths: columns.map((column) => widthAt(column, fewest)), fits: false };
}

function widthAt({ natural, wraps, unbroken }: Column, lines: number): number {
  if (!wraps) return natural;
  // Lines are never quite full.
  const share = Math.ceil(((natural - CellSizes.padding) / lines) * 1.08 + CellSizes.padding);
  return Math.min(most, Math.max(least, unbroken, share));
}

/** The longer a text, the more its column gets, but never more than it can use. */
function spread(columns: readonly Column[], widths: readonly number[], room: number): number[] {
  const spread = [...widths];
  let rest = room - sum(spread);
  for (let round = 0; round < 4 && rest > 0.5; round++) {
    const weights = columns.map(({ natural, wraps }, index) =>
      wraps && (spread[index] ?? 0) < natural ? natural : 0,
    );
    const all = sum(weights);
    if (all === 0) break;
    const shared = rest;
    weights.forEach((weight, index) => {
      const width = spread[index] ?? 0;
      const more = weight && Math.min((shared * weight) / all, weight - width);
      spread[index] = width + more;
      rest -= more;
    });
  }
  return spread;
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
