const ended = ['done', 'cancelled', 'terminal'];

/** How many rows a fold opens with. */
export const firstOfFold = 3;

/** How many rows the next page of a lane has. */
export function pageOf(key: string): number {
  return ended.includes(key) ? 10 : 50;
}

/** How many more rows a lane offers to show: what is left, when that is less than a page. */
export function moreOf(key: string, total: number, loaded: number): number {
  const left = total - loaded;
  return left > 0 && left <= pageOf(key) ? left : pageOf(key);
}
