/** For what the member can only try again: the lock stays as it was. */
export function warnOf(error: unknown): void {
  console.warn('[app-lock]', error);
}
