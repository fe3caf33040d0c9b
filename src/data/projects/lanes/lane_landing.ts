import {
  ProjectLaneData,
  type ProjectLaneGroupData,
  type ProjectLaneScreen,
  type ProjectMissionLaneHead,
} from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { compareRows } from './lane_order';
import {
  laneRows,
  mapped,
  missionLaneOf,
  type ProjectLaneGroup,
  type ProjectLaneRows,
  type ProjectLaneState,
  type ProjectMissionLane,
  taskLanes,
  withoutTasks,
  withTaskLanes,
} from './lane_state';

/** The tasks that are known to have changed; undefined when anything may have. */
export type ChangedTasks = ReadonlySet<string> | undefined;

interface Landing {
  readonly changed: ChangedTasks;
  /** The tasks of the reply: they stand where it has them, and nowhere else. */
  readonly told: ReadonlySet<string>;
}

/** Boards may come without the lane that is folded. */
const noneCancelled = ProjectLaneData.of({ key: 'cancelled' });
const outsideMissions = 'none';

/** The state after a first load, with what the member had paged in or unfolded besides. */
export function landed(
  state: ProjectLaneState,
  reply: ProjectLaneScreen,
  {
    changed,
    seq,
    isOpen,
  }: { changed: ChangedTasks; seq: number; isOpen: (missionId: string) => boolean },
): ProjectLaneState {
  const { query } = state;
  const heads = reply.missionLanes ?? [];
  const told = toldIn([
    ...reply.lanes,
    ...(reply.otherLanes ?? []),
    ...reply.groups.map(({ open }) => open),
    ...heads.flatMap(({ lanes }) => lanes ?? []),
  ]);
  const landing = { changed, told };
  const statusLane = (data: ProjectLaneData) => {
    const missionId = reply.missionLanes && outsideMissions;
    return landedLane(state, { ...data, missionId }, landing);
  };
  const lanes = (reply.missionLanes ? (reply.otherLanes ?? []) : reply.lanes).map(statusLane);
  const hasFold =
    query.view === 'board' && !query.status && !query.alert && !lanes.some(isCancelledLane);
  const missionLanes = heads.map((head) => {
    const old = missionLaneOf(state, head.missionId);
    // An open mission keeps its tasks until they are read again, by themselves.
    const isKept = !head.lanes && isOpen(head.missionId);
    return landedMission(old, head, { changed: isKept ? told : changed, seq });
  });
  return withEachOnce({
    ...state,
    generation: state.generation + 1,
    loaded: true,
    error: undefined,
    placed: new Set(),
    lanes: hasFold ? [...lanes, statusLane(noneCancelled)] : lanes,
    groups: reply.groups.map((data) => landedGroup(state, data, landing)),
    nextGroupCursor: reply.nextGroupCursor,
    needsMe: reply.needsMe && landedNeedsMe(state.needsMe, reply.needsMe, changed),
    needsMeCount: reply.needsMeCount ?? reply.needsMe?.rows.length ?? 0,
    waitingMeKnown: query.view === 'board' ? reply.waitingMe !== undefined : state.waitingMeKnown,
    stalledHosts: reply.stalledHosts ?? [],
    byMission: reply.missionLanes !== undefined,
    otherCounts: reply.otherCounts,
    missionLanes,
    missionCursor: reply.missionCursor,
    missionIds: new Set(missionLanes.map(({ head }) => head.missionId)),
  });
}

/** A task that moved while one page of the load was read after the other stands only where the last one has it. */
function withEachOnce(state: ProjectLaneState): ProjectLaneState {
  const lanes = taskLanes(state);
  const lastOf = new Map(lanes.flatMap(({ id, rows }) => rows.map((row) => [row.taskId, id])));
  return withTaskLanes(state, (lane) => {
    const moved = lane.rows.filter(({ taskId }) => lastOf.get(taskId) !== lane.id);
    return withoutTasks(lane, toldIn([{ rows: moved }]));
  });
}

/** What was pushed off the first page stays until the list is read again. */
function landedNeedsMe(
  old: ProjectLaneRows | undefined,
  data: ProjectLaneData,
  changed: ChangedTasks,
): ProjectLaneRows {
  const rows = old && !old.paged ? pushedOff(old, data) : [];
  const kept = old && rows.length > 0 ? { ...old, rows, paged: true } : old;
  return withTail(needsMeLane(data), kept, { changed });
}

/** The last rows of a list that a fresh page of it came without: others may have taken their places before them. */
export function pushedOff(
  { rows }: Pick<ProjectLaneRows, 'rows'>,
  page: Pick<ProjectLaneData, 'rows' | 'nextCursor'>,
): readonly ProjectTaskView[] {
  if (page.nextCursor === undefined) return [];
  const told = toldIn([page]);
  return rows.slice(rows.findLastIndex(({ taskId }) => told.has(taskId)) + 1);
}

export function needsMeLane({
  rows,
  nextCursor: cursor,
}: Pick<ProjectLaneData, 'rows' | 'nextCursor'>): ProjectLaneRows {
  return laneRows({ key: 'needsMe', rows, cursor });
}

export function landedGroup(
  state: ProjectLaneState,
  { assigneeId, counts, open }: ProjectLaneGroupData,
  landing: Landing,
): ProjectLaneGroup {
  const old = state.groups.find((group) => group.assigneeId === assigneeId);
  const assignee = assigneeId ?? 'none';
  const { key, rows, nextCursor: cursor } = open;
  const fresh = laneRows({ id: `open:${assignee}`, key, assignee, rows, cursor });
  const holdsEnded = ['done', 'cancelled'].includes(state.query.status ?? '');
  const fold = { id: `ended:${assignee}`, key: 'terminal', assignee, opened: false };
  return {
    assigneeId,
    counts,
    open: withTail(fresh, old?.open, landing),
    terminal: holdsEnded ? undefined : leftBehind(old?.terminal ?? laneRows(fold), landing),
  };
}

/** A mission with the lanes that a reply brought, unless newer ones are there. */
export function landedMission(
  old: ProjectMissionLane | undefined,
  head: ProjectMissionLaneHead,
  { changed, seq }: { changed: ChangedTasks; seq: number },
): ProjectMissionLane {
  const lane = { lanes: [], seq: 0, ...old, head };
  if (seq < lane.seq) return lane;
  if (!head.lanes) return withoutChanged(lane, changed);
  return withMissionLanes(lane, head.lanes, { changed, seq });
}

export function withMissionLanes(
  mission: ProjectMissionLane,
  lanes: readonly ProjectLaneData[],
  { changed, seq }: { changed: ChangedTasks; seq: number },
): ProjectMissionLane {
  const { missionId } = mission.head;
  const told = toldIn(lanes);
  return {
    ...mission,
    seq,
    lanes: lanes.map(({ key, rows, nextCursor: cursor }) => {
      const fresh = laneRows({ id: `${missionId}:${key}`, key, missionId, rows, cursor });
      const old = mission.lanes.find(({ id }) => id === fresh.id);
      return withTail(fresh, old, { changed, told });
    }),
  };
}

function landedLane(
  state: ProjectLaneState,
  { key, rows, nextCursor: cursor, missionId }: ProjectLaneData & { missionId?: string },
  landing: Landing,
): ProjectLaneRows {
  const { view, status } = state.query;
  const old = state.lanes.find(({ id }) => id === key);
  const isFold = key === 'cancelled' && rows.length === 0 && cursor === undefined;
  if (isFold && view === 'board' && !status) {
    const fold = old ?? laneRows({ key, opened: false });
    return { ...leftBehind(fold, landing), missionId };
  }
  return withTail(laneRows({ key, missionId, rows, cursor }), old, landing);
}

/** What was paged in stays behind a fresh first page; see `ProjectLaneRows.outdated` for when anything may have changed. */
function withTail(
  fresh: ProjectLaneRows,
  old: ProjectLaneRows | undefined,
  { changed, told = toldIn([fresh]) }: { changed: ChangedTasks; told?: ReadonlySet<string> },
): ProjectLaneRows {
  if (!old?.paged || fresh.cursor === undefined) return fresh;
  const { rows, cursor, end, outdated } = leftBehind(old, { changed, told });
  // What moved up while the page was on its way stands ahead of it.
  const ordered = [...fresh.rows, ...rows].toSorted((a, b) => compareRows(fresh.key, a, b));
  return { ...fresh, rows: ordered, cursor, end, outdated, paged: true };
}

/** Rows that a reply came without. */
function leftBehind(lane: ProjectLaneRows, { changed, told }: Landing): ProjectLaneRows {
  const kept = withoutTasks(lane, told);
  return changed || !lane.opened ? kept : { ...kept, outdated: true };
}

/** A mission without the rows that are out of date; without any it counts as not loaded. */
function withoutChanged(mission: ProjectMissionLane, changed: ChangedTasks): ProjectMissionLane {
  if (!changed) return { ...mission, lanes: [] };
  const lanes = mapped(mission.lanes, (lane) => withoutTasks(lane, changed));
  if (lanes === mission.lanes) return mission;
  return { ...mission, lanes: lanes.some(({ rows }) => rows.length > 0) ? lanes : [] };
}

export function toldIn(lanes: readonly Pick<ProjectLaneData, 'rows'>[]): ReadonlySet<string> {
  return new Set(lanes.flatMap(({ rows }) => rows.map(({ taskId }) => taskId)));
}

function isCancelledLane({ key }: ProjectLaneRows): boolean {
  return key === 'cancelled';
}
