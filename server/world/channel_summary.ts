/*
 * Turns a shared channel into what one viewer sees of it. Channel-wide facts are merged with the
 * viewer's own membership, the peer's profile and the decisions waiting for that viewer, so two
 * members get different rows for the same channel. Order, selection and the unread total derive
 * from the same membership, and no stored state is changed here.
 */
import type { Position } from '../core/page';
import type { Channel } from './channel';
import { openDecisionsIn } from './decisions';
import { messageFor } from './message';
import type { World } from './world';

/** A conversation as one member's list shows it. */
export function channelSummary(world: World, channel: Channel, viewerId: string) {
  const membership = channel.members.get(viewerId);
  // Undefined for a group, which therefore keeps its own name; a chat with oneself gives the
  // viewer's own id.
  const peerId = channel.peerOf(viewerId);
  const peer = peerId ? world.users.get(peerId) : undefined;
  const { lastMessage } = channel;
  return {
    id: channel.id,
    channelType: channel.channelType,
    creatorId: channel.creatorId,
    status: channel.status,
    name: peer?.name ?? channel.name,
    avatar: peer?.avatar,
    memberCount: channel.members.size,
    peerId,
    createdAt: channel.createdAt,
    lastMessage: lastMessage && messageFor(viewerId, lastMessage),
    announcement: channel.announcement,
    announcementTs: channel.announcementTs,
    unreadCount: channel.unreadOf(viewerId),
    lastActiveTs: channel.lastActiveTs,
    pinned: membership?.pinnedAt !== undefined,
    pinnedAt: membership?.pinnedAt,
    muted: membership?.muted ?? false,
    markedUnread: membership?.markedUnread ?? false,
    remark: peerId ? world.friends.get(viewerId)?.get(peerId)?.remark : undefined,
    peerDeactivated: peer?.deactivated ?? false,
    agentCount: [...channel.members.keys()].filter((id) => world.agents.has(id)).length,
    projectId: channel.projectId,
    projectName: channel.projectId ? world.projects.get(channel.projectId)?.name : undefined,
    openDecisions: openDecisionsIn(world, channel.id, viewerId).length,
  };
}

/** Tells a member's devices how a row of the own list looks now. */
export function showRow(world: World, channel: Channel, memberId: string): void {
  if (channel.members.get(memberId)?.hidden) return;
  world.push([memberId], 'channel.upsert', { channel: channelSummary(world, channel, memberId) });
}

/** Where a conversation stands in a member's list: pinned ones first, then by activity. */
export function listPosition(channel: Channel, viewerId: string): Position {
  const pinnedAt = channel.members.get(viewerId)?.pinnedAt;
  // Sorted ascending, a pin at 5000 gives [0, -5000, id] and stands before [1, -9000, id]; the id
  // settles ties.
  return pinnedAt === undefined
    ? [1, -channel.lastActiveTs, channel.id]
    : [0, -pinnedAt, channel.id];
}

/**
 * Comparing with false also leaves out channels that the viewer is no member of, where the flag is
 * undefined.
 */
export const listedChannels = (world: World, viewerId: string): Channel[] =>
  [...world.channels.values()].filter((channel) => channel.members.get(viewerId)?.hidden === false);

/** The unread total over all conversations that are not muted, counted up to 100. */
export function unreadBadge(world: World, viewerId: string) {
  let unread = 0;
  for (const channel of world.channels.values()) {
    const membership = channel.members.get(viewerId);
    if (!membership || membership.hidden || membership.muted) continue;
    // The manual mark counts only when nothing is unread: 3 unread messages with the mark add 3,
    // not 4.
    unread += channel.unreadOf(viewerId) || (membership.markedUnread ? 1 : 0);
  }
  // Totals of 100 and 40 make 140, which is given as 100 and capped; exactly 100 counts as capped
  // too.
  return { unread: Math.min(unread, 100), capped: unread >= 100 };
}
