import type { ChannelSummary } from '../../protocol/channel';
import type { Message } from '../../protocol/message';
import { compareForList } from './channel_order';

export interface ListedChannel extends ChannelSummary {
  /** The newest message that the unread count already takes into account. */
  readonly countedTo?: Message;
  /** The messages that were counted here since then. */
  readonly countedIds?: readonly string[];
  /** The answer may be from before something that the server did not know of: the row is asked for again. */
  readonly isUnsure?: boolean;
  /** The turn of the answer that it came with. */
  readonly turn: number;
}

/** The loaded part of the conversation list: rows by id, and where the part ends. */
export class ChannelRows {
  /** No page is missing above. */
  atTop = true;
  /** The last row of the lowest page as it was in it: further pages begin below its place. */
  end?: ChannelSummary;
  readonly #byId = new Map<string, ListedChannel>();
  #list?: readonly ListedChannel[];

  /** The rows, new ones last; the same list until a row changes. */
  get list(): readonly ListedChannel[] {
    this.#list ??= [...this.#byId.values()];
    return this.#list;
  }

  get(id: string): ListedChannel | undefined {
    return this.#byId.get(id);
  }

  has(id: string): boolean {
    return this.#byId.has(id);
  }

  /** Adds the row or replaces the one with its id; a row without an id is none. */
  put(row: ListedChannel): void {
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
    if (this.end && compareForList(row, this.end) > 0) return false;
    return this.atTop || this.list.some((other) => compareForList(row, other) > 0);
  }
}
