import { expect, test } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectTaskEventView } from '../../../protocol/project_task_event';
import { askOf, askTitle, suggestionOf } from './project_task_ask';
import { failTextOf, replyFailText } from './project_task_fail_text';

const waiting = { status: 'in_progress', waitingInput: true, waitingTargetId: 'me' };
const escalated = { inputRoute: { escalation: { by: 'coordinator' }, coordinatorId: 'agent_a' } };
const unavailable = { inputRoute: { routeKind: 'unavailable' } };
const names = new Map([['agent_a', '阿齐']]);

test.each<[string, object, object[], string | undefined]>([
  ['the member', {}, [], '等你回答'],
  ['the coordinator', { inputStage: 'coordinator', waitingTargetId: 'agent_a' }, [], '等阿齐回答'],
  [
    'somebody whom only the event names',
    { waitingTargetId: 'x' },
    [{ event: 'inputRequested', inputTargetName: '周宁' }],
    '等周宁回答',
  ],
  ['the member, after the coordinator', escalated, [], '阿齐转给你'],
  [
    'the member, since the coordinator was away',
    unavailable,
    [{ event: 'inputEscalated', actorId: 'agent_a' }],
    '阿齐没接，转给你',
  ],
  ['the member, and nobody can tell after whom', unavailable, [], '等你回答'],
  ['nobody any more', { waitingInput: false }, [], undefined],
])('a question for %s', (_, fields, events, title) => {
  const task = ProjectTaskView.fromJson({ ...waiting, ...fields });
  const ask = askOf(task, ProjectTaskEventView.listFromJson(events), 'me');
  const nameOf = (id: string, fallback?: string) => names.get(id) ?? fallback ?? id;
  expect(ask && askTitle(ask, task, nameOf)).toBe(title);
});

test('a suggestion names the option by its letter, or stands as it was written', () => {
  const suggested = (suggestion: unknown) => {
    const json = { ...waiting, inputRoute: { escalation: { suggestion } } };
    return suggestionOf(ProjectTaskView.fromJson(json).inputRoute?.escalation);
  };
  expect([suggested(2), suggested('先上线'), suggested(undefined)]).toEqual([
    '建议：C',
    '建议：先上线',
    undefined,
  ]);
});

const refusal = (status: number, code: string) => new KelvoApiError({ status, code, error: '' });
test('a failure names what failed, and whether the task has moved on', () => {
  expect(failTextOf(refusal(403, 'PROJECT_FORBIDDEN'), 'complete')).toEqual({
    text: '没能标记完成：这条任务的负责人已经不是你了，已刷新成最新状态',
    refresh: true,
  });
  expect(failTextOf(refusal(409, 'X'), 'reopen', { rework: true })).toEqual({
    text: '没能打回任务：请求没有被服务器接受，请稍后重试。',
    refresh: false,
  });
  expect(replyFailText(refusal(400, 'X'), 'x'.repeat(4001)).text).toContain('不超过 4000 字');
});
