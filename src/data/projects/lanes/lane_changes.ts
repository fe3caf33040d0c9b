import { isByMission } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { LaneBoard } from './lane_board';
import { placeRow, withoutRow } from './lane_order';
import { laneOf, missionLaneOf, type ProjectLaneState, rowIn } from './lane_state';
import type { MissionLanes } from './mission_lanes';
import { type NeedsMeRows, patchedNeedsMe } from './needs_me_rows';

/** What the server tells of changed tasks. */
export interface TaskPush {
  /** So many changed that it names none. */
  readonly bulk: boolean;
  readonly taskIds?: readonly string[];
  /** Whose queues moved. */
  readonly assignees?: readonly string[];
  readonly missionIds?: readonly string[];
  /** The project's counts changed too. */
  readonly countsMoved?: boolean;
  /** When the server sent it, by its own clock. */
  readonly at?: number;
}

interface Echo {
  readonly at: number;
  /** The member's change has already had everything loaded again. */
  readonly full: boolean;
}

const echoLife = 2000;
const mostRows = 200;

/**
 * Brings the shown tasks up to date the cheapest way: by nothing for the echo of the member's own change, by the heads
 * of folded missions, by the changed rows alone, else by loading the state again.
 */
export class LaneChanges {
  readonly #board: LaneBoard;
  readonly #missions: MissionLanes;
  readonly #needsMe: NeedsMeRows;
  readonly #pending = new Set<string>();
  #isPumping = false;
  /** Tasks that the member has just changed: the server will tell of them once more. */
  readonly #echoes = new Map<string, Echo>();
  /** Tasks that everything was loaded again for, and the time of the push that told of them. */
  readonly #followed = new Map<string, number>();
  readonly #excerptAsked = new Set<string>();

  constructor(board: LaneBoard, missions: MissionLanes, needsMe: NeedsMeRows) {
    this.#board = board;
    this.#missions = missions;
    this.#needsMe = needsMe;
  }

  /** See `ProjectLaneStore.applyTaskPush`. */
  applyTaskPush(push: TaskPush): boolean {
    const { shown } = this.#board;
    if (!shown || !(shown.loaded || shown.loading)) return false;
    const { bulk, taskIds = [], missionIds = [], assignees = [], countsMoved = true, at } = push;
    const { view } = shown.query;
    const changed = bulk || taskIds.length === 0 ? undefined : new Set(taskIds);
    const tellsMine = view === 'board' && shown.waitingMeKnown;
    const needsLoad = !changed || !takesRows(shown);
    const bringsNeedsMe = view === 'board' && needsLoad;
    if (!bringsNeedsMe && (countsMoved || !changed || this.#needsMe.has(taskIds))) {
      void this.#needsMe.refresh(changed);
    }
    if (changed && this.#isEcho(taskIds, countsMoved)) return tellsMine;
    if (changed && !countsMoved && this.#touchesHeadsOnly(shown, taskIds, missionIds)) {
      this.#missions.wantHeads(missionIds);
      return false;
    }
    if (needsLoad) {
      if (at !== undefined) for (const id of taskIds) this.#followed.set(id, at);
      this.#board.reload(changed);
      return tellsMine;
    }
    for (const id of [...taskIds, ...rowsAfter(shown, taskIds, assignees)]) this.#pending.add(id);
    if (this.#pending.size <= mostRows) {
      void this.#pumpRows();
      return false;
    }
    this.#pending.clear();
    this.#board.reload(undefined);
    return tellsMine;
  }

  /** Shows at once what the member did to a task. */
  applyWritten(task: ProjectTaskView, { answered = false, created = false } = {}): void {
    const { shown } = this.#board;
    const { taskId, missionId } = task;
    const headsOnly =
      shown?.loaded &&
      !answered &&
      !created &&
      missionId !== undefined &&
      task.status === 'in_progress' &&
      !isPaused(shown, missionId, taskId) &&
      this.#touchesHeadsOnly(shown, [taskId], [missionId]);
    this.#needsMe.patch(task);
    if (!shown?.loaded) return;
    this.#board.update(shown.query, (state) => withPatchedNeedsMe(state, task, { derive: true }));
    if (headsOnly) {
      this.#expectEcho(taskId, false);
      this.#missions.wantHeads([missionId]);
    } else if (!takesRows(shown)) {
      // The push is often faster than the answer: then the next one tells of something new.
      if ((this.#followed.get(taskId) ?? -1) < task.updatedAt) {
        this.#expectEcho(taskId, true);
        this.#board.reload(new Set([taskId]));
      }
    } else {
      this.#place([task], { derive: true, force: created });
    }
    this.#board.notify();
  }

  /** A load has ended: what changed meanwhile may be missing in it. */
  onLoaded(): void {
    void this.#pumpRows();
  }

  #expectEcho(taskId: string, full: boolean): void {
    this.#forgetOldEchoes();
    this.#echoes.set(taskId, { at: Date.now(), full });
  }

  /** Whether a push only repeats what the member did a moment ago. */
  #isEcho(taskIds: readonly string[], countsMoved: boolean): boolean {
    this.#forgetOldEchoes();
    const echoes = taskIds.map((id) => this.#echoes.get(id));
    for (const id of taskIds) this.#echoes.delete(id);
    return echoes.every((echo) => echo !== undefined && (echo.full || !countsMoved));
  }

  #forgetOldEchoes(): void {
    for (const [id, { at }] of this.#echoes) {
      if (Date.now() - at > echoLife) this.#echoes.delete(id);
    }
  }

  /** Whether the tasks show only in the heads of folded missions. */
  #touchesHeadsOnly(
    state: ProjectLaneState,
    taskIds: readonly string[],
    missionIds: readonly string[],
  ): boolean {
    if (!state.byMission || state.loading || missionIds.length === 0) return false;
    const missions = missionIds.map((id) => missionLaneOf(state, id));
    if (missions.some((mission) => mission?.lanes.length !== 0)) return false;
    const active = missions.flatMap((mission) => mission?.head.active ?? []);
    return taskIds.every((id) => active.some(({ taskId }) => taskId === id) && !rowIn(state, id));
  }

  async #pumpRows(): Promise<void> {
    if (this.#isPumping) return;
    this.#isPumping = true;
    const { client, projectId, closed } = this.#board;
    while (this.#pending.size > 0 && !closed.aborted && !this.#board.shown?.loading) {
      const ids = [...this.#pending].slice(0, mostRows);
      for (const id of ids) this.#pending.delete(id);
      // What could not be read stays as it is until the next change.
      const reply = await client.getTaskRows(projectId, ids).catch(() => undefined);
      if (!reply || closed.aborted) continue;
      this.#board.takeRefs(reply.refs);
      const { shown } = this.#board;
      if (!shown || !takesRows(shown)) continue;
      this.#place(reply.rows);
      this.#board.update(shown.query, (state) => reply.missing.reduce(withoutTask, state));
      this.#board.notify();
      void this.#fillExcerpt();
    }
    this.#isPumping = false;
  }

  #place(tasks: readonly ProjectTaskView[], options?: { derive?: boolean; force?: boolean }): void {
    const { shown } = this.#board;
    if (!shown || !takesRows(shown)) return;
    this.#board.update(shown.query, (state) => {
      const placed = new Set<string>();
      let next = state;
      for (const task of tasks) {
        const { lanes, isNew } = placeRow(next.lanes, task, options);
        if (isNew) placed.add(task.taskId);
        next = withPatchedNeedsMe({ ...next, lanes }, task, options);
      }
      return { ...next, placed };
    });
  }

  /** The newest task that is done shows what came of it, which rows do not tell. */
  async #fillExcerpt(): Promise<void> {
    const { client, closed, shown } = this.#board;
    const newest = shown && laneOf(shown, 'done')?.rows[0];
    if (!newest || newest.summaryPreview || newest.summary) return;
    if (this.#excerptAsked.has(newest.taskId)) return;
    this.#excerptAsked.add(newest.taskId);
    const task = await client.getProjectTask(newest.taskId).catch(() => undefined);
    if (!task || closed.aborted) return;
    this.#place([task], { derive: true });
    this.#board.notify();
  }
}

/** Whether a changed row finds its place by itself: not so where assignees or missions have lanes of their own. */
function takesRows({ loaded, query, byMission }: ProjectLaneState): boolean {
  return query.view !== 'group' && !(loaded ? byMission : isByMission(query));
}

function withPatchedNeedsMe(
  state: ProjectLaneState,
  task: ProjectTaskView,
  options?: { derive?: boolean },
): ProjectLaneState {
  return withNeedsMe(state, patchedNeedsMe(state.needsMe, task, options));
}

function withoutTask(state: ProjectLaneState, taskId: string): ProjectLaneState {
  const [needsMe] = state.needsMe ? withoutRow([state.needsMe], taskId) : [];
  return withNeedsMe({ ...state, lanes: withoutRow(state.lanes, taskId) }, needsMe);
}

function withNeedsMe(
  state: ProjectLaneState,
  needsMe: ProjectLaneState['needsMe'],
): ProjectLaneState {
  const gone = (state.needsMe?.rows.length ?? 0) - (needsMe?.rows.length ?? 0);
  return { ...state, needsMe, needsMeCount: Math.max(0, state.needsMeCount - gone) };
}

/** Rows that change with others: those that wait for them, and the queues of these assignees. */
function rowsAfter(
  { lanes }: ProjectLaneState,
  taskIds: readonly string[],
  assignees: readonly string[],
): readonly string[] {
  return lanes
    .flatMap(({ rows }) => rows)
    .filter(({ blockedBy, status, assigneeId }) => {
      const isQueued = status === 'queued' && assignees.includes(assigneeId ?? '');
      return isQueued || blockedBy.some((id) => taskIds.includes(id));
    })
    .map(({ taskId }) => taskId);
}

/** The task stands still for the member, who has just done something about it. */
function isPaused(state: ProjectLaneState, missionId: string, taskId: string): boolean {
  const active = missionLaneOf(state, missionId)?.head.active.find((one) => one.taskId === taskId);
  return ['input', 'coordinator', 'alert'].includes(active?.clock.pauseKind ?? '');
}
