import {
  flag,
  inline,
  integer,
  listOf,
  mapOf,
  nested,
  optional,
  optionalInteger,
  optionalListOf,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
  textList,
} from '../core/record';
import { asMap, asText } from '../core/wire_json';
import { MissionEtaView, MissionWrapupInfo } from './mission';
import { ProjectPeopleRef } from './project_people';
import { inProject, ProjectTaskView } from './project_task';
import { ProjectTaskClock } from './project_task_clock';
import { ProjectTaskCounts } from './project_task_counts';

/** What the task board shows. */
export interface ProjectLaneQuery {
  readonly view: 'board' | 'group' | 'list';
  readonly status?: string;
  /** Only tasks with an alert about their execution. */
  readonly alert?: boolean;
  readonly by?: 'mission';
}

/** What tells one board from another, for the server as for the store. */
export function laneKeysOf({ view, status, alert, by }: ProjectLaneQuery) {
  const keys = { view, status, alert: alert ? 1 : undefined, by };
  return keys satisfies { readonly [key in keyof Required<ProjectLaneQuery>]: unknown };
}

export function isByMission(query: ProjectLaneQuery): boolean {
  return query.view === 'board' && query.by === 'mission';
}

/** Who and what the rows of a reply name. */
export const ProjectLaneRefs = record({
  people: mapOf(ProjectPeopleRef),
  /** The names of missions by their ids. */
  missions: reads<ReadonlyMap<string, string>>((value) => {
    const names = new Map<string, string>();
    for (const [missionId, entry] of Object.entries(asMap(value) ?? {})) {
      const name = asText(entry);
      if (name !== undefined) names.set(missionId, name);
    }
    return names;
  }),
});
export type ProjectLaneRefs = RecordOf<typeof ProjectLaneRefs>;

/** A lane as far as it is loaded. */
export const ProjectLaneData = record({
  /** Such as a task status. */
  key: text(),
  rows: listOf(ProjectTaskView),
  nextCursor: optionalText(),
});
export type ProjectLaneData = RecordOf<typeof ProjectLaneData>;

/** The tasks of one assignee. */
export const ProjectLaneGroupData = record({
  /** Absent for tasks of nobody. */
  assigneeId: optionalText(),
  counts: nested(ProjectTaskCounts),
  open: nested(ProjectLaneData),
});
export type ProjectLaneGroupData = RecordOf<typeof ProjectLaneGroupData>;

/** A task that someone works on, in the head of its mission's lane. */
export const ProjectMissionLaneActive = record({
  taskId: text(),
  title: text(),
  assigneeId: optionalText(),
  clock: inline(ProjectTaskClock),
  coordinatorNoteKind: optionalText(),
});
export type ProjectMissionLaneActive = RecordOf<typeof ProjectMissionLaneActive>;

/** A held task, in the head of its mission's lane. */
export const ProjectMissionLaneHeld = record({
  taskId: text(),
  title: text(),
  since: integer(),
  releaserId: optionalText(),
  canRelease: flag(),
});
export type ProjectMissionLaneHeld = RecordOf<typeof ProjectMissionLaneHeld>;

/** A mission on the board that is arranged by missions. */
export const ProjectMissionLaneHead = record({
  missionId: text(),
  name: text(),
  coordinatorAgentId: text(),
  counts: nested(ProjectTaskCounts),
  active: listOf(ProjectMissionLaneActive),
  lanes: optionalListOf(ProjectLaneData),
  eta: optional(MissionEtaView),
  wrapup: optional(MissionWrapupInfo),
  held: listOf(ProjectMissionLaneHeld),
});
export type ProjectMissionLaneHead = RecordOf<typeof ProjectMissionLaneHead>;

/** A computer whose agents have stopped. */
export const ProjectStalledHost = record({
  ref: integer(),
  since: integer(),
  agentIds: textList(),
  deviceName: optionalText(),
});
export type ProjectStalledHost = RecordOf<typeof ProjectStalledHost>;

/** The first load of a task board. */
export const ProjectLaneScreen = record({
  lanes: listOf(ProjectLaneData),
  groups: listOf(ProjectLaneGroupData),
  nextGroupCursor: optionalText(),
  refs: inline(ProjectLaneRefs),
  /** The tasks that need the member. */
  needsMe: optional(ProjectLaneData),
  needsMeCount: optionalInteger(),
  missionLanes: optionalListOf(ProjectMissionLaneHead),
  /** The tasks outside any mission. */
  otherLanes: optionalListOf(ProjectLaneData),
  otherCounts: optional(ProjectTaskCounts),
  missionCursor: optionalText(),
  stalledHosts: optionalListOf(ProjectStalledHost),
  waitingMe: optionalInteger(),
});
export type ProjectLaneScreen = RecordOf<typeof ProjectLaneScreen>;

/** One more page of a lane. */
export const ProjectLanePage = record({
  rows: listOf(ProjectTaskView),
  nextCursor: optionalText(),
  refs: inline(ProjectLaneRefs),
});
export type ProjectLanePage = RecordOf<typeof ProjectLanePage>;

/** Fresh copies of chosen rows. */
export const ProjectLaneRowsResult = record({
  rows: listOf(ProjectTaskView),
  /** Requested ids that the server did not return. */
  missing: textList(),
  refs: inline(ProjectLaneRefs),
});
export type ProjectLaneRowsResult = RecordOf<typeof ProjectLaneRowsResult>;

/** The lanes of one mission. */
export const ProjectMissionLanes = record({
  lanes: listOf(ProjectLaneData),
  refs: inline(ProjectLaneRefs),
});
export type ProjectMissionLanes = RecordOf<typeof ProjectMissionLanes>;

// The rows of a reply need not say which project they are in: it is the one that was asked for.

export function laneScreenFromJson(reply: unknown, projectId: string): ProjectLaneScreen {
  const screen = ProjectLaneScreen.fromJson(reply);
  const own = <T extends { readonly rows: readonly ProjectTaskView[] }>(lane: T) =>
    withRowsIn(lane, projectId);
  return {
    ...screen,
    lanes: screen.lanes.map(own),
    groups: screen.groups.map((group) => ({ ...group, open: own(group.open) })),
    needsMe: screen.needsMe && own(screen.needsMe),
    missionLanes: screen.missionLanes?.map((head) => ({ ...head, lanes: head.lanes?.map(own) })),
    otherLanes: screen.otherLanes?.map(own),
  };
}

export function lanePageFromJson(reply: unknown, projectId: string): ProjectLanePage {
  return withRowsIn(ProjectLanePage.fromJson(reply), projectId);
}

export function laneRowsFromJson(reply: unknown, projectId: string): ProjectLaneRowsResult {
  return withRowsIn(ProjectLaneRowsResult.fromJson(reply), projectId);
}

export function missionLanesFromJson(reply: unknown, projectId: string): ProjectMissionLanes {
  const { lanes, refs } = ProjectMissionLanes.fromJson(reply);
  return { lanes: lanes.map((lane) => withRowsIn(lane, projectId)), refs };
}

function withRowsIn<T extends { readonly rows: readonly ProjectTaskView[] }>(
  lane: T,
  projectId: string,
): T {
  return { ...lane, rows: inProject(lane.rows, projectId) };
}
