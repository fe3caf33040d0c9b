import type {
  ProjectLaneQuery,
  ProjectMissionLaneHead,
  ProjectStalledHost,
} from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';

/** One lane of tasks, as far as it is loaded. */
export interface ProjectLaneRows {
  /** A task status, or "open", "alert", "terminal" or "needsMe". */
  readonly key: string;
  /** Whose tasks, in a group; "none" for those of nobody. */
  readonly assignee?: string;
  readonly missionId?: string;
  readonly rows: readonly ProjectTaskView[];
  /** Leads to the next page. */
  readonly cursor?: string;
  /** False for a fold whose rows were never asked for. */
  readonly opened: boolean;
  readonly loadingMore: boolean;
  /** It has further pages than the first, which stay when only some tasks changed. */
  readonly paged: boolean;
  /** A load, which comes without the rows of folds, has left these behind. */
  readonly outdated: boolean;
}

/** The tasks of one assignee. */
export interface ProjectLaneGroup {
  /** Absent for the tasks of nobody. */
  readonly assigneeId?: string;
  readonly counts: ProjectTaskCounts;
  readonly open: ProjectLaneRows;
  /** Those that have ended, folded until somebody opens them. */
  readonly terminal: ProjectLaneRows;
}

export interface ProjectMissionLane {
  readonly head: ProjectMissionLaneHead;
  /** Empty while the mission is folded or its tasks are on the way. */
  readonly lanes: readonly ProjectLaneRows[];
  /** The number of the request that brought `lanes`: older replies do not replace them. */
  readonly seq: number;
}

/** What one way of looking at a project's tasks shows. */
export interface ProjectLaneState {
  readonly query: ProjectLaneQuery;
  readonly loaded: boolean;
  readonly loading: boolean;
  /** Why the last load failed; what was there before stays. */
  readonly error?: unknown;
  /** Out of date: to be loaded again when it is shown. */
  readonly stale: boolean;
  /** Moves on with each load, which leaves earlier pages behind. */
  readonly generation: number;

  readonly lanes: readonly ProjectLaneRows[];
  /** Rows that the last change put into a lane. */
  readonly placed: ReadonlySet<string>;
  readonly groups: readonly ProjectLaneGroup[];
  readonly nextGroupCursor?: string;
  readonly loadingGroups: boolean;

  readonly needsMe?: ProjectLaneRows;
  readonly needsMeCount: number;
  /** The server told how much waits for the member. */
  readonly waitingMeKnown: boolean;
  readonly stalledHosts: readonly ProjectStalledHost[];

  readonly byMission: boolean;
  readonly missionLanes: readonly ProjectMissionLane[];
  readonly missionCursor?: string;
  readonly loadingHeads: boolean;
  /** The missions of the last load, without those of further pages. */
  readonly missionIds: ReadonlySet<string>;
  /** Missions that the server no longer lists. */
  readonly gone: ReadonlySet<string>;
  /** Of the tasks outside any mission. */
  readonly otherCounts?: ProjectTaskCounts;
}

export function newLaneState(query: ProjectLaneQuery): ProjectLaneState {
  return {
    query,
    loaded: false,
    loading: false,
    stale: false,
    generation: 0,
    lanes: [],
    placed: new Set(),
    groups: [],
    loadingGroups: false,
    needsMeCount: 0,
    waitingMeKnown: false,
    stalledHosts: [],
    byMission: false,
    missionLanes: [],
    loadingHeads: false,
    missionIds: new Set(),
    gone: new Set(),
  };
}

export function laneRows(
  lane: Pick<ProjectLaneRows, 'key'> & Partial<ProjectLaneRows>,
): ProjectLaneRows {
  return { rows: [], opened: true, loadingMore: false, paged: false, outdated: false, ...lane };
}

export function laneOf(state: ProjectLaneState, key: string): ProjectLaneRows | undefined {
  return state.lanes.find((lane) => lane.key === key);
}

export function missionLaneOf(
  state: ProjectLaneState,
  missionId: string,
): ProjectMissionLane | undefined {
  return state.missionLanes.find(({ head }) => head.missionId === missionId);
}

export function isEmpty({ groups, missionLanes, lanes }: ProjectLaneState): boolean {
  return (
    groups.length === 0 && missionLanes.length === 0 && lanes.every(({ rows }) => rows.length === 0)
  );
}

export function everyLane(state: ProjectLaneState): readonly ProjectLaneRows[] {
  return [
    ...state.lanes,
    ...state.groups.flatMap(({ open, terminal }) => [open, terminal]),
    ...(state.needsMe ? [state.needsMe] : []),
    ...state.missionLanes.flatMap(({ lanes }) => lanes),
  ];
}

export function rowIn(state: ProjectLaneState, taskId: string): ProjectTaskView | undefined {
  for (const { rows } of everyLane(state)) {
    const row = rows.find((one) => one.taskId === taskId);
    if (row) return row;
  }
  return undefined;
}

/** Whether both are the same lane, however much of it is loaded. */
export function isSameLane(a: ProjectLaneRows, b: ProjectLaneRows): boolean {
  return a.key === b.key && a.assignee === b.assignee && a.missionId === b.missionId;
}

/** The state with one of its lanes changed, wherever that stands. */
export function withLane(
  state: ProjectLaneState,
  lane: ProjectLaneRows,
  change: (lane: ProjectLaneRows) => ProjectLaneRows,
): ProjectLaneState {
  const changed = (one: ProjectLaneRows) => (isSameLane(one, lane) ? change(one) : one);
  return {
    ...state,
    lanes: mapped(state.lanes, changed),
    needsMe: state.needsMe && changed(state.needsMe),
    groups: mapped(state.groups, (group) => {
      const open = changed(group.open);
      const terminal = changed(group.terminal);
      const isSame = open === group.open && terminal === group.terminal;
      return isSame ? group : { ...group, open, terminal };
    }),
    missionLanes: mapped(state.missionLanes, (mission) => {
      const lanes = mapped(mission.lanes, changed);
      return lanes === mission.lanes ? mission : { ...mission, lanes };
    }),
  };
}

/** A lane with its next page: what the page repeats stands only there. */
export function withPage(
  lane: ProjectLaneRows,
  page: { readonly rows: readonly ProjectTaskView[]; readonly nextCursor?: string },
): ProjectLaneRows {
  const fresh = new Set(page.rows.map(({ taskId }) => taskId));
  return {
    ...lane,
    rows: [...lane.rows.filter(({ taskId }) => !fresh.has(taskId)), ...page.rows],
    cursor: page.nextCursor,
    opened: true,
  };
}

/** The same array when `change` leaves every item as it is, so that views see what is new. */
export function mapped<T>(items: readonly T[], change: (item: T) => T): readonly T[] {
  const next = items.map(change);
  return next.every((item, index) => item === items[index]) ? items : next;
}
