/** One simple change between two orders of row keys. Anything else is `other`. */
export type KeyOrderDiff =
  | { readonly change: 'same' | 'other' }
  | { readonly change: 'inserted'; readonly key: string; readonly to: number }
  | { readonly change: 'removed'; readonly key: string; readonly from: number }
  | {
      readonly change: 'moved';
      readonly key: string;
      readonly from: number;
      readonly to: number;
    };

type Keys = readonly string[];

const same: KeyOrderDiff = { change: 'same' };
const other: KeyOrderDiff = { change: 'other' };

/** Answers in one pass, without searching for a general edit. */
export function keyOrderDiff(before: Keys, after: Keys): KeyOrderDiff {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  if (start === before.length && start === after.length) return same;

  let tail = 0;
  while (tail < shorter - start && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  const old = before.length - tail - start;
  const fresh = after.length - tail - start;

  if (old === 0 && fresh === 1) return { change: 'inserted', key: after[start] ?? '', to: start };
  if (old === 1 && fresh === 0) return { change: 'removed', key: before[start] ?? '', from: start };
  if (old !== fresh || old < 2) return other;

  const end = start + old - 1;
  const up = after[start];
  if (up !== undefined && up === before[end] && isShifted(after, before, start, end)) {
    return { change: 'moved', key: up, from: end, to: start };
  }
  const down = before[start];
  if (down !== undefined && down === after[end] && isShifted(before, after, start, end)) {
    return { change: 'moved', key: down, from: start, to: end };
  }
  return other;
}

/** Whether the keys after the first of `late` are those of `early` one place further on. */
function isShifted(late: Keys, early: Keys, start: number, end: number): boolean {
  for (let i = start; i < end; i++) if (late[i + 1] !== early[i]) return false;
  return true;
}
