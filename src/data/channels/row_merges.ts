import type { ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import type { ClientChannelPatchEnvelope } from '../../protocol/server_envelopes';
import type { UserUpdatedUser } from '../../protocol/user_card';
import { unreadLimit } from './unread_count';

/** The row after a new message; the member's own are never unread. */
export function withMessage(
  row: ChannelSummary,
  { message, mine }: { message: Message; mine: boolean },
): ChannelSummary {
  return {
    ...withLastMessage(row, message),
    unreadCount: mine ? row.unreadCount : Math.min(row.unreadCount + 1, unreadLimit),
  };
}

export function withLastMessage(row: ChannelSummary, message: Message): ChannelSummary {
  return { ...row, lastMessage: message, lastActiveTs: Math.max(row.lastActiveTs, message.ts) };
}

export function withPatch(row: ChannelSummary, patch: ClientChannelPatchEnvelope): ChannelSummary {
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
export function withPeer(row: ChannelSummary, peer: UserUpdatedUser): ChannelSummary {
  const name = peer.displayName ?? row.name;
  if (name === row.name && peer.avatar === (row.avatar || undefined)) return row;
  return { ...row, name, avatar: peer.avatar };
}
