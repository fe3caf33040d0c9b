import { useState } from 'react';
import { useMotionReduce } from '../motion_scope';

export interface ShownRow<T> {
  readonly key: string;
  readonly row: T;
  /** It has left the list, and is only still on screen. */
  readonly leaving: boolean;
}

interface Ghost<T> {
  readonly key: string;
  readonly row: T;
  /** Where it stands among all that is shown. */
  readonly index: number;
}

export interface LeaveState<T> {
  readonly rows: readonly T[];
  readonly ghosts: readonly Ghost<T>[];
}

/**
 * The rows to show: the live ones, and a row that was removed alone, in its old place and as it looked last, until
 * `done` is called with its key.
 */
export function useRowLeave<T>(rows: readonly T[], keyOf: (row: T) => string) {
  const reduce = useMotionReduce();
  const [state, setState] = useState<LeaveState<T>>({ rows, ghosts: [] });
  const sameRows =
    rows.length === state.rows.length && rows.every((row, i) => Object.is(row, state.rows[i]));
  const now = sameRows ? state : afterChange(state, rows, keyOf, reduce);
  if (!sameRows) setState(now);
  return {
    shown: shownRows(now, keyOf),
    done: (key: string) => setState((last) => withoutGhost(last, key)),
  };
}

export function afterChange<T>(
  before: LeaveState<T>,
  rows: readonly T[],
  keyOf: (row: T) => string,
  reduce: boolean,
): LeaveState<T> {
  const live = new Set(rows.map(keyOf));
  const ghosts = before.ghosts.filter(({ key }) => !live.has(key));
  const left = shownRows(before, keyOf)
    .map(({ key, row, leaving }, index) => ({ key, row, leaving, index }))
    .filter(({ key, leaving }) => !leaving && !live.has(key));
  const alone = left.length === 1 && before.rows.length === rows.length + 1;
  return { rows, ghosts: alone && !reduce ? [...ghosts, ...left] : ghosts };
}

export function withoutGhost<T>({ rows, ghosts }: LeaveState<T>, key: string): LeaveState<T> {
  const place = ghosts.find((ghost) => ghost.key === key)?.index ?? Number.POSITIVE_INFINITY;
  return {
    rows,
    ghosts: ghosts
      .filter((ghost) => ghost.key !== key)
      .map((ghost) => (ghost.index > place ? { ...ghost, index: ghost.index - 1 } : ghost)),
  };
}

export function shownRows<T>(
  { rows, ghosts }: LeaveState<T>,
  keyOf: (row: T) => string,
): ShownRow<T>[] {
  const shown = rows.map((row) => ({ key: keyOf(row), row, leaving: false }));
  for (const { key, row, index } of ghosts.toSorted((a, b) => a.index - b.index)) {
    shown.splice(index, 0, { key, row, leaving: true });
  }
  return shown;
}
