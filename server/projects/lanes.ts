/*
 * Sorts a project's tasks into lanes and gives them out one page at a time as rows. The key of a
 * lane decides three things: which tasks belong to it, the position that each is paged by, and the
 * size of the page.
 */
import { type Position, pageOf } from '../core/page';
import type { Query } from '../core/request_values';
import type { World } from '../world/world';
import type { Task } from './records';
import { isOpen, needs } from './task_rules';
import { taskRow } from './task_view';

const OPEN_RANK: Readonly<Record<string, number>> = { in_progress: 0, queued: 1, todo: 2 };

const LANES: Readonly<Record<string, (task: Task, viewerId: string) => boolean>> = {
  open: isOpen,
  alert: (task) => task.status === 'in_progress' && task.execAlert !== undefined,
  terminal: (task) => !isOpen(task),
  needsMe: (task, viewerId) => needs(viewerId, task),
};

/**
 * Times are negated where the latest should come first: updatedAt 2000 becomes -2000, ahead of
 * -1000. The taskId at the end keeps tasks with equal times apart.
 */
function positionIn(key: string, task: Task): Position {
  const { taskId } = task;
  if (key === 'queued') return [task.queueOrder ?? Number.MAX_SAFE_INTEGER, taskId];
  if (key === 'done') return [-(task.doneAt ?? 0), taskId];
  if (key === 'cancelled' || key === 'terminal') return [-task.updatedAt, taskId];
  if (key === 'open') return [OPEN_RANK[task.status] ?? 0, -task.updatedAt, taskId];
  return [task.createdAt, taskId];
}

/** One page of a lane: a status, or "open", "alert", "terminal" or "needsMe". */
export function lanePage(
  world: World,
  tasks: readonly Task[],
  key: string,
  viewerId: string,
  query: Query = {},
) {
  // A key without an entry in LANES is compared with the status itself.
  const belongs = LANES[key] ?? ((task: Task) => task.status === key);
  const page = pageOf(
    tasks.filter((task) => belongs(task, viewerId)),
    (task) => positionIn(key, task),
    query,
    ['done', 'cancelled', 'terminal'].includes(key) ? 10 : 50,
  );
  return {
    key,
    rows: page.items.map((task) => taskRow(world, task, viewerId)),
    nextCursor: page.nextCursor,
  };
}
