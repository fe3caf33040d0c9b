import {
  flag,
  from,
  integer,
  nested,
  optional,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asMap } from '../core/wire_json';
import { ProjectTaskCounts } from './project_task_counts';

export const ProjectView = record({
  projectId: text(),
  name: text(),
  /** What the project is about, in markdown. */
  background: text(),
  /** The organisation that owns the project. */
  orgId: optionalText(),
  createdAt: integer(),
  memberCount: integer(),
  channelCount: integer(),
  taskCounts: optional(ProjectTaskCounts),
  /** Tasks that wait for the member's answer. */
  waitingMe: integer(),
});
export type ProjectView = RecordOf<typeof ProjectView>;

/** The signed-in member's place in a project. */
export const ProjectHomeMe = record({
  member: flag(),
  role: optionalText(),
  /** May edit the project and its members. */
  govern: flag(),
  /** Everything that needs the member. */
  needsMe: integer(),
  /** Questions that wait for the member. */
  waitingMe: integer(),
});
export type ProjectHomeMe = RecordOf<typeof ProjectHomeMe>;

export const ProjectMissionCounts = record({
  active: integer(),
  completed: integer(),
  cancelled: integer(),
  /** Waiting to be wrapped up. */
  pendingWrapup: integer(),
});
export type ProjectMissionCounts = RecordOf<typeof ProjectMissionCounts>;

/** What happened in a project since the start of the day. */
export const ProjectTodayView = record({
  dayStart: integer(),
  /** When the summary was made. */
  at: integer(),
  doneCount: integer(),
  askedMeCount: integer(),
  /** How long the questions to the member waited. */
  askedMeMs: integer(),
  coordAnsweredCount: integer(),
  reworkCount: integer(),
  overLimitCount: integer(),
  /** How long the working computer was offline. */
  offlineMs: integer(),
  coordinatorIds: textList(),
});
export type ProjectTodayView = RecordOf<typeof ProjectTodayView>;

/** The first screen of a project. */
export const ProjectHome = record({
  project: nested(ProjectView),
  counts: from(
    'project',
    reads((project) => ProjectTaskCounts.fromJson(asMap(project)?.taskCounts)),
  ),
  me: nested(ProjectHomeMe),
  missionCounts: nested(ProjectMissionCounts),
  /** The server's time of the counts. */
  countsAt: integer(),
  /** The server has summaries of the day at all. */
  hasToday: reads((_, home) => Object.hasOwn(home, 'today')),
  today: optional(ProjectTodayView),
});
export type ProjectHome = RecordOf<typeof ProjectHome>;

export function withToday(home: ProjectHome, today: ProjectTodayView): ProjectHome {
  return { ...home, today, hasToday: true };
}

/** The home with newer counts; those that are not given stay. */
export function withCounts(
  home: ProjectHome,
  newer: Partial<Pick<ProjectHome, 'counts' | 'countsAt' | 'missionCounts'>>,
): ProjectHome {
  return {
    ...home,
    counts: newer.counts ?? home.counts,
    countsAt: newer.countsAt ?? home.countsAt,
    missionCounts: newer.missionCounts ?? home.missionCounts,
  };
}

/** What goes on in all of the member's projects. */
export const ProjectRunningView = record({
  running: flag(),
  /** Questions that wait for the member. */
  waitingMe: integer(),
});
export type ProjectRunningView = RecordOf<typeof ProjectRunningView>;

export const ProjectMemberView = record({
  projectId: text(),
  memberId: text(),
  /** "user" or "agent". */
  memberType: text('user'),
  /** "owner" or "member". */
  role: text('member'),
  joinedAt: integer(),
  /** What the member does in the project. */
  duty: optionalText(),
  name: optionalText(),
  avatar: optionalText(),
  /** The owner of an agent. */
  ownerId: optionalText(),
  ownerName: optionalText(),
  /** Tasks that the member works on. */
  inFlightCount: integer(),
});
export type ProjectMemberView = RecordOf<typeof ProjectMemberView>;
