import type { ChangesSince } from '../../../core/late_answers';
import { isByMission } from '../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { LaneBoard } from './lane_board';
import { placeRow, withoutRow } from './lane_order';
import {
  laneOf,
  missionLaneOf,
  type ProjectLaneState,
  rowIn,
  taskLanes,
  withTaskLanes,
} from './lane_state';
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

interface PlaceOptions {
  /** Keeps what rows tell besides, which the answer to a change comes without. */
  readonly derive?: boolean;
  /** Also where the task belongs to a page that is not loaded. */
  readonly force?: boolean;
}

const echoLife = 2000;
const mostRows = 200;
const mostHeard = 200;

/**
 * Brings the shown tasks up to date the cheapest way: by nothing for the echo of the member's own change, by the heads
 * of folded missions, by the changed rows alone, else by loading the state again.
 */
export class LaneChanges {
  readonly #board: LaneBoard;
  readonly #missions: MissionLanes;
  readonly #needsMe: NeedsMeRows;
  /** Tasks of the shown state that are to be read again. */
  readonly #pending = new Set<string>();
  /** Whose other tasks are read again with them. */
  readonly #moved = new Set<string>();
  #isPumping = false;
  /** Tasks that the member has just changed: the server will tell of them once more. */
  readonly #echoes = new Map<string, Echo>();
  /** When the server last told of a task, by its own clock; the one heard of last is the last. */
  readonly #heard = new Map<string, number>();
  readonly #excerptAsked = new Set<string>();

  constructor(board: LaneBoard, missions: MissionLanes, needsMe: NeedsMeRows) {
    this.#board = board;
    this.#missions = missions;
    this.#needsMe = needsMe;
  }

  /** See `ProjectLaneStore.applyTaskPush`. */
  applyTaskPush(push: TaskPush): boolean {
    const { shown, late } = this.#board;
    if (!shown || !(shown.loaded || shown.loading)) {
      this.#needsMe.markOutdated();
      return false;
    }
    const { bulk, taskIds = [], missionIds = [], assignees = [], countsMoved = true, at } = push;
    const { view } = shown.query;
    const changed = bulk || taskIds.length === 0 ? undefined : new Set(taskIds);
    const tellsMine = view === 'board' && shown.waitingMeKnown;
    const needsLoad = !changed || needsLoadFor(shown);
    const bringsNeedsMe = view === 'board' && needsLoad;
    if (!bringsNeedsMe && (countsMoved || !changed || this.#needsMe.mayHold(taskIds))) {
      void this.#needsMe.refresh();
    }
    for (const id of taskIds) this.#hear(id, at);
    if (changed && this.#isEcho(taskIds, countsMoved)) return tellsMine;
    // How they are now only the server knows.
    for (const id of taskIds) late.note(id, () => undefined);
    if (changed && !countsMoved && this.#touchesHeadsOnly(shown, taskIds, missionIds)) {
      this.#missions.wantHeads(missionIds);
      return false;
    }
    if (needsLoad) {
      const rows = [...taskIds, ...rowsAfter(shown, taskIds, assignees)];
      this.#board.reload(changed && new Set(rows));
      return tellsMine;
    }
    for (const id of assignees) this.#moved.add(id);
    this.readRows(taskIds);
    return false;
  }

  /** Shows at once what the member did to a task. */
  applyWritten(task: ProjectTaskView, { answered = false, created = false } = {}): void {
    const { shown, late } = this.#board;
    const { taskId, missionId } = task;
    const headsOnly =
      shown?.loaded &&
      !answered &&
      !created &&
      missionId !== undefined &&
      task.status === 'in_progress' &&
      !isPaused(shown, missionId, taskId) &&
      this.#touchesHeadsOnly(shown, [taskId], [missionId]);
    // The server's news is often faster than its answer: then that shows nothing new, or even something old.
    const isHeard = (this.#heard.get(taskId) ?? -1) >= task.updatedAt;
    late.note(taskId, () => (isHeard ? undefined : task));
    this.#needsMe.patch(task);
    if (!shown?.loaded) return;
    if (created || !isHeard || rowIn(shown, taskId)) {
      this.#place([task], { derive: true, force: created });
    }
    if (headsOnly) {
      this.#expectEcho(taskId, false);
      this.#missions.wantHeads([missionId]);
    } else if (needsLoadFor(shown) && !isHeard) {
      this.#expectEcho(taskId, true);
      this.#board.reload(new Set([taskId, ...rowsAfter(shown, [taskId], [])]));
    } else if (!needsLoadFor(shown)) {
      // The answer may be an old one, from before the link was lost.
      this.readRows([taskId]);
    }
    this.#board.notify();
  }

  /** Reads these tasks again as soon as no load is on its way, which may come without them. */
  readRows(taskIds: Iterable<string>): void {
    for (const id of taskIds) this.#pending.add(id);
    if (this.#pending.size <= mostRows) {
      void this.#pumpRows();
      return;
    }
    this.#pending.clear();
    this.#board.reload(undefined);
  }

  /** Another state is to be shown. True when the one before still waits for rows, which it will not get. */
  leave(): boolean {
    const isBehind = this.#isPumping || this.#pending.size > 0;
    this.#pending.clear();
    this.#moved.clear();
    return isBehind;
  }

  /** After a reconnect nothing repeats what was said before. */
  forgetEchoes(): void {
    this.#echoes.clear();
  }

  #hear(taskId: string, at: number | undefined): void {
    if (at === undefined) return;
    this.#heard.delete(taskId);
    this.#heard.set(taskId, at);
    const [oldest] = this.#heard.keys();
    if (this.#heard.size > mostHeard && oldest !== undefined) this.#heard.delete(oldest);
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
    const { client, projectId, closed, late } = this.#board;
    for (;;) {
      const { shown } = this.#board;
      if (this.#pending.size === 0 || closed.aborted || !shown || shown.loading) break;
      const { query, generation } = shown;
      // Only now: an answer that was on its way may have brought more of them.
      const others = rowsAfter(shown, [...this.#pending], [...this.#moved]);
      for (const id of others) this.#pending.add(id);
      this.#moved.clear();
      const ids = [...this.#pending].slice(0, mostRows);
      for (const id of ids) this.#pending.delete(id);
      const reply = await late.ask(client.getTaskRows(projectId, ids)).catch(() => undefined);
      if (closed.aborted || this.#board.shown?.query !== query) continue;
      if (!reply) {
        this.#board.reload(undefined);
        continue;
      }
      const { answer, since } = reply;
      this.#board.takeRefs(answer.refs);
      if (this.#board.shown.generation !== generation) {
        // The load is newer, but it need not have brought these rows.
        for (const id of ids) this.#pending.add(id);
        continue;
      }
      for (const id of ids) if (since.has(id)) this.#pending.add(id);
      this.#place(answer.rows.filter(({ taskId }) => !since.has(taskId)));
      this.#board.update(query, (state) => answer.missing.reduce(withoutTask, state));
      this.#board.notify();
      void this.#fillExcerpt();
    }
    this.#isPumping = false;
  }

  #place(tasks: readonly ProjectTaskView[], options?: PlaceOptions): void {
    const { shown } = this.#board;
    if (!shown) return;
    const next = this.#board.update(shown.query, (state) => placedIn(state, tasks, options));
    if (!next || needsLoadFor(next)) return;
    // Which computers are away only loads tell.
    if (tasks.some((task) => tellsOfHost(task, shown, next))) this.#board.reload(new Set());
  }

  /** The newest task that is done shows what came of it, which rows do not tell. */
  async #fillExcerpt(): Promise<void> {
    const { client, closed, shown } = this.#board;
    const newest = shown && laneOf(shown, 'done')?.rows[0];
    if (!newest || newest.summaryPreview || newest.summary) return;
    if (this.#excerptAsked.has(newest.taskId)) return;
    this.#excerptAsked.add(newest.taskId);
    const task = await client.getProjectTask(newest.taskId).catch(() => undefined);
    const { shown: now } = this.#board;
    // Elsewhere than where it was, it may have moved on since.
    if (!task || closed.aborted || !now || !rowIn(now, newest.taskId)) return;
    this.#place([task], { derive: true });
    this.#board.notify();
  }
}

/** The state with fresh copies of tasks where they belong. */
function placedIn(
  state: ProjectLaneState,
  tasks: readonly ProjectTaskView[],
  options?: PlaceOptions,
): ProjectLaneState {
  const placed = new Set<string>();
  let next = state;
  for (const task of tasks) {
    const { lanes, isNew } = placeRow(taskLanes(next), task, options);
    const byId = new Map(lanes.map((lane) => [lane.id, lane]));
    if (isNew) placed.add(task.taskId);
    next = withTaskLanes(next, (lane) => byId.get(lane.id) ?? lane);
    next = withNeedsMe(next, patchedNeedsMe(next.needsMe, task, options));
  }
  return { ...next, placed };
}

/** A state into which an answer has just come, with what the member did since it was asked for. */
export function withWritten(
  state: ProjectLaneState,
  since: ChangesSince<ProjectTaskView>,
): ProjectLaneState {
  const written = [...since.ids].flatMap((id) => since.rowOf(id, undefined) ?? []);
  return { ...placedIn(state, written, { derive: true }), placed: state.placed };
}

/** Where assignees or missions have lanes of their own, these have counts that only a load brings. */
function needsLoadFor({ loaded, query, byMission }: ProjectLaneState): boolean {
  return query.view === 'group' || (loaded ? byMission : isByMission(query));
}

function withoutTask(state: ProjectLaneState, taskId: string): ProjectLaneState {
  const [needsMe] = state.needsMe ? withoutRow([state.needsMe], taskId) : [];
  const left = withTaskLanes(state, (lane) => withoutRow([lane], taskId)[0] ?? lane);
  return withNeedsMe(left, needsMe);
}

function withNeedsMe(
  state: ProjectLaneState,
  needsMe: ProjectLaneState['needsMe'],
): ProjectLaneState {
  const gone = (state.needsMe?.rows.length ?? 0) - (needsMe?.rows.length ?? 0);
  return { ...state, needsMe, needsMeCount: Math.max(0, state.needsMeCount - gone) };
}

/** The task stands still because its computer is offline. */
export function isStalled({ clock }: Pick<ProjectTaskView, 'clock'>): boolean {
  return clock.pauseKind === 'offline' || clock.hostOffline !== undefined;
}

/** Whether a task that was just placed tells that a computer went offline, came back or has nothing left to do. */
function tellsOfHost(
  task: ProjectTaskView,
  before: ProjectLaneState,
  now: ProjectLaneState,
): boolean {
  const hostOf = ({ assigneeId = '' }: ProjectTaskView) =>
    now.stalledHosts.find(({ agentIds }) => agentIds.includes(assigneeId));
  const isHeldUp = (row: ProjectTaskView) => row.status === 'in_progress' && isStalled(row);
  if (isHeldUp(task)) return !hostOf(task);
  const old = rowsOf(before).find(({ taskId }) => taskId === task.taskId);
  const host = hostOf(old ?? task);
  if (!host || task.status === 'in_progress') return host !== undefined;
  const wasHeldUp = !old || isHeldUp(old);
  return wasHeldUp && !rowsOf(now).some((row) => isHeldUp(row) && hostOf(row) === host);
}

function rowsOf(state: ProjectLaneState): readonly ProjectTaskView[] {
  return taskLanes(state).flatMap(({ rows }) => rows);
}

/** Rows that change with others: those that wait for them, and what these assignees have queued or in work. */
function rowsAfter(
  state: ProjectLaneState,
  taskIds: readonly string[],
  assignees: readonly string[],
): readonly string[] {
  return rowsOf(state)
    .filter(({ blockedBy, status, assigneeId }) => {
      const isTaken = status === 'queued' || status === 'in_progress';
      const isBeside = isTaken && assignees.includes(assigneeId ?? '');
      return isBeside || blockedBy.some((id) => taskIds.includes(id));
    })
    .map(({ taskId }) => taskId);
}

/** The task stands still for the member, who has just done something about it. */
function isPaused(state: ProjectLaneState, missionId: string, taskId: string): boolean {
  const active = missionLaneOf(state, missionId)?.head.active.find((one) => one.taskId === taskId);
  return ['input', 'coordinator', 'alert'].includes(active?.clock.pauseKind ?? '');
}
