import type {
  ProjectLaneQuery,
  ProjectMissionLaneHead,
  ProjectStalledHost,
} from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';

/** One lane of tasks, as far as it is loaded. */
export interface ProjectLaneRows {
  /** Its own among the lanes of its state, and the same each time the state is loaded. */
  readonly id: string;
  /** A task status, or "open", "alert", "terminal" or "needsMe". */
  readonly key: string;
  /** Whose tasks, in a group; "none" for those of nobody. */
  readonly assignee?: string;
  /** Whose tasks, where missions have lanes of their own; "none" for those outside any. */
  readonly missionId?: string;
  readonly rows: readonly ProjectTaskView[];
  /** Leads to the next page. */
  readonly cursor?: string;
  /** The last task before the next page, as it was then. */
  readonly end?: ProjectTaskView;
  /** False for a fold whose rows were never asked for. */
  readonly opened: boolean;
  readonly loadingMore: boolean;
  /** Some of its rows were asked for by themselves: loads of the state come without them. */
  readonly paged: boolean;
  /** A load has left these rows behind: the lane is read again as far as it goes. */
  readonly outdated: boolean;
}

/** The tasks of one assignee. */
export interface ProjectLaneGroup {
  /** Absent for the tasks of nobody. */
  readonly assigneeId?: string;
  readonly counts: ProjectTaskCounts;
  readonly open: ProjectLaneRows;
  /** Those that have ended, folded until somebody opens them; absent where `open` holds such tasks itself. */
  readonly terminal?: ProjectLaneRows;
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
  return {
    id: lane.key,
    rows: [],
    end: lane.rows?.at(-1),
    opened: true,
    loadingMore: false,
    paged: false,
    outdated: false,
    ...lane,
  };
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
  return [...taskLanes(state), ...(state.needsMe ? [state.needsMe] : [])];
}

/** The lanes among which each task stands once; the others repeat some. */
export function taskLanes(state: ProjectLaneState): readonly ProjectLaneRows[] {
  return [
    ...state.lanes,
    ...state.groups.flatMap(({ open, terminal }) => (terminal ? [open, terminal] : [open])),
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

/** The state with other lanes in the places of those among which each task stands once. */
export function withTaskLanes(
  state: ProjectLaneState,
  change: (lane: ProjectLaneRows) => ProjectLaneRows,
): ProjectLaneState {
  return {
    ...state,
    lanes: mapped(state.lanes, change),
    groups: mapped(state.groups, (group) => {
      const open = change(group.open);
      const terminal = group.terminal && change(group.terminal);
      const isSame = open === group.open && terminal === group.terminal;
      return isSame ? group : { ...group, open, terminal };
    }),
    missionLanes: mapped(state.missionLanes, (mission) => {
      const lanes = mapped(mission.lanes, change);
      return lanes === mission.lanes ? mission : { ...mission, lanes };
    }),
  };
}

/** The state with one of its lanes changed, wherever that stands. */
export function withLane(
  state: ProjectLaneState,
  { id }: Pick<ProjectLaneRows, 'id'>,
  change: (lane: ProjectLaneRows) => ProjectLaneRows,
): ProjectLaneState {
  const changed = (one: ProjectLaneRows) => (one.id === id ? change(one) : one);
  return { ...withTaskLanes(state, changed), needsMe: state.needsMe && changed(state.needsMe) };
}

/** The same lane when none of these tasks is in it. */
export function withoutTasks(lane: ProjectLaneRows, taskIds: ReadonlySet<string>): ProjectLaneRows {
  const rows = lane.rows.filter(({ taskId }) => !taskIds.has(taskId));
  return rows.length === lane.rows.length ? lane : { ...lane, rows };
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
    end: page.rows.at(-1),
    opened: true,
    paged: true,
  };
}

/** The same array when `change` leaves every item as it is, so that views see what is new. */
export function mapped<T>(items: readonly T[], change: (item: T) => T): readonly T[] {
  const next = items.map(change);
  return next.every((item, index) => item === items[index]) ? items : next;
}
