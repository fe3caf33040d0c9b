import type { Task } from './records';
import { endedAt, isWithCoordinator, workedMs } from './task_rules';

/** Where the time of a task went; `live` names what goes on now. */
export function timeLedgerOf(task: Task, now: number) {
  const end = endedAt(task) ?? now;
  const { createdAt, startedAt = end, question, execAlert, workingSince } = task;
  const rows: Record<string, number> & Record<'input' | 'coordinator' | 'alert', number> = {
    queued: Math.max(0, startedAt - createdAt),
    working: workedMs(task, now),
    input: waitedFor(task, 'person'),
    coordinator: waitedFor(task, 'coordinator'),
    alert: 0,
  };
  const asked = isWithCoordinator(task) ? 'coordinator' : 'input';
  const stop = question ? asked : execAlert ? 'alert' : undefined;
  if (stop) rows[stop] += now - (question?.since ?? execAlert?.ts ?? now);
  const totalMs = end - createdAt;
  const halt = task.wantedResources ? 'resource' : 'offline';
  const isHalted = task.status === 'in_progress' && workingSince === undefined && !stop;
  if (isHalted) {
    const told = Object.values(rows).reduce((total, ms) => total + ms, 0);
    rows[halt] = Math.max(0, totalMs - told);
  }
  const live = workingSince !== undefined ? 'working' : isHalted ? halt : stop;
  return { rows, totalMs, at: now, live };
}

/** How long its questions waited that a person, or the coordinator, has answered. */
function waitedFor({ events }: Task, who: 'person' | 'coordinator'): number {
  return events
    .filter(({ event }) => event === 'inputReplied')
    .filter(({ routeKind }) => (routeKind === 'coordinator') === (who === 'coordinator'))
    .reduce((total, { durationMs }) => total + Number(durationMs ?? 0), 0);
}
