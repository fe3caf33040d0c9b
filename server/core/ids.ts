/** Ids that say what they name and never repeat within one run: `msg_000123`. */
export class Ids {
  private readonly counts = new Map<string, number>();

  next(prefix: string): string {
    const count = (this.counts.get(prefix) ?? 0) + 1;
    this.counts.set(prefix, count);
    return `${prefix}_${String(count).padStart(6, '0')}`;
  }
}
