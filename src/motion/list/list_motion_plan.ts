type Keys = readonly string[];

/** Whether a change is small enough to be followed: few rows come, go, or leave their order. */
export function playable(before: Keys, after: Keys): boolean {
  if (before.length === 0 || after.length === 0) return false;
  const oldIndex = new Map(before.map((key, index) => [key, index]));
  const kept = after.map((key) => oldIndex.get(key)).filter((index) => index !== undefined);
  const added = after.length - kept.length;
  const staying = new Set(after);
  const removed = before.filter((key) => !staying.has(key)).length;
  return added <= 3 && removed <= 1 && kept.length - longestRise(kept) < 3;
}

/** The keys that arrive, in their new order. */
export function addedKeys(before: Keys, after: Keys): string[] {
  const old = new Set(before);
  return after.filter((key) => !old.has(key));
}

/** The length of the longest strictly rising subsequence. */
function longestRise(numbers: readonly number[]): number {
  // The smallest end that a rise of each length can have.
  const ends: number[] = [];
  for (const n of numbers) {
    let low = 0;
    let high = ends.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((ends[middle] ?? 0) < n) low = middle + 1;
      else high = middle;
    }
    ends[low] = n;
  }
  return ends.length;
}
