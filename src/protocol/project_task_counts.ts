import { integer, type RecordOf, reads, record } from '../core/record';

/** How many tasks of a project, a mission or a lane are in which state. */
export const ProjectTaskCounts = record({
  todo: integer(),
  queued: integer(),
  inProgress: integer(),
  done: integer(),
  cancelled: integer(),
  /** With an alert about their execution. */
  alert: integer(),
  /** Waiting for an answer. */
  waitingInput: integer(),
  /** Past their time limit. */
  overLimit: integer(),
  /** Waiting for the coordinator's answer. */
  waitingCoordinator: integer(),
  /** Done, and held until someone releases them. */
  held: integer(),
  /** The server counts waiting tasks and time limits at all. */
  waitFieldsSent: reads(
    (_, counts) => Object.hasOwn(counts, 'waitingInput') || Object.hasOwn(counts, 'overLimit'),
  ),
});
export type ProjectTaskCounts = RecordOf<typeof ProjectTaskCounts>;

export const noTasks = ProjectTaskCounts.of({});

type StatusCounter = 'todo' | 'queued' | 'inProgress' | 'done' | 'cancelled';

/** The counter of each task status. */
const counters: ReadonlyMap<string, StatusCounter> = new Map([
  ['todo', 'todo'],
  ['queued', 'queued'],
  ['in_progress', 'inProgress'],
  ['done', 'done'],
  ['cancelled', 'cancelled'],
]);

export function ofStatus(counts: ProjectTaskCounts, status: string): number {
  const counter = counters.get(status);
  return counter ? counts[counter] : 0;
}

/** The counts after one task went from one status to another; a new task comes from none. */
export function moved(
  counts: ProjectTaskCounts,
  from: string | undefined,
  to: string,
): ProjectTaskCounts {
  if (from === to) return counts;
  const next = { ...counts };
  const left = from === undefined ? undefined : counters.get(from);
  const entered = counters.get(to);
  if (left) next[left] = Math.max(0, next[left] - 1);
  if (entered) next[entered] += 1;
  return next;
}
