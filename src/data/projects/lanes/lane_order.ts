/*
 * Keeps the rows of lanes in order and moves a task to where its fresh copy belongs. `placeRow`
 * finds the loaded copy, rejects older news, picks the target lane, and then either replaces the
 * row on the spot or takes it out and inserts it anew. `compareRows` is the one order for this,
 * and the code that merges pages sorts by it too. Lanes are not changed in place: results are new
 * arrays, and untouched lanes keep their identity.
 */
import { type ProjectTaskView, withDerivedOf } from '../../../protocol/project_task';
import { mapped, type ProjectLaneRows, withoutTasks } from './lane_state';

type Order = (a: ProjectTaskView, b: ProjectTaskView) => number;

/**
 * The sequence is also the rank that `openRank` reads, so reordering it reorders the 'open' lanes.
 */
const openStatuses = ['in_progress', 'queued', 'todo'];
const endStatuses = ['done', 'cancelled'];

const orders: ReadonlyMap<string, Order> = new Map<string, Order>([
  ['queued', (a, b) => queuePlace(a) - queuePlace(b)],
  ['done', (a, b) => (b.doneAt ?? 0) - (a.doneAt ?? 0)],
  ['cancelled', (a, b) => b.updatedAt - a.updatedAt],
  ['terminal', (a, b) => b.updatedAt - a.updatedAt],
  ['open', (a, b) => openRank(a) - openRank(b) || b.updatedAt - a.updatedAt],
]);

/** Where two tasks stand to each other in a lane; 0 only for the same place of the same task. */
export function compareRows(key: string, a: ProjectTaskView, b: ProjectTaskView): number {
  const order = orders.get(key) ?? ((a, b) => a.createdAt - b.createdAt);
  return order(a, b) || Math.sign(Number(a.taskId > b.taskId) - Number(a.taskId < b.taskId));
}

/**
 * The lanes with a fresh copy of a task at its place. `isNew` tells that it was inserted somewhere. It shows nowhere
 * when its lane is folded, or when it belongs to a page that is not loaded yet, which `force` overrides.
 */
export function placeRow(
  lanes: readonly ProjectLaneRows[],
  row: ProjectTaskView,
  { derive = false, force = false }: { derive?: boolean; force?: boolean } = {},
): { lanes: readonly ProjectLaneRows[]; isNew: boolean } {
  const current = lanes.find(({ rows }) => rows.some(({ taskId }) => taskId === row.taskId));
  const old = current?.rows.find(({ taskId }) => taskId === row.taskId);
  // An equal `updatedAt` still passes, so a copy of the same age replaces the loaded one.
  if (old && row.updatedAt < old.updatedAt) return { lanes, isNew: false };
  const next = derive && old ? withDerivedOf(row, old) : row;
  // The first lane that accepts the task wins, so the sequence of lanes matters where two would,
  // as 'alert' and 'in_progress' can.
  const target = lanes.find((lane) => belongsIn(lane, next));
  if (target && old && target === current && compareRows(target.key, old, next) === 0) {
    return { lanes: withRows(lanes, target, replaced(target.rows, next)), isNew: false };
  }
  // Taking the row out may give its lane a new object, and `withRows` compares by identity, so the
  // target is looked up again by id.
  const left = withoutRow(lanes, row.taskId);
  const lane = target && left.find(({ id }) => id === target.id);
  if (!lane?.opened) return { lanes: left, isNew: false };
  const before = lane.rows.findIndex((other) => compareRows(lane.key, next, other) < 0);
  const { cursor, end } = lane;
  // `end` marks how far the loaded pages reach. In a done lane ending at `doneAt` 9, a task with 1
  // compares as 9 - 1 = 8, which is further. Without a cursor there is no later page to wait for.
  const isFurther = cursor !== undefined && end && compareRows(lane.key, next, end) > 0;
  if (isFurther && !force) return { lanes: left, isNew: false };
  const at = before < 0 ? lane.rows.length : before;
  return { lanes: withRows(left, lane, lane.rows.toSpliced(at, 0, next)), isNew: true };
}

export function withoutRow(
  lanes: readonly ProjectLaneRows[],
  taskId: string,
): readonly ProjectLaneRows[] {
  return mapped(lanes, (lane) => withoutTasks(lane, new Set([taskId])));
}

export function replaced(
  rows: readonly ProjectTaskView[],
  next: ProjectTaskView,
): readonly ProjectTaskView[] {
  return rows.map((row) => (row.taskId === next.taskId ? next : row));
}

/**
 * A lane without an assignee or mission takes tasks of whichever one; 'none' stands for tasks that
 * have none.
 */
function belongsIn({ key, assignee, missionId }: ProjectLaneRows, task: ProjectTaskView): boolean {
  if (assignee !== undefined && assignee !== (task.assigneeId ?? 'none')) return false;
  if (missionId !== undefined && missionId !== (task.missionId ?? 'none')) return false;
  const { status, execAlert } = task;
  if (key === 'open') return openStatuses.includes(status);
  if (key === 'terminal') return endStatuses.includes(status);
  if (key === 'alert') return status === 'in_progress' && execAlert !== undefined;
  return status === key;
}

/**
 * `lane` has to be an element of `lanes` itself; with a mere copy nothing would be replaced.
 */
function withRows(
  lanes: readonly ProjectLaneRows[],
  lane: ProjectLaneRows,
  rows: readonly ProjectTaskView[],
): readonly ProjectLaneRows[] {
  return lanes.map((one) => (one === lane ? { ...lane, rows } : one));
}

function openRank({ status }: ProjectTaskView): number {
  const rank = openStatuses.indexOf(status);
  return rank < 0 ? openStatuses.length : rank;
}

/** A task without a place in the queue comes after those with one. */
function queuePlace({ queueOrder = Number.MAX_SAFE_INTEGER }: ProjectTaskView): number {
  return queueOrder;
}
