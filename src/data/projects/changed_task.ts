import type { ProjectTaskView } from '../../protocol/project_task';
import type { ProjectTaskPatch } from '../../protocol/project_task_edit';
import { isReplyOf } from '../../protocol/project_task_input';
import type { KelvoRestClient } from '../api/kelvo_rest_client';

/**
 * The task as it is now, if it was this answer of the member that settled its question: it may have arrived though
 * nobody confirmed that.
 */
export async function answeredTask(
  client: Pick<KelvoRestClient, 'getProjectTask'>,
  { taskId, since, memberId, text }: TaskAnswer,
): Promise<ProjectTaskView | undefined> {
  const task = await client.getProjectTask(taskId);
  const { lastInputReply: reply } = task;
  return isReplyOf(reply, memberId, text) && reply.repliedAt >= since ? task : undefined;
}

interface TaskAnswer {
  readonly taskId: string;
  /** When the question was asked. */
  readonly since: number;
  /** Who is signed in. */
  readonly memberId: string;
  readonly text?: string;
}

/** Whether a task is as these changes were to make it. */
export function isPatched(task: ProjectTaskView, patch: ProjectTaskPatch): boolean {
  const { title, content, assigneeId, action, parallel, limitMinutes, holdAfterDone } = patch;
  const isOver = ['done', 'cancelled'].includes(task.status);
  return [
    title === undefined || title.trim() === task.title,
    content === undefined || content === task.content,
    assigneeId === undefined || assigneeId === (task.assigneeId ?? ''),
    action !== 'cancel' || task.status === 'cancelled',
    action !== 'reopen' || !isOver,
    parallel === undefined || parallel === (task.parallel ?? null),
    limitMinutes === undefined || limitMinutes === (task.clock.limitMinutes ?? null),
    holdAfterDone === undefined || holdAfterDone === task.hold.holdAfterDone,
  ].every(Boolean);
}
