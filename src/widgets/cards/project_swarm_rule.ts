import type { ProjectMemberView } from '../../protocol/project';
import type { ProjectTaskView } from '../../protocol/project_task';
import type { QueueReason } from '../../protocol/queue_reason';

/*
 * How work that runs side by side is told, read as `ProjectSwarmRule.concurrentOf(task)`. A count of 0 shows no
 * mark: one thing at a time is nothing to tell.
 */

/** Whether a task may run beside others: as the default says, always, or never. */
export type ProjectTaskParallel = 'follow' | 'parallel' | 'exclusive';

const queueReasons: Record<QueueReason, string> = {
  busy: '等手上的单做完',
  exclusive_ahead: '前面有独占的单',
  host_full: '这台电脑同时在做的单已满',
};

export function concurrentFor(status: string, count: number): number {
  return status === 'in_progress' && count > 1 ? count : 0;
}

export function concurrentOf(task: Pick<ProjectTaskView, 'status' | 'concurrentCount'>): number {
  return concurrentFor(task.status, task.concurrentCount);
}

export function concurrent(count: number): string {
  return `同时 ${count} 件`;
}

export function inFlightOf({
  memberType,
  inFlightCount,
}: Pick<ProjectMemberView, 'memberType' | 'inFlightCount'>): number {
  return memberType === 'agent' && inFlightCount > 1 ? inFlightCount : 0;
}

export function inFlight(count: number): string {
  return `×${count}`;
}

/** Why a task waits in the queue; nothing for one that doesn't. */
export function queueReasonFor(
  status: string,
  reason: QueueReason | undefined,
): string | undefined {
  return status === 'queued' && reason ? queueReasons[reason] : undefined;
}

export function queueReasonOf(
  task: Pick<ProjectTaskView, 'status' | 'queueReason'>,
): string | undefined {
  return queueReasonFor(task.status, task.queueReason);
}

export function parallelEditable(status: string): boolean {
  return status === 'todo' || status === 'queued';
}

/** What a task's member may choose; only a mission's tasks can be made exclusive. */
export function parallelOptions(
  current: ProjectTaskParallel,
  inMission: boolean,
): readonly ProjectTaskParallel[] {
  return inMission || current === 'exclusive'
    ? ['follow', 'parallel', 'exclusive']
    : ['follow', 'parallel'];
}
