import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import * as ProjectFailRule from '../../../data/projects/project_failure';

export interface ProjectTaskFailText {
  readonly text: string;
  /** The task is not what it was: it should be loaded again. */
  readonly refresh: boolean;
}

const longestReply = 4000;

const acts: Readonly<Record<ProjectFailRule.ProjectTaskAct, string>> = {
  complete: '没能标记完成',
  cancel: '没能取消任务',
  reopen: '没能重新启用任务',
  reassign: '没能更换负责人',
  reply: '没能提交回答',
  parallel: '没能更改并行',
  stopWaiting: '没能叫它继续',
  releaseResources: '没能释放资源',
  limit: '没能改上限',
  hold: '没能更改做完先停',
  content: '没能保存任务书',
};

/** What the member is told when an action on a task failed; `rework`: it was to be sent back. */
export function failTextOf(
  error: unknown,
  act: ProjectFailRule.ProjectTaskAct,
  { rework = false } = {},
): ProjectTaskFailText {
  const fail = ProjectFailRule.taskFail(error, act);
  const word = act === 'reopen' && rework ? '没能打回任务' : acts[act];
  return {
    text: `${word}：${reasonOf(fail, act, error)}`,
    refresh: ProjectFailRule.needsRefresh(fail),
  };
}

export function replyFailText(error: unknown, answer: string): ProjectTaskFailText {
  if (answer.length > longestReply && error instanceof KelvoApiError && error.status === 400) {
    return { text: '没能提交回答：回答不超过 4000 字', refresh: false };
  }
  return failTextOf(error, 'reply');
}

/** `late`: the first limit of a task that runs already, of which the server's words say enough. */
export function limitFailText(error: unknown, { late = false } = {}): ProjectTaskFailText {
  const words = FailText.wordsOf(error);
  if (error instanceof KelvoApiError && error.status === 400 && words) {
    return { text: late ? words : `${acts.limit}：${words}`, refresh: true };
  }
  return failTextOf(error, 'limit');
}

function reasonOf(
  fail: ProjectFailRule.ProjectTaskFail,
  act: ProjectFailRule.ProjectTaskAct,
  error: unknown,
): string {
  switch (fail) {
    case 'stateChanged':
      return act === 'reassign'
        ? '任务状态或可选的负责人已经变了，已刷新成最新状态'
        : '任务状态已经变了，已刷新成最新状态';
    case 'completeNotYou':
      return '这条任务的负责人已经不是你了，已刷新成最新状态';
    case 'replyNotAllowed':
      return '你已不在可以回答这个提问的人里，已刷新成最新状态';
    case 'forbidden':
      return '你已看不到这个项目。可以刷新页面，或请项目创建人把你加回项目';
    case 'notFound':
      return '任务不存在或已不可见';
    case 'generic':
      return FailText.plainReason(error);
  }
}
