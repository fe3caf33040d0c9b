import type { ProjectTaskView } from '../../../../protocol/project_task';

export type ProjectTaskFlowMode =
  /** No agent has the task. */
  | 'none'
  /** The work has not begun. */
  | 'zero'
  | 'end'
  /** The member's own agent is at it, which can be watched. */
  | 'live'
  /** Somebody else's is, of which only the events are known. */
  | 'digest';

export function modeOf(
  task: Pick<ProjectTaskView, 'status' | 'assigneeId' | 'assigneeType'> | undefined,
  isMyAgent: boolean,
): ProjectTaskFlowMode {
  if (task?.assigneeType !== 'agent' || !task.assigneeId) return 'none';
  const { status } = task;
  if (status === 'todo' || status === 'queued') return 'zero';
  if (status === 'done' || status === 'cancelled') return 'end';
  return isMyAgent ? 'live' : 'digest';
}
