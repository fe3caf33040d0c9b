/*
 * Checks the wording of feed events: each case gives the event's fields, the whole spoken sentence
 * and the text of the second line, if any.
 */
import { expect, test } from 'vitest';
import { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import * as ProjectFeedText from './project_feed_text';

// The edge cases matter most here: a queue position of 0 is still told while a missing one is not,
// a blank summary yields no second line, and Markdown marks are stripped from a real one.
test.each([
  [{ event: 'created' }, '周宁创建了「图表」', undefined],
  [{ event: 'queued' }, '「图表」进入项目队列', undefined],
  [{ event: 'queued', queuePosition: 0 }, '「图表」进入项目队列 · 前方还有 0 个任务', undefined],
  [{ event: 'started', autoStarted: true }, '周宁开始了「图表」', '队首自动开工'],
  [{ event: 'completed', summaryPreview: ' ' }, '周宁完成了「图表」', undefined],
  [{ event: 'completed', summaryPreview: '**好**' }, '周宁完成了「图表」', '好'],
  [{ event: 'reopened' }, '周宁打回了「图表」，任务回到待办', undefined],
  [
    { event: 'execAlert' },
    '周宁的任务「图表」执行异常',
    '连续 3 次未能推进，系统将持续自动重试，恢复后自动续跑',
  ],
  [
    { event: 'execAlert', redispatchCount: 2 },
    '周宁的任务「图表」执行异常',
    '连续 3 次未能推进 · 已自动重唤 2 次，系统将持续自动重试，恢复后自动续跑',
  ],
  [{ event: 'inputReplied' }, '周宁回答了「图表」的提问 · 已注入执行会话', undefined],
])('%o reads %s', (fields, sentence, payload) => {
  const event = ProjectTaskEventView.of(fields);
  const said = ProjectFeedText.sentenceOf(event);
  expect(ProjectFeedText.spokenOf(said, '周宁', '图表')).toBe(sentence);
  expect(ProjectFeedText.payloadOf(event)?.text).toBe(payload);
});
