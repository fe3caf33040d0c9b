import {
  flag,
  integer,
  listOf,
  mapOf,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { intOr } from '../core/wire_json';
import { Message } from './message';

export const Channel = record({
  id: text(),
  /** "dm" or "group". */
  channelType: text('group'),
  orgId: optionalText(),
  creatorId: optionalText(),
  /** "active" or "dissolved". */
  status: text('active'),
  name: text(),
  avatar: optionalText(),
  memberCount: integer(),
  /** The other member of a direct chat. */
  peerId: optionalText(),
  createdAt: integer(),
  lastMessage: optional(Message),
  announcement: optionalText(),
  announcementTs: optionalInteger(),
});
export type Channel = RecordOf<typeof Channel>;

/** A channel with the member's own list state. */
export const ChannelSummary = record({
  ...Channel.fields,
  unreadCount: integer(),
  lastActiveTs: integer(),
  pinned: flag(),
  pinnedAt: optionalInteger(),
  muted: flag(),
  markedUnread: flag(),
  /** The member's own name for the peer. */
  remark: optionalText(),
  peerDeactivated: flag(),
  agentCount: optionalInteger(),
  projectId: optionalText(),
  projectName: optionalText(),
  openDecisions: reads((value) => Math.max(0, intOr(value, 0))),
});
export type ChannelSummary = RecordOf<typeof ChannelSummary>;

export const ChannelPage = record({
  channels: listOf(ChannelSummary),
  nextCursor: optionalText(),
});
export type ChannelPage = RecordOf<typeof ChannelPage>;

export const ChannelBatch = record({
  channels: listOf(ChannelSummary),
  /** Requested ids that the server did not return. */
  missing: textList(),
});
export type ChannelBatch = RecordOf<typeof ChannelBatch>;

/** The unread badge of the whole channel list. */
export const ChannelBadge = record({
  unread: integer(),
  capped: flag(),
});
export type ChannelBadge = RecordOf<typeof ChannelBadge>;

export const MosaicMember = record({
  id: text(),
  displayName: text(),
  avatar: optionalText(),
  /** "human" or "agent". */
  memberType: text('human'),
});
export type MosaicMember = RecordOf<typeof MosaicMember>;

/** The members that a group's avatar shows. */
export const ChannelMosaic = record({
  members: listOf(MosaicMember),
  memberCount: integer(),
});
export type ChannelMosaic = RecordOf<typeof ChannelMosaic>;

/** Mosaics by channel id; entries that are no maps are skipped. */
export function mosaicsFromJson(value: unknown): ReadonlyMap<string, ChannelMosaic> {
  return mapOf(ChannelMosaic).read(value, {});
}

export const ProjectChannelView = record({
  channelId: text(),
  boundAt: integer(),
  boundBy: text(),
});
export type ProjectChannelView = RecordOf<typeof ProjectChannelView>;
