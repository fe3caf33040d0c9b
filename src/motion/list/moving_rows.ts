import { useState } from 'react';

export interface MovingRow<T> {
  readonly key: string;
  readonly row: T;
  /** It came after the others, and grows in. */
  readonly born: boolean;
  /** It is gone from the list, and only collapses where it stood. */
  readonly leaving: boolean;
}

/**
 * The rows of a list for `RowCollapse`; `done` forgets one that has collapsed. What is there at first just stands, and
 * so does what comes later without being news, such as a further page.
 */
export function useMovingRows<T>(rows: readonly T[], keyOf: (row: T) => string, isNews?: boolean) {
  const [state, setState] = useState({ rows, shown: moved([], rows, keyOf) });
  const isSame =
    rows.length === state.rows.length && rows.every((row, i) => Object.is(row, state.rows[i]));
  const now = isSame ? state : { rows, shown: moved(state.shown, rows, keyOf, isNews) };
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
  isNews = before.length > 0,
): readonly MovingRow<T>[] {
  const known = new Map(before.map((row) => [row.key, row]));
  const after: MovingRow<T>[] = rows.map((row) => {
    const key = keyOf(row);
    return { key, row, born: known.get(key)?.born ?? isNews, leaving: false };
  });
  const live = new Set(after.map(({ key }) => key));
  before.forEach((row, i) => {
    if (!live.has(row.key)) after.splice(i, 0, { ...row, leaving: true });
  });
  return after;
}
