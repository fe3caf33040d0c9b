import { two } from '../../../core/time_stamp_util';
import type { ProjectLaneQuery } from '../../../protocol/project_lane';
import type { ProjectTaskExecAlert, ProjectTaskView } from '../../../protocol/project_task';
import { ofStatus, type ProjectTaskCounts } from '../../../protocol/project_task_counts';
import type { ProjectTaskEventView } from '../../../protocol/project_task_event';
import * as ProjectFlowText from './project_flow_text';

/*
 * What all views of tasks share, read as `ProjectTaskLogic.queryOf(view, filter)`.
 */

/** Which tasks are shown; `alert`: those whose execution has failed. */
export type ProjectTaskStatusFilter =
  'all' | 'todo' | 'queued' | 'inProgress' | 'alert' | 'done' | 'cancelled';

const statuses: Readonly<Partial<Record<ProjectTaskStatusFilter, string>>> = {
  todo: 'todo',
  queued: 'queued',
  inProgress: 'in_progress',
  done: 'done',
  cancelled: 'cancelled',
};

export function statusOf(filter: ProjectTaskStatusFilter): string | undefined {
  return statuses[filter];
}

export function filterOf({ alert, status }: ProjectLaneQuery): ProjectTaskStatusFilter {
  if (alert) return 'alert';
  const [filter] = Object.entries(statuses).find(([, one]) => one === status) ?? [];
  return status === undefined ? 'all' : ((filter as ProjectTaskStatusFilter | undefined) ?? 'all');
}

export function countOf(counts: ProjectTaskCounts, filter: ProjectTaskStatusFilter): number {
  if (filter === 'alert') return counts.alert;
  const status = statusOf(filter);
  if (status !== undefined) return ofStatus(counts, status);
  return counts.todo + counts.queued + counts.inProgress + counts.done + counts.cancelled;
}

/** The board without a filter is arranged by missions. */
export function queryOf(
  view: ProjectLaneQuery['view'],
  filter: ProjectTaskStatusFilter,
): ProjectLaneQuery {
  return {
    view,
    status: statusOf(filter),
    alert: filter === 'alert',
    by: view === 'board' && filter === 'all' ? 'mission' : undefined,
  };
}

/** A queued task's place before its agent. */
export interface ProjectTaskQueueSpot {
  /** From 1 on. */
  readonly position: number;
  readonly ahead: number;
  /** What the agent works on now. */
  readonly runningTitle?: string;
}

export function spotOf({
  queuePos = 1,
  queueAhead = 0,
  runningTitle,
}: ProjectTaskView): ProjectTaskQueueSpot {
  return { position: queuePos, ahead: queueAhead, runningTitle };
}

/** The alert that is in force: raised for this run and this assignee, and not recovered from. */
export function activeAlert(
  { status, startedAt, assigneeId }: ProjectTaskView,
  events: readonly ProjectTaskEventView[],
): ProjectTaskExecAlert | undefined {
  if (status !== 'in_progress' || startedAt === undefined || assigneeId === undefined)
    return undefined;
  const own = events.filter(({ actorId }) => actorId === assigneeId);
  const last = own.findLastIndex(({ event, ts }) => event === 'execAlert' && ts >= startedAt);
  const isOver = own.slice(last + 1).some(({ event }) => event === 'execRecovered');
  const alert = own[last];
  return alert && !isOver ? { redispatchCount: alert.redispatchCount, ts: alert.ts } : undefined;
}

/** Whose answer a running task waits for; `mine`: the member's. */
export function askWord(
  task: ProjectTaskView,
  myId: string,
  nameOf: (memberId: string) => string,
): { mine: boolean; word: string } | undefined {
  const word = ProjectFlowText.inputWordOfTask(task, myId);
  if (task.status !== 'in_progress' || !word) return undefined;
  if (word === 'forwarded' || word === 'missed') {
    const coordinatorId = task.inputRoute?.coordinatorId || task.inputRouteLite?.coordinatorId;
    // Without a name nobody can be told to have passed it on.
    const told = coordinatorId
      ? ProjectFlowText.inputWord(word, nameOf(coordinatorId))
      : ProjectFlowText.inputWord('askYou');
    return { mine: true, word: told };
  }
  const mine = word === 'askYou';
  const name = !mine && task.waitingTargetId ? nameOf(task.waitingTargetId) : '';
  return { mine, word: ProjectFlowText.inputWord(word, name) };
}

/** After that, a date without its year would be taken for a later one. */
const almostAYear = 364 * 24 * 3600_000;

/** The time of day, with the date unless it was today; for what is long past, the date alone. */
export function shortTime(ms: number, now = Date.now()): string {
  const at = new Date(ms);
  const date = `${two(at.getMonth() + 1)}-${two(at.getDate())}`;
  if (now - ms > almostAYear) return `${at.getFullYear()}-${date}`;
  const time = `${two(at.getHours())}:${two(at.getMinutes())}`;
  const isToday = at.toDateString() === new Date(now).toDateString();
  return isToday ? time : `${date} ${time}`;
}
