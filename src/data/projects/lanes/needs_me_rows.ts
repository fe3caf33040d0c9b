import {
  type ProjectTaskView,
  waitingCoordinator,
  withDerivedOf,
} from '../../../protocol/project_task';
import { isInvalidCursor, type LaneBoard } from './lane_board';
import { type ChangedTasks, withTail } from './lane_landing';
import { replaced } from './lane_order';
import { laneRows, type ProjectLaneRows, withPage } from './lane_state';

const pageLength = 10;

/**
 * The tasks that wait for the member. Boards bring them; in the views that come without, this list follows the changes
 * by itself.
 */
export class NeedsMeRows {
  /** Tasks that came with a further page. */
  readonly pagedIds = new Set<string>();
  readonly #board: LaneBoard;
  /** Undefined until a board has told of them. */
  #rows: ProjectLaneRows | undefined;
  #refreshing: AbortController | undefined;

  constructor(board: LaneBoard) {
    this.#board = board;
  }

  get rows(): ProjectLaneRows | undefined {
    return this.#rows;
  }

  /** A board has come, with or without such tasks. */
  land(rows: ProjectLaneRows | undefined): void {
    this.#refreshing?.abort();
    this.#rows = rows ?? laneRows({ key: 'needsMe' });
  }

  has(taskIds: readonly string[]): boolean {
    return this.#rows?.rows.some(({ taskId }) => taskIds.includes(taskId)) ?? false;
  }

  patch(task: ProjectTaskView): void {
    this.#rows = patchedNeedsMe(this.#rows, task, { derive: true });
  }

  async refresh(changed?: ChangedTasks): Promise<void> {
    const { client, projectId, closed } = this.#board;
    if (!this.#rows || closed.aborted) return;
    this.#refreshing?.abort();
    const request = new AbortController();
    this.#refreshing = request;
    const signal = AbortSignal.any([closed, request.signal]);
    try {
      const page = await client.pageProjectTasks(projectId, {
        lane: 'needsMe',
        limit: pageLength,
        signal,
      });
      if (signal.aborted) return;
      this.#board.takeRefs(page.refs);
      const fresh = laneRows({ key: 'needsMe', rows: page.rows, cursor: page.nextCursor });
      this.#rows = withTail(fresh, this.#rows, changed);
      this.#board.notify();
    } catch {
      // The list stays as it was until the next change.
    }
  }

  /** Loads the next page; false only when that failed. */
  async more(): Promise<boolean> {
    const { client, projectId, closed } = this.#board;
    const { rows } = this;
    if (!rows?.cursor || rows.loadingMore || closed.aborted) return true;
    this.#change((lane) => ({ ...lane, loadingMore: true }));
    const before = this.rows?.rows;
    try {
      const page = await client.pageProjectTasks(projectId, {
        lane: 'needsMe',
        cursor: rows.cursor,
        limit: pageLength,
        signal: closed,
      });
      if (closed.aborted) return true;
      this.#board.takeRefs(page.refs);
      // Else the list was loaded again meanwhile, and its next page begins elsewhere.
      if (this.rows?.cursor !== rows.cursor) return true;
      const known = new Set(before?.map(({ taskId }) => taskId));
      for (const { taskId } of page.rows) if (!known.has(taskId)) this.pagedIds.add(taskId);
      this.#change((lane) => ({ ...withPage(lane, page), paged: true }));
      return true;
    } catch (error) {
      if (closed.aborted) return true;
      if (!isInvalidCursor(error)) return false;
      if (this.#board.shown?.query.view === 'board') this.#board.reload(new Set());
      else void this.refresh();
      return true;
    } finally {
      if (!closed.aborted) this.#change((lane) => ({ ...lane, loadingMore: false }));
    }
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
