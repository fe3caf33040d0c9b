import {
  flag,
  integer,
  listOf,
  nested,
  optionalFlag,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { queueReasonFromJson } from './queue_reason';

/** Names the payload's type, as the message's `msgType` does, so that a `switch` on it narrows. */
const cardType = <T extends string>(type: T) => reads((): T => type);

export const ApprovalCardApplicant = record({
  id: text(),
  name: text(),
  avatar: optionalText(),
});
export type ApprovalCardApplicant = RecordOf<typeof ApprovalCardApplicant>;

/** A friend request or an invitation into a group, to be answered in the chat. */
export const ApprovalCardPayload = record({
  cardType: cardType('approvalCard'),
  /** "group_invite"; any other word is a friend request. */
  kind: text(),
  /** The request to answer. */
  refId: text(),
  applicant: nested(ApprovalCardApplicant),
  /** The agent that the request is about. */
  agentId: text(),
  agentName: text(),
  /** The group of an invitation. */
  channelId: optionalText(),
  channelName: optionalText(),
  /** "pending" or "approved"; any other word is a refusal. */
  state: text(),
});
export type ApprovalCardPayload = RecordOf<typeof ApprovalCardPayload>;

/** What happened to one task of a project. */
export const ProjectTaskCardPayload = record({
  cardType: cardType('projectTaskCard'),
  projectId: text(),
  projectName: text(),
  taskId: text(),
  taskTitle: text(),
  /**
   * "created", "queued", "started", "completed", "cancelled", "reopened", "execAlert",
   * "inputRequested" or "inputReplied".
   */
  event: text(),
  actorId: text(),
  actorName: text(),
  actorAvatar: optionalText(),
  assigneeId: optionalText(),
  assigneeName: optionalText(),
  queuePosition: optionalInteger(),
  summaryPreview: optionalText(),
  autoStarted: optionalFlag(),
  question: optionalText(),
  /** "waiting" while the question is open. */
  inputState: optionalText(),
  inputAnsweredById: optionalText(),
  inputAnsweredByName: optionalText(),
  inputAnsweredAt: optionalInteger(),
  live: flag(),
  /** "todo", "queued", "in_progress", "done" or "cancelled". */
  status: optionalText(),
  waitingInput: flag(),
  redispatchCount: optionalInteger(),
  ts: integer(),
  queueReason: reads(queueReasonFromJson),
  concurrentCount: integer(),
});
export type ProjectTaskCardPayload = RecordOf<typeof ProjectTaskCardPayload>;

export const MissionCardTaskRow = record({
  taskId: text(),
  title: text(),
  assigneeId: optionalText(),
  assigneeName: optionalText(),
  assigneeAvatar: optionalText(),
  assigneeType: optionalText(),
  /** As on `ProjectTaskCardPayload`. */
  status: text(),
  autoStarted: flag(),
  waitingInput: flag(),
  queuePosition: optionalInteger(),
  blockedByCount: optionalInteger(),
  queueReason: reads(queueReasonFromJson),
  concurrentCount: integer(),
});
export type MissionCardTaskRow = RecordOf<typeof MissionCardTaskRow>;

/** The live state of a mission. */
export const MissionCardPayload = record({
  cardType: cardType('missionCard'),
  missionId: text(),
  projectId: text(),
  name: text(),
  /** "in_progress", "completed" or "cancelled". */
  status: text(),
  coordinatorAgentId: text(),
  coordinatorName: text(),
  coordinatorAvatar: optionalText(),
  initiatorType: optionalText(),
  initiatorId: optionalText(),
  initiatorName: optionalText(),
  initiatorAvatar: optionalText(),
  summaryPreview: optionalText(),
  tasks: listOf(MissionCardTaskRow),
  /** All tasks of the mission; the rows may be fewer. */
  taskTotal: optionalInteger(),
  version: integer(),
  ts: integer(),
  swarm: flag(),
});
export type MissionCardPayload = RecordOf<typeof MissionCardPayload>;

export const SystemEventPayload = record({
  cardType: cardType('system'),
  /** "taskInputRequest" is an agent's request for a person's input. */
  sysEvent: text(),
  agentId: text(),
  agentName: text(),
  projectName: optionalText(),
  taskId: optionalText(),
  taskTitle: optionalText(),
  question: optionalText(),
  targetName: optionalText(),
  /** "waiting" while the question is open. */
  inputState: optionalText(),
  inputAnsweredById: optionalText(),
  inputAnsweredByName: optionalText(),
  inputAnsweredAt: optionalInteger(),
});
export type SystemEventPayload = RecordOf<typeof SystemEventPayload>;

/** By the `msgType` of their messages. With a new kind in here, the compiler asks for its view and its people. */
export const cardRecords = {
  approvalCard: ApprovalCardPayload,
  projectTaskCard: ProjectTaskCardPayload,
  missionCard: MissionCardPayload,
  system: SystemEventPayload,
};
export type KelvoCardPayload = RecordOf<(typeof cardRecords)[keyof typeof cardRecords]>;
