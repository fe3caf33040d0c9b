import { ChangesSince, type LateAnswer, LateAnswers } from '../../core/late_answers';
import { Emitter } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import type { ChannelBadge, ChannelSummary } from '../../protocol/channel';
import type { Message } from '../../protocol/message';
import type {
  ClientChannelHiddenEnvelope,
  ClientChannelMemberUpdatedEnvelope,
  ClientChannelPatchEnvelope,
  ClientChannelUpsertEnvelope,
  ClientMsgNewEnvelope,
} from '../../protocol/server_envelopes';
import type { UserUpdatedUser } from '../../protocol/user_card';
import { AnsweredRows } from './answered_rows';
import { ChannelRows, type ListedChannel } from './channel_rows';
import {
  isCounted,
  isCountedPast,
  keepCounts,
  keepProject,
  markUnsure,
  seenIn,
  withLastMessage,
  withMessage,
  withOpenDecisions,
  withPatch,
  withPeer,
  withPin,
  withReading,
} from './row_merges';
import { UnreadCount, type UnreadCountHooks } from './unread_count';
import { mentions, UnreadMentions } from './unread_mentions';

/** What the repository asks of the window, which alone reads the list from the server. */
export interface ChannelWindowHooks extends UnreadCountHooks {
  /** A live event named a row that is missing or outdated; `head`: it belongs to the top. */
  wantRow(channelId: string, head: boolean): void;
  refreshRows(channelIds: readonly string[]): void;
  /** The row is no longer wanted. */
  forgetRow(channelId: string): void;
}

export interface ProjectBindLite {
  projectId: string;
  projectName: string;
}

export type GroupTexts = Pick<ChannelSummary, 'name' | 'announcement' | 'announcementTs'>;

/**
 * The member's conversation list in memory: one immutable row a channel, with the unread badge,
 * drafts and mention marks. An event replaces the one row that it is about; the order is the
 * reader's to compute, by `compareForList`.
 */
export class ChannelRepository {
  /** Tells of every change. */
  readonly changes = new Emitter();
  /** The channel that changed; none when it was the list or the badge as a whole. */
  readonly rowChanges = new Emitter<string | undefined>();
  /** Rows that came, were read again or were let go together. */
  readonly rowSetChanges = new Emitter<ReadonlySet<string>>();
  /** Channels that the server took off the list. */
  readonly hiddenChannels = new Emitter<string>();

  /** Rows are read through this, so that no answer undoes what it does not know of. */
  readonly late = new LateAnswers<ListedChannel>();

  /** Set by the message repository: a removed chat's messages are let go too. */
  onRowRemoved?: (channelId: string) => void;
  /** Set by the decision store: dismissals that the server does not know of yet. */
  holdCountOf?: (channelId: string) => number;

  readonly #currentMemberId: () => string | undefined;
  #windowHooks?: ChannelWindowHooks;
  readonly #badge = new UnreadCount();
  readonly #rows = new ChannelRows();
  #syncSettled = false;
  readonly #answered = new AnsweredRows((id) => this.holdCountOf?.(id) ?? 0);
  readonly #mentions = new UnreadMentions();
  readonly #drafts = new Map<string, string>();
  readonly #failed = new Map<string, Message>();
  readonly #leftGroups = new Set<string>();

  constructor(currentMemberId: () => string | undefined) {
    this.#currentMemberId = currentMemberId;
  }

  attachWindowHooks(hooks: ChannelWindowHooks): void {
    this.#windowHooks = hooks;
    this.#badge.hooks = hooks;
  }

  // Rows

  /** The loaded rows, not in display order. */
  get channels(): readonly ChannelSummary[] {
    return this.#rows.list;
  }

  channelOf(channelId: string): ChannelSummary | undefined {
    return this.#rows.get(channelId);
  }

  /** The member has left the group, or was removed from it. */
  hasLeft(channelId: string): boolean {
    return this.#leftGroups.has(channelId);
  }

  openDecisionsOf(channelId: string): number {
    return this.#rows.get(channelId)?.openDecisions ?? 0;
  }

  projectBindOf(channelId: string): ProjectBindLite | undefined {
    const row = this.#rows.get(channelId);
    if (!row?.projectId) return undefined;
    return { projectId: row.projectId, projectName: row.projectName ?? '' };
  }

  /** The first sync of this sign-in has ended, well or not. */
  get syncSettled(): boolean {
    return this.#syncSettled;
  }

  markChannelsSyncSettled(): void {
    if (this.#syncSettled) return;
    this.#syncSettled = true;
    this.#notify();
  }

  /** The list was read anew; of the rows that it leaves out, those in `keepIds` stay. */
  setChannels(
    rows: readonly ChannelSummary[],
    keepIds: ReadonlySet<string>,
    since = new ChangesSince<ListedChannel>(),
  ): void {
    const old = new Map(this.#rows.list.map((row) => [row.id, row]));
    this.#rows.clear();
    for (const row of rows) {
      const now = this.#upToDate(row, since, old.get(row.id));
      if (now) this.#put(now);
    }
    const newest = Math.max(0, ...rows.map((row) => row.lastActiveTs));
    for (const row of old.values()) {
      if (this.#rows.has(row.id)) continue;
      // While the list was read it was told of as a whole, or got a message and not only another change.
      const quiet = { ...row, lastActiveTs: 0, lastMessage: undefined, countedTo: undefined };
      const isNew =
        since.rowOf(row.id, undefined) ||
        (since.has(row.id) &&
          row.lastActiveTs > newest &&
          since.rowOf(row.id, quiet)?.lastActiveTs !== 0);
      if ((isNew && this.#rows.fits(row)) || keepIds.has(row.id)) this.#put(row);
    }
    this.#syncSettled = true;
    this.#notify();
  }

  /** The window tells whether no page is missing above, and the row on which more pages follow. */
  setWindowEnds({ atTop, end }: { atTop: boolean; end?: ChannelSummary }): void {
    this.#rows.atTop = atTop;
    this.#rows.end = end;
  }

  /**
   * Takes rows of a further page or of a batch and returns how many are new. Rows for the head of
   * the list find no place while the window does not reach it.
   */
  addRows(
    rows: readonly ChannelSummary[],
    { head = false, since = new ChangesSince<ListedChannel>() } = {},
  ): number {
    if (head && !this.#rows.atTop) return 0;
    const ids = new Set<string>();
    let added = 0;
    for (const row of rows) {
      const old = this.#rows.get(row.id);
      const next = this.#upToDate(old ? keepCounts(row, old) : row, since, old);
      if (!row.id || !next) continue;
      ids.add(row.id);
      this.#put(next);
      if (!old) added += 1;
      // The last reading of the badge may have known it already.
      else if (this.#badge.shift(old, next)) this.#windowHooks?.badgeStale();
    }
    this.#notifyRows(ids);
    return added;
  }

  dropRows(ids: ReadonlySet<string>): void {
    const dropped = [...ids].filter((id) => this.#rows.delete(id));
    this.#notifyRows(new Set(dropped));
  }

  removeChannelLocal(channelId: string): void {
    this.late.note(channelId, () => undefined);
    this.#windowHooks?.forgetRow(channelId);
    this.#remove(channelId);
  }

  /** The server agreed to hide the chat; a message or a newer list that has brought it back wins. */
  applyHidden(channelId: string, since: ChangesSince<ListedChannel>): void {
    const row = this.#rows.get(channelId);
    if (row && row.turn < since.turn && !since.has(channelId)) this.#remove(channelId);
  }

  /** Reads a listed row anew. */
  refreshBoundRow(channelId: string): void {
    if (this.#rows.has(channelId)) this.#windowHooks?.refreshRows([channelId]);
  }

  /** The server has answered what the member set: the row and the badge are read as they are now. */
  refreshSaved(channelId: string): void {
    if (this.#rows.has(channelId)) this.refreshBoundRow(channelId);
    else this.late.note(channelId, markUnsure);
    this.#windowHooks?.badgeStale();
  }

  refreshRowsOfProject(projectId: string): void {
    const ids = this.channels.filter((row) => row.projectId === projectId).map((row) => row.id);
    if (ids.length > 0) this.#windowHooks?.refreshRows(ids);
  }

  // Live events

  applyMsgNew({ channelId, message }: ClientMsgNewEnvelope): void {
    if (!channelId || !message.id) return;
    const me = this.#currentMemberId();
    const mine = message.senderId === me;
    const mentionsMe = mentions(message, me);
    if (mentionsMe) this.#mentions.add(channelId, message);
    this.#update(channelId, (row) => withMessage(row, { message, mine }));
    this.#forgetReadMentions(channelId);
    if (this.#rows.has(channelId)) {
      this.#windowHooks?.badgeShifted();
      // A list that knew the message could not tell of the mention.
      if (mentionsMe) this.#notify(channelId);
      return;
    }
    this.#windowHooks?.badgeStale();
    this.#windowHooks?.wantRow(channelId, true);
    if (mentionsMe) this.#notify(channelId);
  }

  applyChannelPatch(patch: ClientChannelPatchEnvelope): void {
    const { channelId } = patch;
    if (!channelId) return;
    const listed = this.#rows.has(channelId);
    if (listed ? patch.unreadDirty : patch.lastMessage) {
      this.#windowHooks?.wantRow(channelId, !listed);
    }
    if (patch.unreadDirty) {
      this.#windowHooks?.badgeStale();
      this.late.note(channelId, markUnsure);
    }
    this.#update(channelId, (row) => withPatch(row, patch));
  }

  applyChannelUpsert({ channel }: ClientChannelUpsertEnvelope): void {
    if (!channel.id) return;
    this.#leftGroups.delete(channel.id);
    const upserted = (old?: ListedChannel) =>
      this.#answered.asKnownHere(
        old ? keepProject(keepCounts(channel, old), old) : channel,
        old?.turn ?? 0,
      );
    this.late.note(channel.id, upserted);
    const old = this.#rows.get(channel.id);
    if (old) {
      this.#change(channel.id, upserted);
      this.#windowHooks?.badgeShifted();
      // The event may have left before the server heard of the last reading, or before the row was read.
      const isUnsure =
        (this.#answered.wasRead(channel.id) && channel.unreadCount > old.unreadCount) ||
        isCountedPast(old, channel.lastMessage);
      if (isUnsure) this.#windowHooks?.wantRow(channel.id, false);
      return;
    }
    if (channel.status === 'dissolved') return;
    this.#windowHooks?.badgeStale();
    const row = upserted();
    if (!this.#rows.fits(row)) return;
    this.#put(row);
    // The event carries a group's row only in part.
    if (row.channelType === 'group') this.#windowHooks?.refreshRows([row.id]);
    this.#notify(row.id);
  }

  applyChannelHidden({ channelId }: ClientChannelHiddenEnvelope): void {
    const listed = this.#rows.has(channelId);
    this.removeChannelLocal(channelId);
    if (listed) this.hiddenChannels.emit(channelId);
  }

  applyMemberUpdated(event: ClientChannelMemberUpdatedEnvelope): void {
    const { channelId, action, userIds, memberCount } = event;
    const me = this.#currentMemberId();
    if ((action === 'removed' || action === 'left') && me && userIds.includes(me)) {
      this.applyLeft(channelId);
    } else if (action !== 'dissolved') {
      this.#update(channelId, (row) =>
        row.memberCount === memberCount ? row : { ...row, memberCount },
      );
    }
  }

  /** The member no longer belongs to the chat. */
  applyLeft(channelId: string): void {
    if (this.#rows.get(channelId)?.channelType !== 'dm') this.#leftGroups.add(channelId);
    this.removeChannelLocal(channelId);
  }

  applyUserUpdated(user: UserUpdatedUser): void {
    this.#updateChatsWith(user.id, (row) => withPeer(row, user));
  }

  /** The server's count of open decisions, less the dismissals that it does not know of yet. */
  applyOpenDecisions(channelId: string, count: number): void {
    this.#update(channelId, (row) => {
      const hold = this.holdCountOf?.(channelId) ?? 0;
      return withOpenDecisions(row, count - hold);
    });
  }

  /** The member dismissed some or took that back; `holdCountOf` tells it to rows that come later. */
  shiftOpenDecisions(channelId: string, delta: number): void {
    this.#change(channelId, (row) => withOpenDecisions(row, row.openDecisions + delta));
  }

  // The preview, as the message repository learns of it

  touchLastMessage(channelId: string, message: Message): void {
    this.#update(channelId, (row) => withLastMessage(row, message));
  }

  /** Until the server tells the row anew, the chat stands where its `previous` message puts it. */
  withdrawLastMessage(channelId: string, messageId: string, previous?: Message): void {
    const isLast = this.#rows.get(channelId)?.lastMessage?.id === messageId;
    this.#update(channelId, (row) =>
      row.lastMessage?.id === messageId
        ? { ...row, lastMessage: previous, lastActiveTs: previous?.ts ?? row.lastActiveTs }
        : row,
    );
    if (isLast) this.refreshBoundRow(channelId);
  }

  applyCardPreview(channelId: string, messageId: string, cardPayload: unknown): void {
    this.#updatePreview(channelId, messageId, (message) => ({ ...message, cardPayload }));
  }

  applyRecall(channelId: string, messageId: string, recalledAt: number): void {
    // Only the server can tell whether the message was among the unread ones.
    const row = this.#rows.get(channelId);
    if (!row) this.#windowHooks?.badgeStale();
    else if (row.unreadCount > 0) this.#windowHooks?.wantRow(channelId, false);
    this.late.note(channelId, (late) => (late?.unreadCount ? markUnsure(late) : late));
    this.#updatePreview(channelId, messageId, (message) =>
      message.status === 'recalled' ? message : { ...message, status: 'recalled', recalledAt },
    );
    if (this.#mentions.forget(channelId, ({ id }) => id === messageId)) this.#notify(channelId);
  }

  // What the member does here; the server hears of it from the caller

  markChannelRead(channelId: string): void {
    const wasMentioned = this.#mentions.forget(channelId);
    const row = this.#rows.get(channelId);
    if (row) this.#answered.noteRead(row);
    const isUnread = row !== undefined && (row.unreadCount !== 0 || row.markedUnread);
    const seen = row && seenIn(row);
    this.late.note(channelId, (late) => late && withReading(late, seen));
    if (isUnread) this.#change(channelId, () => withReading(row, seen));
    else if (wasMentioned) this.#notify(channelId);
  }

  isMentioned(channelId: string): boolean {
    return this.#mentions.has(channelId);
  }

  clearMentioned(channelId: string): void {
    if (this.#mentions.forget(channelId)) this.#notify(channelId);
  }

  setMutedLocal(channelId: string, muted: boolean): void {
    this.#change(channelId, (row) => ({ ...row, muted }));
  }

  setPinnedLocal(
    channelId: string,
    pinned: boolean,
    pinnedAt = pinned ? nowMs() : undefined,
  ): void {
    this.#change(channelId, (row) => withPin(row, pinned, pinnedAt));
  }

  /** What the member has written in the composer and not sent; an empty text when nothing. */
  draftOf(channelId: string): string {
    return this.#drafts.get(channelId) ?? '';
  }

  setDraft(channelId: string, text: string): void {
    if (text === this.draftOf(channelId)) return;
    if (text) this.#drafts.set(channelId, text);
    else this.#drafts.delete(channelId);
    this.#notify(channelId);
  }

  /** The member's newest message in the chat that did not go out and waits to be sent again. */
  failedOf(channelId: string): Message | undefined {
    return this.#failed.get(channelId);
  }

  setFailed(channelId: string, message: Message | undefined): void {
    if (message === this.failedOf(channelId)) return;
    if (message) this.#failed.set(channelId, message);
    else this.#failed.delete(channelId);
    this.#notify(channelId);
  }

  /** A text of a group that the server has stored; another one that came since it was asked is newer. */
  applyStoredText(
    channelId: string,
    { answer, since }: LateAnswer<Partial<GroupTexts>, ListedChannel>,
  ): void {
    this.#update(channelId, (row) => {
      const now = since.rowOf(channelId, { ...row, ...answer }) ?? row;
      const { name, announcement, announcementTs } = now;
      return { ...row, name, announcement, announcementTs };
    });
  }

  /** The member's own name for somebody. */
  applyRemarkLocal(userId: string, remark: string | undefined): void {
    this.#updateChatsWith(userId, (row) => (row.remark === remark ? row : { ...row, remark }));
  }

  // Badge

  get badge(): ChannelBadge {
    return this.#badge.value;
  }

  /** A server badge has arrived since this sign-in. */
  get badgeKnown(): boolean {
    return this.#badge.known;
  }

  get totalUnread(): number {
    return this.#badge.value.unread;
  }

  setBadge(badge: ChannelBadge): void {
    if (this.#badge.set(badge)) this.#notify();
  }

  /** Empties everything; who listens and the hooks stay. */
  clearOnLogout(): void {
    this.#rows.clear();
    this.setWindowEnds({ atTop: true });
    this.#badge.clear();
    this.#syncSettled = false;
    this.#answered.clear();
    this.#mentions.clear();
    this.#drafts.clear();
    this.#failed.clear();
    this.#leftGroups.clear();
    this.#notify();
  }

  /** The row may tell that they were read on another device. */
  #forgetReadMentions(channelId: string): void {
    const row = this.#rows.get(channelId);
    if (row?.unreadCount !== 0) return;
    this.#mentions.forget(channelId, (message) => isCounted(row, message));
  }

  #put(row: ListedChannel): void {
    this.#rows.put(row);
    this.#forgetReadMentions(row.id);
  }

  /** Changes the row, here and in the answers on their way. */
  #update(channelId: string, change: (row: ListedChannel) => ListedChannel): void {
    this.late.note(channelId, (row) => row && change(row));
    this.#change(channelId, change);
  }

  /** Replaces a listed row and tells of it, unless `change` returns the row as it was. */
  #change(channelId: string, change: (row: ListedChannel) => ListedChannel): void {
    const old = this.#rows.get(channelId);
    const next = old && change(old);
    if (!next || next === old) return;
    this.#put(next);
    this.#badge.shift(old, next);
    this.#notify(channelId);
  }

  #remove(channelId: string): void {
    // The last reading of the badge may have left the chat out already.
    this.#windowHooks?.badgeStale();
    const row = this.#rows.get(channelId);
    if (!row) return;
    this.#rows.delete(channelId);
    this.#badge.shift(row, undefined);
    this.onRowRemoved?.(channelId);
    this.#notify(channelId);
  }

  /** Changes the direct chats with a user, and tells of it once. */
  #updateChatsWith(userId: string, change: (row: ListedChannel) => ListedChannel): void {
    let changed = false;
    for (const row of this.#rows.list) {
      if (!userId || row.channelType !== 'dm' || row.peerId !== userId) continue;
      this.late.note(row.id, (late) => late && change(late));
      const next = change(row);
      if (next === row) continue;
      this.#put(next);
      changed = true;
    }
    if (changed) this.#notify();
  }

  #updatePreview(channelId: string, messageId: string, change: (message: Message) => Message) {
    this.#update(channelId, (row) => {
      const message = row.lastMessage;
      if (message?.id !== messageId) return row;
      const lastMessage = change(message);
      return lastMessage === message ? row : { ...row, lastMessage };
    });
  }

  /** The answered row as it is by now; none when it has gone since. */
  #upToDate(
    answered: ChannelSummary,
    since: ChangesSince<ListedChannel>,
    listed: ListedChannel | undefined,
  ): ListedChannel | undefined {
    const now = this.#answered.upToDate(answered, since, listed);
    if (now?.isUnsure && now !== listed) this.#windowHooks?.wantRow(now.id, false);
    return now;
  }

  #notify(channelId?: string): void {
    this.changes.emit();
    this.rowChanges.emit(channelId);
  }

  #notifyRows(ids: ReadonlySet<string>): void {
    if (ids.size === 0) return;
    this.changes.emit();
    this.rowSetChanges.emit(ids);
  }
}
