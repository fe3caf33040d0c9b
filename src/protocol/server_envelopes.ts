import {
  flag,
  integer,
  nested,
  optional,
  optionalFlag,
  optionalInteger,
  optionalListOf,
  optionalMap,
  optionalText,
  optionalTextList,
  type RecordOf,
  raw,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { intOr } from '../core/wire_json';
import { ChannelSummary } from './channel';
import { ChatDecisionView } from './decision';
import { envelope } from './envelope';
import { Message } from './message';
import { MissionCardPatch } from './mission_card_patch';
import { notifyPrefsPeerFromJson } from './notify_prefs';
import { AgentPresenceStatus } from './presence';
import { UserUpdatedUser } from './user_card';
import { WorkSessionEvent, WorkSessionSnapshot } from './work_session';

/** The answer to the identify frame. */
export const ClientIdentifyAckEnvelope = envelope('identify.ack', {
  ok: flag(),
  error: optionalText(),
  /** "SERVER_UNAVAILABLE" marks a refusal that is worth another try. */
  code: optionalText(),
});
export type ClientIdentifyAckEnvelope = RecordOf<typeof ClientIdentifyAckEnvelope>;

export const ClientMsgNewEnvelope = envelope('msg.new', {
  channelId: text(),
  message: nested(Message),
  /** The id that the sender's client gave its pending copy. */
  clientMsgId: optionalText(),
});
export type ClientMsgNewEnvelope = RecordOf<typeof ClientMsgNewEnvelope>;

/** One chunk of a message that an agent is writing. */
export const ClientMsgPatchEnvelope = envelope('msg.patch', {
  channelId: text(),
  messageId: text(),
  /** Rises from chunk to chunk of a message. */
  seq: integer(),
  /** What to append. */
  text: text(),
  done: flag(),
  orderSeq: integer(),
  cardPayload: raw(),
});
export type ClientMsgPatchEnvelope = RecordOf<typeof ClientMsgPatchEnvelope>;

/** The server refused a message that the member sent. */
export const ClientMsgRejectedEnvelope = envelope('msg.rejected', {
  channelId: text(),
  clientMsgId: optionalText(),
  code: text(),
  reason: text(),
});
export type ClientMsgRejectedEnvelope = RecordOf<typeof ClientMsgRejectedEnvelope>;

export const ClientMsgRecalledEnvelope = envelope('msg.recalled', {
  channelId: text(),
  messageId: text(),
  byId: text(),
  byName: text(),
});
export type ClientMsgRecalledEnvelope = RecordOf<typeof ClientMsgRecalledEnvelope>;

export const ClientMsgRecalledRange = record({
  fromTs: integer(),
  fromSeq: integer(),
  /** Without an end the range runs to the newest message. */
  toTs: optionalInteger(),
  toSeq: optionalInteger(),
  /** The session scope of the recalled messages. */
  projectKey: optionalText(),
});
export type ClientMsgRecalledRange = RecordOf<typeof ClientMsgRecalledRange>;

export const ClientMsgRecalledBatchEnvelope = envelope('msg.recalledBatch', {
  channelId: text(),
  messageIds: textList(),
  /** Counts in place of the ids when it is there. */
  range: optional(ClientMsgRecalledRange),
  byId: text(),
  byName: text(),
});
export type ClientMsgRecalledBatchEnvelope = RecordOf<typeof ClientMsgRecalledBatchEnvelope>;

/** A channel's history was wiped. */
export const ClientMsgPurgedEnvelope = envelope('msg.purged', { channelId: text() });
export type ClientMsgPurgedEnvelope = RecordOf<typeof ClientMsgPurgedEnvelope>;

/** A message's card changed: the whole new payload, or a patch of it. */
export const ClientMsgUpdateEnvelope = envelope('msg.update', {
  channelId: text(),
  messageId: text(),
  cardPayload: raw(),
  cardPatch: optional(MissionCardPatch),
  /** The card's version after this update. */
  version: integer(),
});
export type ClientMsgUpdateEnvelope = RecordOf<typeof ClientMsgUpdateEnvelope>;

/** A message was replaced as a whole. */
export const ClientMessageUpdatedEnvelope = envelope('message.updated', {
  channelId: text(),
  message: nested(Message),
});
export type ClientMessageUpdatedEnvelope = RecordOf<typeof ClientMessageUpdatedEnvelope>;

/** A channel was created or changed. */
export const ClientChannelUpsertEnvelope = envelope('channel.upsert', {
  channel: nested(ChannelSummary),
});
export type ClientChannelUpsertEnvelope = RecordOf<typeof ClientChannelUpsertEnvelope>;

/** A channel left the member's list. */
export const ClientChannelHiddenEnvelope = envelope('channel.hidden', { channelId: text() });
export type ClientChannelHiddenEnvelope = RecordOf<typeof ClientChannelHiddenEnvelope>;

export const ChannelPatchLastMessage = record({
  id: text(),
  senderId: text(),
  senderName: text(),
  msgType: text('text'),
  text: text(),
  ts: integer(),
  /** "recalled" for a recalled message. */
  status: text('done'),
});
export type ChannelPatchLastMessage = RecordOf<typeof ChannelPatchLastMessage>;

/** What changed on a channel; what is absent stays as it is. */
export const ClientChannelPatchEnvelope = envelope('channel.patch', {
  channelId: text(),
  lastActiveTs: optionalInteger(),
  lastMessage: optional(ChannelPatchLastMessage),
  memberCount: optionalInteger(),
  name: optionalText(),
  avatar: optionalText(),
  announcement: optionalText(),
  announcementTs: optionalInteger(),
  /** The unread count changed and must be fetched. */
  unreadDirty: flag(),
});
export type ClientChannelPatchEnvelope = RecordOf<typeof ClientChannelPatchEnvelope>;

export const ClientChannelMemberUpdatedEnvelope = envelope('channel.member.updated', {
  channelId: text(),
  /** "removed", "left", "dissolved" or another word. */
  action: text(),
  userIds: textList(),
  memberCount: integer(),
});
export type ClientChannelMemberUpdatedEnvelope = RecordOf<
  typeof ClientChannelMemberUpdatedEnvelope
>;

export const ClientFriendUpdatedEnvelope = envelope('friend.updated', {
  /** "accepted", "removed" or another word. */
  action: text(),
});
export type ClientFriendUpdatedEnvelope = RecordOf<typeof ClientFriendUpdatedEnvelope>;

export const ClientOrgUpdatedEnvelope = envelope('org.updated', {
  orgId: text(),
  /** "request_created", "request_handled" or another word. */
  action: text(),
});
export type ClientOrgUpdatedEnvelope = RecordOf<typeof ClientOrgUpdatedEnvelope>;

export const ClientProjectChangedEnvelope = envelope('project.changed', {
  projectId: text(),
  /** "local_env_changed", "task_changed", "mission_changed" or another word. */
  reason: text(),
  taskIds: optionalTextList(),
  assignees: optionalTextList(),
  missionIds: optionalTextList(),
  /** Many tasks changed at once. */
  bulk: flag(),
  taskCounts: optionalMap(),
  missionCounts: optionalMap(),
  /** When the counts were taken. */
  countsAt: optionalInteger(),
  channelId: optionalText(),
  /** The change touches the view of today. */
  today: flag(),
});
export type ClientProjectChangedEnvelope = RecordOf<typeof ClientProjectChangedEnvelope>;

/** An agent reported a step of a task. */
export const ClientProjectTaskStepEnvelope = envelope('project.task.step', {
  taskId: text(),
  agentId: text(),
  text: text(),
  code: optionalText(),
  at: integer(),
});
export type ClientProjectTaskStepEnvelope = RecordOf<typeof ClientProjectTaskStepEnvelope>;

/** A task's note was added or changed. */
export const ClientProjectTaskNoteEnvelope = envelope('project.task.note', {
  taskId: text(),
  noteId: text(),
  state: text(),
  at: integer(),
  /** The note itself, for the project records to read. */
  note: optionalMap(),
});
export type ClientProjectTaskNoteEnvelope = RecordOf<typeof ClientProjectTaskNoteEnvelope>;

/** A member has another name or picture. */
export const ClientUserUpdatedEnvelope = envelope('user.updated', {
  user: nested(UserUpdatedUser),
});
export type ClientUserUpdatedEnvelope = RecordOf<typeof ClientUserUpdatedEnvelope>;

export const ClientPresenceHumanEnvelope = envelope('presence.human', {
  userId: text(),
  state: text('offline'),
});
export type ClientPresenceHumanEnvelope = RecordOf<typeof ClientPresenceHumanEnvelope>;

export const ClientPresenceUpdateEnvelope = envelope('presence.update', {
  agentId: text(),
  ...AgentPresenceStatus.fields,
  busyChannels: optionalTextList(),
});
export type ClientPresenceUpdateEnvelope = RecordOf<typeof ClientPresenceUpdateEnvelope>;

/** The answer to a session command, matched by its request id. */
export const ClientSessionResultEnvelope = envelope('session.result', {
  ok: flag(),
  error: optionalText(),
  code: optionalText(),
  /** The agent's live sessions, in answer to "list". */
  sessions: optionalListOf(WorkSessionSnapshot),
});
export type ClientSessionResultEnvelope = RecordOf<typeof ClientSessionResultEnvelope>;

/** A step of a watched session; the request id is that of the "watch" command. */
export const ClientSessionEventEnvelope = envelope('session.event', {
  event: nested(WorkSessionEvent),
});
export type ClientSessionEventEnvelope = RecordOf<typeof ClientSessionEventEnvelope>;

/** The member changed a notification preference on another device. */
export const ClientNotifyPrefsUpdatedEnvelope = envelope('notify.prefs.updated', {
  hideDetail: optionalFlag(),
  peer: reads(notifyPrefsPeerFromJson),
});
export type ClientNotifyPrefsUpdatedEnvelope = RecordOf<typeof ClientNotifyPrefsUpdatedEnvelope>;

export const ClientDecisionUpdateEnvelope = envelope('decision.update', {
  decision: nested(ChatDecisionView),
  /** Decisions of the channel that are still open. */
  openDecisions: reads((value) => Math.max(0, intOr(value, 0))),
});
export type ClientDecisionUpdateEnvelope = RecordOf<typeof ClientDecisionUpdateEnvelope>;
