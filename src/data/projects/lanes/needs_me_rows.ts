import {
  type ProjectTaskView,
  waitingCoordinator,
  withDerivedOf,
} from '../../../protocol/project_task';
import { isInvalidCursor, type LaneBoard } from './lane_board';
import { needsMeLane, pushedOff } from './lane_landing';
import { replaced } from './lane_order';
import { laneRows, type ProjectLaneRows, withPage } from './lane_state';

const pageLength = 10;
const mostRefreshed = 200;

/**
 * The tasks that wait for the member. Boards bring them; in the views that come without, this list follows the changes
 * by itself.
 */
export class NeedsMeRows {
  /** Tasks that came with a further page, or moved up from there: they are no news. */
  readonly pagedIds = new Set<string>();
  readonly #board: LaneBoard;
  /** Undefined until a board has told of them. */
  #rows: ProjectLaneRows | undefined;
  /** The reads on their way, the oldest first. */
  readonly #reads = new Set<AbortController>();
  /** The number of the request whose answer is shown, of the last one, and of the last change that may lack there. */
  #shownSeq = 0;
  #askedSeq = 0;
  #changedSeq = 0;

  constructor(board: LaneBoard) {
    this.#board = board;
  }

  get rows(): ProjectLaneRows | undefined {
    return this.#rows;
  }

  /** A board has come, with or without such tasks; it was asked for under this number. */
  land(rows: ProjectLaneRows | undefined, seq: number): void {
    if (seq < this.#askedSeq) return;
    for (const read of this.#reads) read.abort();
    this.#shownSeq = seq;
    if (rows) this.#noteMovedUp(rows);
    this.#rows = rows ?? laneRows({ key: 'needsMe' });
    // A board brings the first page only.
    if (rows?.paged) void this.refresh();
  }

  /** Whether one of these tasks is in the list, or may be in the next. */
  mayHold(taskIds: readonly string[]): boolean {
    const { shown } = this.#board;
    if (shown?.loading || this.#askedSeq > this.#shownSeq) return true;
    return this.#rows?.rows.some(({ taskId }) => taskIds.includes(taskId)) ?? false;
  }

  patch(task: ProjectTaskView): void {
    this.#rows = patchedNeedsMe(this.#rows, task, { derive: true });
  }

  /** Something may have changed. */
  markOutdated(): void {
    this.#changedSeq = this.#board.nextSeq();
  }

  get isOutdated(): boolean {
    return this.#rows !== undefined && this.#changedSeq > this.#shownSeq;
  }

  /** Reads the list again as far as it was loaded. */
  async refresh(): Promise<void> {
    this.markOutdated();
    const { client, projectId, closed, late } = this.#board;
    if (!this.#rows || closed.aborted) return;
    // The oldest may come: else steady news would keep every answer away.
    for (const later of [...this.#reads].slice(1)) later.abort();
    const own = new AbortController();
    this.#reads.add(own);
    const signal = AbortSignal.any([closed, own.signal]);
    const read = (length: number) => {
      const limit = Math.min(mostRefreshed, Math.max(pageLength, length));
      return late.ask(client.pageProjectTasks(projectId, { lane: 'needsMe', limit, signal }));
    };
    const { length } = this.#rows.rows;
    const seq = this.#board.nextSeq();
    this.#askedSeq = seq;
    const isOver = () => signal.aborted || seq < this.#shownSeq;
    try {
      let reply = await read(length);
      const pushed = pushedOff(this.#rows, reply.answer).length;
      if (pushed > 0 && !isOver()) reply = await read(length + pushed);
      if (isOver()) return;
      const { answer: page, since } = reply;
      this.#board.takeRefs(page.refs);
      this.#shownSeq = seq;
      this.#noteMovedUp(page);
      const written = [...since.ids].flatMap((id) => since.rowOf(id, undefined) ?? []);
      this.#change(({ paged }) =>
        written.reduce((lane, task) => patchedNeedsMe(lane, task, { derive: true }), {
          ...needsMeLane(page),
          paged,
        }),
      );
    } catch {
      if (!isOver()) this.#board.tryLater();
    } finally {
      this.#reads.delete(own);
    }
  }

  /** Loads the next page; false only when that failed. */
  async more(): Promise<boolean> {
    const { closed } = this.#board;
    const { cursor, loadingMore } = this.rows ?? {};
    if (!cursor || loadingMore || closed.aborted) return true;
    this.#change((lane) => ({ ...lane, loadingMore: true }));
    const result = await this.#readAfter(cursor);
    if (closed.aborted) return true;
    this.#change((lane) => ({ ...lane, loadingMore: false }));
    return result === 'overtaken' ? this.more() : result === 'landed';
  }

  /** Overtaken: the list was loaded again meanwhile, and its next page begins elsewhere. */
  async #readAfter(cursor: string): Promise<'landed' | 'overtaken' | 'failed'> {
    const { client, projectId, closed, late } = this.#board;
    const before = this.rows?.rows;
    try {
      const { answer, since } = await late.ask(
        client.pageProjectTasks(projectId, {
          lane: 'needsMe',
          cursor,
          limit: pageLength,
          signal: closed,
        }),
      );
      if (closed.aborted) return 'landed';
      this.#board.takeRefs(answer.refs);
      const page = { ...answer, rows: answer.rows.filter(({ taskId }) => !since.has(taskId)) };
      if (this.rows?.cursor !== cursor) return 'overtaken';
      const known = new Set(before?.map(({ taskId }) => taskId));
      for (const { taskId } of page.rows) if (!known.has(taskId)) this.pagedIds.add(taskId);
      this.#change((lane) => withPage(lane, page));
      return 'landed';
    } catch (error) {
      if (!isInvalidCursor(error)) return 'failed';
      if (this.#board.shown?.query.view === 'board') this.#board.reload(new Set());
      else void this.refresh();
      return 'landed';
    }
  }

  /** Where there are more than are listed, those that come after all others take the room of the ones that left. */
  #noteMovedUp({ rows }: Pick<ProjectLaneRows, 'rows'>): void {
    const ids = rows.map(({ taskId }) => taskId);
    for (const taskId of this.pagedIds) if (!ids.includes(taskId)) this.pagedIds.delete(taskId);
    if (this.#rows?.cursor === undefined) return;
    const known = new Set(this.#rows.rows.map(({ taskId }) => taskId));
    const last = ids.findLastIndex((taskId) => known.has(taskId));
    for (const taskId of ids.slice(last + 1)) this.pagedIds.add(taskId);
  }

  /** Changes the list, also in the shown board, which keeps further pages when it is loaded again. */
  #change(change: (rows: ProjectLaneRows) => ProjectLaneRows): void {
    if (!this.#rows) return;
    const needsMe = change(this.#rows);
    this.#rows = needsMe;
    const { shown } = this.#board;
    if (shown?.needsMe) this.#board.update(shown.query, (state) => ({ ...state, needsMe }));
    this.#board.notify();
  }
}

/** The list with a fresh copy of a task that is in it, or without the task if it needs the member no longer. */
export function patchedNeedsMe<T extends ProjectLaneRows | undefined>(
  lane: T,
  task: ProjectTaskView,
  { derive = false }: { derive?: boolean } = {},
): T {
  const old = lane?.rows.find(({ taskId }) => taskId === task.taskId);
  if (!lane || !old || task.updatedAt < old.updatedAt) return lane;
  const rows = needsMember(task)
    ? replaced(lane.rows, derive ? withDerivedOf(task, old) : task)
    : lane.rows.filter((row) => row !== old);
  return { ...lane, rows };
}

function needsMember(task: ProjectTaskView): boolean {
  const { status, waitingInput, execAlert } = task;
  if (status !== 'in_progress' || waitingCoordinator(task)) return false;
  return waitingInput || execAlert !== undefined;
}
