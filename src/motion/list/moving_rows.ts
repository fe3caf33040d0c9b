import { useState } from 'react';

export interface MovingRow<T> {
  readonly key: string;
  readonly row: T;
  /** It came after the others, and grows in. */
  readonly born: boolean;
  /** It is gone from the list, and only collapses where it stood. */
  readonly leaving: boolean;
}

/** The rows of a list for `RowCollapse`; `done` forgets one that has collapsed. What is there at first just stands. */
export function useMovingRows<T>(rows: readonly T[], keyOf: (row: T) => string) {
  const [state, setState] = useState({ rows, shown: moved([], rows, keyOf) });
  const isSame =
    rows.length === state.rows.length && rows.every((row, i) => Object.is(row, state.rows[i]));
  const now = isSame ? state : { rows, shown: moved(state.shown, rows, keyOf) };
  if (!isSame) setState(now);
  return {
    shown: now.shown,
    done: (key: string) =>
      setState((last) => ({
        ...last,
        shown: last.shown.filter((row) => !(row.leaving && row.key === key)),
      })),
  };
}

export function moved<T>(
  before: readonly MovingRow<T>[],
  rows: readonly T[],
  keyOf: (row: T) => string,
): readonly MovingRow<T>[] {
  const known = new Map(before.map((row) => [row.key, row]));
  const isFirst = before.length === 0;
  const after: MovingRow<T>[] = rows.map((row) => {
    const key = keyOf(row);
    return { key, row, born: known.get(key)?.born ?? !isFirst, leaving: false };
  });
  const live = new Set(after.map(({ key }) => key));
  before.forEach((row, i) => {
    if (!live.has(row.key)) after.splice(i, 0, { ...row, leaving: true });
  });
  return after;
}
