/** A count as badges show it; spoken labels keep the whole number. */
export function countText(count: number): string {
  return count < 100 ? String(count) : '99+';
}
