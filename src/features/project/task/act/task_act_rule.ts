import type { ProjectTaskView } from '../../../../protocol/project_task';
import * as ProjectResourceRule from '../../rules/project_resource_rule';
import * as ProjectWaitRule from '../../rules/project_wait_rule';

/*
 * What can be done to a task as it stands, read as `TaskActRule.cancelShown(task)`.
 */

/** `restart`: its agent stops, and somebody else begins anew. `humanRunning`: a person hands it over. */
export type ProjectReassignKind = 'queue' | 'restart' | 'humanRunning';

export const isOpen = (status: string) => ['todo', 'queued', 'in_progress'].includes(status);

/** One that waits for an answer is cancelled from where it is answered. */
export function cancelShown({ status, waitingInput }: ProjectTaskView): boolean {
  return isOpen(status) && !(status === 'in_progress' && waitingInput);
}

export function releaseShown(task: ProjectTaskView): boolean {
  return ProjectResourceRule.heldOf(task).length > 0 && cancelShown(task);
}

export function stopWaitingShown(task: ProjectTaskView): boolean {
  const waits = [...ProjectWaitRule.waitingOf(task), ...ProjectResourceRule.waitingOf(task)];
  return waits.length > 0 && cancelShown(task);
}

/** Undefined: its assignee stays. */
export function reassignKindOf(task: ProjectTaskView): ProjectReassignKind | undefined {
  const { status, assigneeId, assigneeType, canRestart, hold } = task;
  if (status === 'todo') return 'queue';
  if (status === 'queued') return hold.editFieldsSent ? 'queue' : undefined;
  if (status !== 'in_progress') return undefined;
  if (assigneeType === 'agent') return canRestart ? 'restart' : undefined;
  return assigneeId && hold.editFieldsSent ? 'humanRunning' : undefined;
}

/** Who looks at the task. */
export interface TaskMember {
  /** Empty when nobody is signed in. */
  readonly memberId: string;
  /** The member governs the project. */
  readonly govern: boolean;
  isMyAgent(agentId: string): boolean;
}

/** Whether the member may answer what the task asks. */
export function canReply(
  { creatorId, assigneeId, waitingTargetId, inputRoute }: ProjectTaskView,
  { memberId, govern, isMyAgent }: TaskMember,
): boolean {
  if (!memberId) return false;
  if ([creatorId, waitingTargetId, inputRoute?.humanTargetId].includes(memberId)) return true;
  return govern || (assigneeId !== undefined && isMyAgent(assigneeId));
}
