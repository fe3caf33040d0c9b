import type { ProjectTaskView } from '../../protocol/project_task';
import { isReplyOf } from '../../protocol/project_task_input';
import type { KelvoRestClient } from '../api/kelvo_rest_client';

/**
 * The task as it is now, if it was this answer of the member that settled its question: it may have arrived though
 * nobody confirmed that.
 */
export async function answeredTask(
  client: Pick<KelvoRestClient, 'getProjectTask'>,
  { taskId, since, memberId, option = '', text }: TaskAnswer,
): Promise<ProjectTaskView | undefined> {
  const task = await client.getProjectTask(taskId);
  const { lastInputReply: reply } = task;
  const isIt = isReplyOf(reply, memberId, text) && reply.replyText.includes(option);
  return isIt && reply.repliedAt >= since ? task : undefined;
}

interface TaskAnswer {
  readonly taskId: string;
  /** When the question was asked. */
  readonly since: number;
  /** Who is signed in. */
  readonly memberId: string;
  /** The words of the chosen one. */
  readonly option?: string;
  readonly text?: string;
}
