import type { ChangesSince } from '../../core/late_answers';
import type { ChannelSummary } from '../../protocol/channel';
import type { ListedChannel } from './channel_rows';
import { withOpenDecisions } from './row_merges';

/**
 * Makes rows of the list from the server's answers, which show a chat as the server knew it when it was asked:
 *
 * - Of two answers that cross, the one that was asked for later is right: the row keeps its `turn`.
 * - A message can come by push before or after the answer that counts it: `countedTo` tells the newest that is counted,
 *   so that none counts twice.
 * - Where nobody here can tell whether the answer knows of a change, the row `isUnsure` and is asked for once more.
 * - What the server has not heard of yet wins: what the member has read, and decisions that were put aside.
 */
export class AnsweredRows {
  readonly #holdCountOf: (channelId: string) => number;
  /** How recent each chat was when the member read it here. */
  readonly #readMarks = new Map<string, number>();

  constructor(holdCountOf: (channelId: string) => number) {
    this.#holdCountOf = holdCountOf;
  }

  noteRead({ id, lastActiveTs }: ChannelSummary): void {
    this.#readMarks.set(id, lastActiveTs);
  }

  wasRead(channelId: string): boolean {
    return this.#readMarks.has(channelId);
  }

  /** The answered row as it is by now; none when it has gone since. */
  upToDate(
    answered: ChannelSummary,
    since: ChangesSince<ListedChannel>,
    listed: ListedChannel | undefined,
  ): ListedChannel | undefined {
    if (listed && listed.turn > since.turn) return listed;
    return since.rowOf(answered.id, this.asKnownHere(answered, since.turn));
  }

  /** A row from the server, less what the member has done here since. */
  asKnownHere(row: ChannelSummary, turn: number): ListedChannel {
    return { ...this.#withReadMark(this.#withHold(row)), countedTo: row.lastMessage, turn };
  }

  clear(): void {
    this.#readMarks.clear();
  }

  #withHold(row: ChannelSummary): ChannelSummary {
    const hold = this.#holdCountOf(row.id);
    if (hold === 0 || row.openDecisions === 0) return row;
    return withOpenDecisions(row, row.openDecisions - hold);
  }

  #withReadMark(row: ChannelSummary): ChannelSummary {
    const readAt = this.#readMarks.get(row.id);
    if (readAt === undefined || readAt < row.lastActiveTs || row.markedUnread) return row;
    return row.unreadCount > 0 ? { ...row, unreadCount: 0 } : row;
  }
}
