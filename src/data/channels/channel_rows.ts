import type { ChannelSummary } from '../../protocol/channel';
import { compareForList } from './channel_order';

/** The loaded part of the conversation list: rows by id, and where the part ends. */
export class ChannelRows {
  /** No page is missing above. */
  atTop = true;
  /** More pages lie below. */
  hasMore = false;
  readonly #byId = new Map<string, ChannelSummary>();
  #list?: readonly ChannelSummary[];

  /** The rows, new ones last; the same list until a row changes. */
  get list(): readonly ChannelSummary[] {
    this.#list ??= [...this.#byId.values()];
    return this.#list;
  }

  get(id: string): ChannelSummary | undefined {
    return this.#byId.get(id);
  }

  has(id: string): boolean {
    return this.#byId.has(id);
  }

  /** Adds the row or replaces the one with its id; a row without an id is none. */
  put(row: ChannelSummary): void {
    if (!row.id) return;
    this.#byId.set(row.id, row);
    this.#list = undefined;
  }

  delete(id: string): boolean {
    const deleted = this.#byId.delete(id);
    if (deleted) this.#list = undefined;
    return deleted;
  }

  clear(): void {
    this.#byId.clear();
    this.#list = undefined;
  }

  /** Whether a new row belongs between the ends of what is loaded. */
  fits(row: ChannelSummary): boolean {
    if (this.#byId.size === 0 || (this.atTop && !this.hasMore)) return this.atTop;
    let isFirst = true;
    let isLast = true;
    for (const other of this.#byId.values()) {
      const order = compareForList(row, other);
      if (order > 0) isFirst = false;
      else isLast = false;
      if (!isLast && (this.atTop || !isFirst)) return true;
    }
    return isLast && !this.hasMore;
  }
}
