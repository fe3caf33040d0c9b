/*
 * Turns an event into words: sentenceOf gives the parts around the task title, payloadOf the
 * optional second line, and spokenOf joins the parts into one string. The sentence stays in parts
 * so that the row can set the name and the title in bold.
 */
import { stripMarkdown } from '../../../../core/strip_markdown';
import type { ProjectTaskEventView } from '../../../../protocol/project_task_event';

/*
 * What an event of the feed says, read as `ProjectFeedText.sentenceOf(event)`.
 */

/** Who did it, and the words around the title of the task. */
export interface FeedSentence {
  readonly byActor: boolean;
  readonly before: string;
  readonly after: string;
}

export interface FeedPayload {
  readonly text: string;
  /**
   * The row hands it to the styles as a data attribute.
   */
  readonly tone: 'plain' | 'summary' | 'danger';
}

/**
 * The first part must read on from the actor's name and the second from the title: 周宁 + 的任务 + 「图表」
 * + 执行异常.
 */
const sentences: ReadonlyMap<string, readonly [before: string, after: string]> = new Map([
  ['started', ['开始了', '']],
  ['completed', ['完成了', '']],
  ['cancelled', ['取消了', '']],
  ['reopened', ['打回了', '，任务回到待办']],
  ['execAlert', ['的任务', '执行异常']],
  ['execRecovered', ['恢复推进', '']],
  ['inputRequested', ['在', '中请求人工输入']],
  ['inputReplied', ['回答了', '的提问 · 已注入执行会话']],
]);

export function sentenceOf({
  event,
  queuePosition,
}: Pick<ProjectTaskEventView, 'event' | 'queuePosition'>): FeedSentence {
  // No actor is named here. Only an undefined position drops the addition; 0 is written out.
  if (event === 'queued') {
    const ahead = queuePosition === undefined ? '' : ` · 前方还有 ${queuePosition} 个任务`;
    return { byActor: false, before: '', after: `进入项目队列${ahead}` };
  }
  // 'created' has no entry and gets its words from this fallback, as does any other event the map
  // lacks.
  const [before, after] = sentences.get(event) ?? ['创建了', ''];
  return { byActor: true, before, after };
}

/** The line under the sentence, if there is one. */
export function payloadOf({
  event,
  summaryPreview,
  redispatchCount,
  autoStarted,
}: Pick<ProjectTaskEventView, 'event' | 'summaryPreview' | 'redispatchCount' | 'autoStarted'>):
  | FeedPayload
  | undefined {
  // A summary of nothing but blanks counts as none.
  if (event === 'completed' && summaryPreview?.trim()) {
    return { text: stripMarkdown(summaryPreview), tone: 'summary' };
  }
  if (event === 'execAlert') {
    // Both variants end in a comma, because the fixed rest of the sentence follows directly. A
    // count of 2 gives " · 已自动重唤 2 次，".
    const retries = redispatchCount === undefined ? '，' : ` · 已自动重唤 ${redispatchCount} 次，`;
    const text = `连续 3 次未能推进${retries}系统将持续自动重试，恢复后自动续跑`;
    return { text, tone: 'danger' };
  }
  if (event === 'started' && autoStarted) return { text: '队首自动开工', tone: 'plain' };
  return undefined;
}

/** For screen readers. */
export const spokenOf = (
  { byActor, before, after }: FeedSentence,
  actorName: string,
  taskTitle: string,
) => `${byActor ? actorName : ''}${before}「${taskTitle}」${after}`;
