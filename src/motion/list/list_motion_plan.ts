type Keys = readonly string[];

/** Whether a change is small enough to be followed: few rows come, go, or leave their order. */
export function playable(before: Keys, after: Keys): boolean {
  if (before.length === 0 || after.length === 0) return false;
  const oldIndex = new Map(before.map((key, index) => [key, index]));
  const kept = after.map((key) => oldIndex.get(key)).filter((index) => index !== undefined);
  const added = after.length - kept.length;
  const staying = new Set(after);
  const removed = before.filter((key) => !staying.has(key)).length;
  return added <= 3 && removed <= 1 && kept.length - longestRise(kept).length < 3;
}

/** The keys that arrive, in their new order. */
export function addedKeys(before: Keys, after: Keys): string[] {
  const old = new Set(before);
  return after.filter((key) => !old.has(key));
}

/** The keys that keep their order among each other. The others have moved, as few as explain the new order. */
export function steadyKeys(before: Keys, after: Keys): ReadonlySet<string> {
  const oldIndex = new Map(before.map((key, index) => [key, index]));
  const kept = after.map((key) => oldIndex.get(key)).filter((index) => index !== undefined);
  return new Set(longestRise(kept).flatMap((index) => before[index] ?? []));
}

/** The longest strictly rising subsequence. */
function longestRise(numbers: readonly number[]): readonly number[] {
  interface Rise {
    readonly end: number;
    readonly before: Rise | undefined;
  }
  // Of each length, the one with the smallest end.
  const rises: Rise[] = [];
  for (const end of numbers) {
    let low = 0;
    let high = rises.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((rises[middle]?.end ?? 0) < end) low = middle + 1;
      else high = middle;
    }
    rises[low] = { end, before: rises[low - 1] };
  }
  const longest: number[] = [];
  for (let rise = rises.at(-1); rise; rise = rise.before) longest.unshift(rise.end);
  return longest;
}
