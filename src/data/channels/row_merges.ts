import type { ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import type { ClientChannelPatchEnvelope } from '../../protocol/server_envelopes';
import type { UserUpdatedUser } from '../../protocol/user_card';
import { compareMessages } from '../messages/timeline';
import type { ListedChannel } from './channel_rows';
import { unreadLimit } from './unread_count';

/** The row after a new message; the member's own are never unread. */
export function withMessage(
  row: ListedChannel,
  { message, mine }: { message: Message; mine: boolean },
): ListedChannel {
  if (isCounted(row, message)) {
    // The member's own still shows as it was before the server had it.
    return mine && !isConfirmed(row.lastMessage) ? { ...row, lastMessage: row.countedTo } : row;
  }
  const next = withLastMessage(row, message);
  const { unreadCount, countedIds = [] } = row;
  // The server may send a message twice.
  if (mine || unreadCount >= unreadLimit || countedIds.includes(message.id)) return next;
  return { ...next, unreadCount: unreadCount + 1, countedIds: [...countedIds, message.id] };
}

/** What the member has seen of the chat who reads it as this row shows it. */
export function seenIn({ lastMessage, countedTo }: ListedChannel): Message | undefined {
  return isConfirmed(lastMessage) ? lastMessage : countedTo;
}

/** The row was read up to `seen`. If it knows of more, only the server can tell how much of that is unread. */
export function withReading(row: ListedChannel, seen: Message | undefined): ListedChannel {
  const { countedTo } = row;
  return {
    ...row,
    unreadCount: 0,
    markedUnread: false,
    countedTo: seen ?? countedTo,
    countedIds: undefined,
    isUnsure: isCountedPast(row, seen) || row.isUnsure,
  };
}

/** Has the row read once more when the answer that holds it has arrived. */
export function markUnsure(row: ListedChannel | undefined): ListedChannel | undefined {
  return row && { ...row, isUnsure: true };
}

export function withLastMessage(row: ListedChannel, message: Message): ListedChannel {
  const { lastMessage } = row;
  const isNewer = isConfirmed(lastMessage) && compareMessages(lastMessage, message) > 0;
  if (isNewer) return row;
  return { ...row, lastMessage: message, lastActiveTs: Math.max(row.lastActiveTs, message.ts) };
}

/** Whether the count takes messages into account that came after this one. */
export function isCountedPast({ countedTo }: ListedChannel, message: Message | undefined): boolean {
  return countedTo !== undefined && (!message || compareMessages(countedTo, message) > 0);
}

/** Whether the count takes the message into account. */
export function isCounted({ countedTo }: ListedChannel, message: Message): boolean {
  return countedTo !== undefined && compareMessages(message, countedTo) <= 0;
}

function isConfirmed(message: Message | undefined): message is Message {
  return message !== undefined && message.orderSeq > 0;
}

export function withPatch(row: ListedChannel, patch: ClientChannelPatchEnvelope): ListedChannel {
  const announced = patch.announcement !== undefined;
  return {
    ...row,
    name: patch.name ?? row.name,
    avatar: patch.avatar ?? row.avatar,
    memberCount: patch.memberCount ?? row.memberCount,
    lastActiveTs: Math.max(row.lastActiveTs, patch.lastActiveTs ?? 0),
    announcement: announced ? patch.announcement : row.announcement,
    announcementTs: announced ? patch.announcementTs : row.announcementTs,
    lastMessage: patchedPreview(row, patch.lastMessage),
  };
}

/** Only a newer message replaces the preview; of the same one, only its recall counts. */
function patchedPreview(
  row: ChannelSummary,
  patch: ClientChannelPatchEnvelope['lastMessage'],
): Message | undefined {
  const current = row.lastMessage;
  if (!patch?.id) return current;
  if (patch.id !== current?.id) {
    if (patch.ts < (current?.ts ?? 0)) return current;
    return Message.of({ ...patch, channelId: row.id });
  }
  return patch.status === 'recalled' ? { ...current, status: 'recalled' } : current;
}

/** A row that the server has pinned already knows the better time. */
export function withPin(
  row: ListedChannel,
  pinned: boolean,
  pinnedAt: number | undefined,
): ListedChannel {
  return row.pinned === pinned ? row : { ...row, pinned, pinnedAt };
}

/** Less than none are open when the member was faster than the server. */
export function withOpenDecisions<Row extends ChannelSummary>(row: Row, count: number): Row {
  const openDecisions = Math.max(0, count);
  return openDecisions === row.openDecisions ? row : { ...row, openDecisions };
}

/** Short answers of the server leave out what a listed row already knows. */
export function keepCounts(incoming: ChannelSummary, old: ChannelSummary): ChannelSummary {
  return {
    ...incoming,
    memberCount: incoming.memberCount || old.memberCount,
    peerId: incoming.peerId ?? old.peerId,
  };
}

export function keepProject(incoming: ChannelSummary, old: ChannelSummary): ChannelSummary {
  if (incoming.projectId !== undefined) return incoming;
  return { ...incoming, projectId: old.projectId, projectName: old.projectName };
}

/** The direct chat's row with its peer's new name and picture; the same row when nothing differs. */
export function withPeer(row: ListedChannel, peer: UserUpdatedUser): ListedChannel {
  const name = peer.displayName ?? row.name;
  if (name === row.name && peer.avatar === (row.avatar || undefined)) return row;
  return { ...row, name, avatar: peer.avatar };
}
