import {
  flag,
  from,
  integer,
  listOf,
  mapOf,
  nested,
  optional,
  optionalInteger,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asInt, asMap, asText } from '../core/wire_json';
import { missionArtifacts } from './project_artifact';
import { ProjectPeopleRef } from './project_people';
import { ProjectTaskRework } from './project_rework';
import { inProject, ProjectTaskDepRef, ProjectTaskUsage, ProjectTaskView } from './project_task';
import { ProjectTimeLedger } from './project_task_clock';
import { ProjectTaskCounts } from './project_task_counts';

export const MissionRunStats = record({
  /** From the mission's start to its end, or to now. */
  wallMs: integer(),
  /** The work on all tasks together. */
  taskWorkMs: integer(),
  /** The most tasks that one assignee ran at once. */
  peakPerAssignee: integer(),
  taskCount: integer(),
  usage: optional(ProjectTaskUsage),
  /** How many tasks `usage` covers. */
  usageTaskCount: integer(),
});
export type MissionRunStats = RecordOf<typeof MissionRunStats>;

/** A reminder to wrap the mission up. */
export const MissionWrapupNudge = record({
  at: integer(),
  /** Absent for an automatic one. */
  byId: optionalText(),
  byName: optionalText(),
});
export type MissionWrapupNudge = RecordOf<typeof MissionWrapupNudge>;

/** The mission waits to be wrapped up. */
export const MissionWrapupInfo = record({
  pendingSince: integer(),
  autoNudges: integer(),
  /** Oldest first. */
  nudges: listOf(MissionWrapupNudge),
});
export type MissionWrapupInfo = RecordOf<typeof MissionWrapupInfo>;

export function lastAutoNudge(wrapup: MissionWrapupInfo): MissionWrapupNudge | undefined {
  return wrapup.nudges.findLast((nudge) => nudge.byId === undefined);
}

/** A larger piece of work that a coordinator agent carries out through many tasks. */
export const MissionView = record({
  missionId: text(),
  projectId: text(),
  name: text(),
  description: text(),
  /** "user" or "agent". */
  initiatorType: text('user'),
  initiatorId: text(),
  coordinatorAgentId: text(),
  sourceChannelId: optionalText(),
  /** "active", "completed" or "cancelled". */
  status: text('active'),
  summary: optionalText(),
  /** The mission's card in the chat. */
  cardMessageId: optionalText(),
  createdAt: integer(),
  updatedAt: integer(),
  completedAt: optionalInteger(),
  taskCounts: optional(ProjectTaskCounts),
  /** The tasks may run as a swarm. */
  swarm: flag(),
  /** The server knows of swarms at all. */
  swarmSent: reads((_, mission) => Object.hasOwn(mission, 'swarm')),
  stats: optional(MissionRunStats),
  wrapup: optional(MissionWrapupInfo),
  timeLedger: optional(ProjectTimeLedger),
  reworkRounds: optionalInteger(),
  reworkTasks: listOf(ProjectTaskRework),
  artifacts: missionArtifacts,
});
export type MissionView = RecordOf<typeof MissionView>;

/** Something that keeps a mission from its end. */
export const MissionEtaBlock = record({
  /** Such as "waitingRelease" or "hostOffline". */
  reason: text(),
});
export type MissionEtaBlock = RecordOf<typeof MissionEtaBlock>;

/** When the mission may be done. */
export const MissionEtaView = record({
  latestAt: optionalInteger(),
  likelyAt: optionalInteger(),
  /** What is likely left, in milliseconds. */
  likelyMs: from(
    'remaining',
    reads((remaining) => asInt(asMap(remaining)?.likelyMs)),
  ),
  blocked: listOf(MissionEtaBlock),
});
export type MissionEtaView = RecordOf<typeof MissionEtaView>;

export function blockedBy(eta: MissionEtaView, reason: string): boolean {
  return eta.blocked.some((block) => block.reason === reason);
}

/** A mission with some of its tasks. */
export const MissionDetail = record({
  mission: nested(MissionView),
  tasks: reads((tasks, { mission }) =>
    inProject(ProjectTaskView.listFromJson(tasks), asText(asMap(mission)?.projectId) ?? ''),
  ),
  tasksNextCursor: optionalText(),
  /** Tasks that others name and that may not be loaded, by task id. */
  refs: reads<ReadonlyMap<string, ProjectTaskDepRef>>((value) => {
    const refs = mapOf(ProjectTaskDepRef).read(value, {});
    return new Map([...refs].map(([taskId, ref]) => [taskId, { ...ref, taskId }]));
  }),
  people: mapOf(ProjectPeopleRef),
});
export type MissionDetail = RecordOf<typeof MissionDetail> & {
  /** The counts of all tasks, once they are known. */
  readonly counts?: ProjectTaskCounts;
};

/** The detail with its next page of tasks. */
export function appended(detail: MissionDetail, next: MissionDetail): MissionDetail {
  const tasks = [...detail.tasks, ...next.tasks];
  const refs = new Map([...detail.refs, ...next.refs]);
  for (const { taskId } of tasks) refs.delete(taskId);
  return { ...detail, tasks, refs, tasksNextCursor: next.tasksNextCursor, people: new Map() };
}

export const MissionNudgeResult = record({ mission: nested(MissionView) });
export type MissionNudgeResult = RecordOf<typeof MissionNudgeResult>;
