import type { ChannelSummary } from '../../protocol/channel';
import { activityOf } from './channel_order';

/** How the chats with the guide agents of several devices become one row of the chat list. */

export interface GuideAggBadge {
  readonly unread: number;
  readonly markedUnread: boolean;
  readonly allMuted: boolean;
}

/** The chat that stands for all: the one that was active last. */
export function pickRep(channels: readonly ChannelSummary[]): ChannelSummary | undefined {
  return channels.reduce<ChannelSummary | undefined>(
    (best, row) => (best && activityOf(row) <= activityOf(best) ? best : row),
    undefined,
  );
}

export function aggBadge(channels: readonly ChannelSummary[]): GuideAggBadge {
  return {
    unread: channels.reduce((sum, row) => sum + row.unreadCount, 0),
    markedUnread: channels.some((row) => row.markedUnread),
    allMuted: channels.length > 0 && channels.every((row) => row.muted),
  };
}
