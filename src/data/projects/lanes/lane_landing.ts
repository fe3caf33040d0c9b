import {
  ProjectLaneData,
  type ProjectLaneGroupData,
  type ProjectLaneScreen,
  type ProjectMissionLaneHead,
} from '../../../protocol/project_lane';
import {
  laneRows,
  mapped,
  missionLaneOf,
  type ProjectLaneGroup,
  type ProjectLaneRows,
  type ProjectLaneState,
  type ProjectMissionLane,
} from './lane_state';

/** The tasks that are known to have changed; undefined when anything may have. */
export type ChangedTasks = ReadonlySet<string> | undefined;

/** Boards may come without the lane that is folded. */
const noneCancelled = ProjectLaneData.of({ key: 'cancelled' });

/** The state after a first load, with what the member had paged in or unfolded besides. */
export function landed(
  state: ProjectLaneState,
  reply: ProjectLaneScreen,
  { changed, seq }: { changed: ChangedTasks; seq: number },
): ProjectLaneState {
  const { query } = state;
  const lanes = (reply.missionLanes ? (reply.otherLanes ?? []) : reply.lanes).map((data) =>
    landedLane(state, data, changed),
  );
  const hasFold =
    query.view === 'board' && !query.status && !query.alert && !lanes.some(isCancelledLane);
  const missionLanes = (reply.missionLanes ?? []).map((head) =>
    landedMission(missionLaneOf(state, head.missionId), head, { changed, seq }),
  );
  return {
    ...state,
    generation: state.generation + 1,
    loaded: true,
    stale: false,
    error: undefined,
    placed: new Set(),
    lanes: hasFold ? [...lanes, landedLane(state, noneCancelled, changed)] : lanes,
    groups: reply.groups.map((data) => landedGroup(state, data, changed)),
    nextGroupCursor: reply.nextGroupCursor,
    needsMe:
      reply.needsMe &&
      withTail(
        laneRows({
          key: 'needsMe',
          rows: reply.needsMe.rows,
          cursor: reply.needsMe.nextCursor,
        }),
        state.needsMe,
        changed,
      ),
    needsMeCount: reply.needsMeCount ?? reply.needsMe?.rows.length ?? 0,
    waitingMeKnown: query.view === 'board' ? reply.waitingMe !== undefined : state.waitingMeKnown,
    stalledHosts: reply.stalledHosts ?? [],
    byMission: reply.missionLanes !== undefined,
    otherCounts: reply.otherCounts,
    missionLanes,
    missionCursor: reply.missionCursor,
    missionIds: new Set(missionLanes.map(({ head }) => head.missionId)),
  };
}

/** What was paged in stays behind a fresh first page, unless anything may have changed. */
export function withTail(
  fresh: ProjectLaneRows,
  old: ProjectLaneRows | undefined,
  changed: ChangedTasks,
): ProjectLaneRows {
  if (!old?.paged || !changed) return fresh;
  const known = new Set(fresh.rows.map(({ taskId }) => taskId));
  const tail = old.rows.filter(({ taskId }) => !known.has(taskId) && !changed.has(taskId));
  return { ...fresh, rows: [...fresh.rows, ...tail], cursor: old.cursor, paged: true };
}

export function landedGroup(
  state: ProjectLaneState,
  { assigneeId, counts, open }: ProjectLaneGroupData,
  changed: ChangedTasks,
): ProjectLaneGroup {
  const old = state.groups.find((group) => group.assigneeId === assigneeId);
  const assignee = assigneeId ?? 'none';
  const { status } = state.query;
  const terminalKey = status === 'done' || status === 'cancelled' ? status : 'terminal';
  return {
    assigneeId,
    counts,
    open: withTail(
      laneRows({ key: open.key, assignee, rows: open.rows, cursor: open.nextCursor }),
      old?.open,
      changed,
    ),
    terminal: old
      ? {
          ...withoutTasks(old.terminal, changed ?? new Set()),
          outdated: old.terminal.outdated || !changed || endedOf(old) !== endedOf({ counts }),
        }
      : laneRows({ key: terminalKey, assignee, opened: false }),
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
  return {
    ...mission,
    seq,
    lanes: lanes.map(({ key, rows, nextCursor: cursor }) =>
      withTail(
        laneRows({ key, missionId, rows, cursor }),
        mission.lanes.find((lane) => lane.key === key),
        changed,
      ),
    ),
  };
}

/** A mission without the rows that are out of date; without any it counts as not loaded. */
function withoutChanged(mission: ProjectMissionLane, changed: ChangedTasks): ProjectMissionLane {
  if (!changed) return { ...mission, lanes: [] };
  const lanes = mapped(mission.lanes, (lane) => withoutTasks(lane, changed));
  if (lanes === mission.lanes) return mission;
  return { ...mission, lanes: lanes.some(({ rows }) => rows.length > 0) ? lanes : [] };
}

function landedLane(
  state: ProjectLaneState,
  { key, rows, nextCursor: cursor }: ProjectLaneData,
  changed: ChangedTasks,
): ProjectLaneRows {
  const { view, status } = state.query;
  const old = state.lanes.find((lane) => lane.key === key);
  const isFold = key === 'cancelled' && rows.length === 0 && cursor === undefined;
  if (isFold && view === 'board' && !status) {
    return old ? { ...old, outdated: true } : laneRows({ key, opened: false });
  }
  return withTail(laneRows({ key, rows, cursor }), old, changed);
}

function endedOf({ counts }: Pick<ProjectLaneGroup, 'counts'>): number {
  return counts.done + counts.cancelled;
}

function isCancelledLane({ key }: ProjectLaneRows): boolean {
  return key === 'cancelled';
}

function withoutTasks(lane: ProjectLaneRows, taskIds: ReadonlySet<string>): ProjectLaneRows {
  const rows = lane.rows.filter(({ taskId }) => !taskIds.has(taskId));
  return rows.length === lane.rows.length ? lane : { ...lane, rows };
}
