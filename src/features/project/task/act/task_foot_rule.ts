import { type ProjectTaskView, waitingCoordinator } from '../../../../protocol/project_task';
import { canReply, isOpen, type TaskMember } from './task_act_rule';

/**
 * What the foot of a task's page is for: the member may answer its question, may take that over from the coordinator,
 * can only see whom it waits for, finishes the task, or adds notes for the agent that works on it.
 */
export type ProjectTaskFootKind = 'reply' | 'waitCoordinator' | 'readOnly' | 'summary' | 'note';

/** Undefined when there is nothing to do for the member. */
export function kindOf(task: ProjectTaskView, member: TaskMember): ProjectTaskFootKind | undefined {
  const { status, assigneeType, assigneeId, canAddNote, notesAccepted, notesBlocked } = task;
  if (status === 'in_progress' && task.waitingInput) {
    if (!canReply(task, member)) return 'readOnly';
    return waitingCoordinator(task) ? 'waitCoordinator' : 'reply';
  }
  const isOwn = member.memberId !== '' && assigneeId === member.memberId;
  if (isOpen(status) && assigneeType === 'user' && isOwn) return 'summary';
  const takesNotes = canAddNote && (notesAccepted === true || notesBlocked === 'full');
  return status === 'in_progress' && assigneeType === 'agent' && takesNotes ? 'note' : undefined;
}
