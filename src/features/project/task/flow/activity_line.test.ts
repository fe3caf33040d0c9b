/*
 * Checks the wording that task events get, with the expected Chinese lines written out in full. A
 * table row gives a list of raw events and, where needed, a raw task; both are parsed into views,
 * a context is built from the whole list, and only the last event is told, so the earlier ones
 * serve as its history. The parts of the line are joined into one string to be compared at once. A
 * second test puts a whole list through `ledgerLine` instead.
 */
import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import { activityContext } from './activity_context';
import { activityLine } from './activity_line';
import { ledgerLine } from './ledger_line';

/**
 * Ids left out here, such as `u9` and `nobody`, stand for members whose name cannot be found.
 */
const names = new Map([
  ['u', '林见'],
  ['a', '阿启'],
  ['c', '总管'],
]);
const knownNameOf = (id: string | undefined) => names.get(id ?? '');

type Json = Record<string, unknown>;
/**
 * The defaults come before the spread, so a row overrides what it names. The index gives ascending
 * times of 0, 1, 2 milliseconds and distinct ids, by which the context finds replies and reviews.
 */
const eventsOf = (events: readonly Json[]) =>
  events.map((event, i) =>
    ProjectTaskEventView.fromJson({ eventId: `e${i}`, taskId: 't', actorId: 'u', ts: i, ...event }),
  );

/** How the last of the events is told. */
function tell(events: readonly Json[], task: Json = {}): string {
  const all = eventsOf(events);
  const context = activityContext(all, { task: ProjectTaskView.fromJson(task), knownNameOf });
  const last = all.at(-1);
  if (!last) throw new Error('no events');
  const { actor, text, mention, pay, payKind } = activityLine(last, context);
  const who = actor ? `${actor.name} ` : '';
  return `${who}${text}${mention ? `@${mention}` : ''}${pay ? ` [${payKind}: ${pay}]` : ''}`;
}

/**
 * Asked at time 0 when it opens a row. `右` is the second option, so choosing it is told as B;
 * without this event the label itself is quoted.
 */
const coordinatorAsk = {
  event: 'inputRequested',
  routeKind: 'coordinator',
  inputTargetName: '总管',
  question: '哪个？',
  inputOptions: { options: [{ label: '左' }, { label: '右' }] },
};
const chosen = { event: 'inputReplied', optionLabel: '右', durationMs: 30_000 };
const restart = { event: 'reassigned', routeKind: 'restart' };
const waiting = { waitingInput: true, waitingQuestion: '去哪？', waitingTargetId: 'u' };
/**
 * A row's release counts as this one only with the same held time: 60,000 tells of the two rework
 * tasks, 30,000 does not.
 */
const release = { at: 0, heldMs: 60_000, reworkTaskIds: ['x', 'y'] };

// Rows hold the expected line, the events and the task. Some sit right at a limit: a new limit
// 1000 ms from the review belongs to it, 1001 ms does not. Questions to be matched with the
// waiting one have `ts: 5`, because a latest ask at 0 counts as none.
test.each<[string, readonly Json[], Json?]>([
  ['进入项目队列', [{ event: 'queued' }]],
  ['进入项目队列 · 前方还有 2 个任务', [{ event: 'queued', queuePosition: 2 }]],
  [
    '林见 完成任务并提交交付总结 [sum: 写好了]',
    [{ event: 'completed', summaryPreview: '**写好了**' }],
  ],
  ['林见 取消任务', [{ event: 'cancelled', causeTaskId: 't' }]],
  ['林见 取消任务 · 随上游一起取消', [{ event: 'cancelled', causeTaskId: 'x' }]],
  [
    '林见 取消任务 · 因取消「设计」一起取消',
    [{ event: 'cancelled', causeTaskId: 'x' }],
    { deps: [{ taskId: 'x', title: '设计' }] },
  ],
  [
    '任务执行异常 [alx: 连续 3 次未能推进 · 已自动重唤 4 次 · 持续自动重试]',
    [{ event: 'execAlert', redispatchCount: 4 }],
  ],
  // Only the question that the task waits with now tells whom it is for.
  ['林见 请求人工输入 · 提问给 @林见 [ask: 去哪？]', [{ event: 'inputRequested', ts: 5 }], waiting],
  [
    '林见 请求人工输入 · 提问给 @u9 [ask: 去哪？]',
    [{ event: 'inputRequested', ts: 5 }],
    { ...waiting, waitingTargetId: 'u9' },
  ],
  [
    '林见 请求人工输入',
    [
      { event: 'inputRequested', ts: 9 },
      { event: 'inputRequested', ts: 5 },
    ],
    waiting,
  ],
  ['林见 回答提问 · 已注入执行会话，任务回到进行中', [{ event: 'inputReplied' }]],
  ['林见 回答提问 · 选了 B · 没等总管 · 用了 30 秒', [coordinatorAsk, chosen]],
  [
    '林见 回答提问 · 选了 B · 用了 30 秒',
    [coordinatorAsk, { event: 'inputEscalated', actorId: 'c' }, chosen],
  ],
  ['林见 回答提问 · 选了「右」 · 用了 30 秒 [ans: 好]', [{ ...chosen, replyText: '好' }]],
  [
    '总管 答了 · 用了 1 分钟',
    [coordinatorAsk, { event: 'inputReplied', actorId: 'c', actorType: 'agent', ts: 90_000 }],
  ],
  [
    '总管 5 分钟没接，平台转给 人',
    [{ event: 'inputEscalated', actorId: 'c', routeKind: 'timeout' }],
  ],
  [
    '总管 转给 @林见 [ans: 你定]',
    [{ event: 'inputEscalated', actorId: 'c', inputTargetName: '林见', note: '你定' }],
  ],
  [
    '超过上限 2 倍（30 分钟） · 叫 总管 来看',
    [coordinatorAsk, { event: 'overLimit', limitLevel: 2, limitMinutes: 30 }],
    { missionId: 'm' },
  ],
  ['已超上限', [coordinatorAsk, { event: 'overLimit' }]],
  [
    '林见 看过 · 加到 1 小时',
    [
      { event: 'limitChanged', limitMinutes: 60, ts: 2000 },
      { event: 'limitReviewed', ts: 1000 },
    ],
  ],
  [
    '林见 看过',
    [
      { event: 'limitChanged', limitMinutes: 60, ts: 2001 },
      { event: 'limitReviewed', ts: 1000 },
    ],
  ],
  ['补了一句话 [ans: 短一点]', [{ event: 'noteAdded', actorId: 'nobody', note: '短一点' }]],
  [
    '林见 改了任务书：正文、标题',
    [{ event: 'edited', changedFields: ' content ,title,constructor' }],
  ],
  ['林见 改了任务书', [{ event: 'edited', changedFields: 'limit' }]],
  [
    '林见 把这张单从 阿启 换给 未指派 重做\n阿启 的执行已停，上限重新计',
    [{ ...restart, fromId: 'a' }],
  ],
  ['林见 把这张单换人重做\n上限重新计', [{ ...restart, targetId: 'nobody' }]],
  ['林见 把负责人从 阿启 换成 总管', [{ event: 'reassigned', fromId: 'a', targetId: 'c' }]],
  ['做完先停 · 等阿启放行', [{ event: 'held' }], { creatorId: 'a' }],
  ['做完先停 · 等总管放行', [coordinatorAsk, { event: 'held' }], { missionId: 'm' }],
  ['下游都取消了，不用放行', [{ event: 'released', routeKind: 'auto' }]],
  [
    '林见 补了 2 张返修单后放行 · 停了 1 分钟',
    [{ event: 'released', durationMs: 60_000 }],
    { holdRelease: release },
  ],
  ['林见 放行 · 停了 30 秒', [{ event: 'released', durationMs: 30_000 }], { holdRelease: release }],
  ['nobody 更新了任务', [{ event: 'toString', actorId: 'nobody' }]],
])('%s', (told, events, task) => {
  expect(tell(events, task)).toBe(told);
});

test('of the work itself, the events tell what can be told without watching it', () => {
  const events = eventsOf([
    { event: 'created' },
    { event: 'started', actorId: 'a', autoStarted: true },
    { event: 'inputRequested' },
    { event: 'inputReplied' },
    { event: 'noteAdded' },
  ]);
  const task = ProjectTaskView.fromJson(waiting);
  const context = activityContext(events, { task, knownNameOf });
  // Five events give three lines, as `flatMap` drops those without one. The question comes from
  // the task: the ask has index 2 and so a time of 2, which equals the latest ask.
  expect(events.flatMap((event) => ledgerLine(event, context)?.text ?? [])).toEqual([
    '阿启 开始执行任务 · 队首自动开工',
    '去哪？',
    '林见：回答已注入执行会话',
  ]);
});
