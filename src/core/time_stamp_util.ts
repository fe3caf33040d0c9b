/** The wall clock in whole epoch milliseconds. */
export function nowMs(): number {
  return Date.now();
}

/** How long it takes until the date changes here. */
export function untilTomorrow(now = new Date()): number {
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1);
  return tomorrow.getTime() - now.getTime();
}

/** Local date and time, as in 2024-03-05 09:07:03. */
export function formatDateTime(ms: number): string {
  const at = new Date(ms);
  const date = [
    String(at.getFullYear()).padStart(4, '0'),
    two(at.getMonth() + 1),
    two(at.getDate()),
  ];
  return `${date.join('-')} ${[at.getHours(), at.getMinutes(), at.getSeconds()].map(two).join(':')}`;
}

export function two(n: number): string {
  return String(n).padStart(2, '0');
}
