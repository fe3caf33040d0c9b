import { expect, test } from 'vitest';
import { AgentPresenceStatus } from '../../protocol/presence';
import * as BackgroundWorkText from './background_work_text';
import * as PresenceCtxRule from './presence_ctx_rule';

const bash = { kind: 'bash', count: 1 };
const inA = { channelId: 'A', startedAt: 5 };

test.each([
  [{}, 'off', 'off'],
  [{ state: 'online' }, 'free', 'free'],
  [{ state: 'executing' }, 'busyElse', 'busyElse'],
  [{ state: 'executing', anyBusy: false }, 'free', 'free'],
  [{ state: 'online', busyChannelIds: ['A'], anyBusy: false }, 'busyHere', 'free'],
  [{ state: 'online', busyChannelIds: ['A'], anyBusy: true }, 'busyHere', 'busyElse'],
  [{ state: 'disabled', busyChannelIds: ['A'], backgroundTotals: [bash] }, 'disabled', 'disabled'],
  [
    { state: 'online', backgroundWork: [{ ...bash, ...inA }], backgroundTotals: [bash] },
    'bgHere',
    'bgElse',
  ],
  [
    { state: 'online', backgroundWork: [{ ...bash, ...inA }], backgroundTotals: [] },
    'bgHere',
    'free',
  ],
])('an agent of %j is %s in A and %s in B', (json, inChatA, inChatB) => {
  const status = AgentPresenceStatus.fromJson(json);
  expect(PresenceCtxRule.shownOf(status, 'A')).toBe(inChatA);
  expect(PresenceCtxRule.shownOf(status, 'B')).toBe(inChatB);
});

test.each([
  [-5, '0 秒'],
  [59_999, '59 秒'],
  [60_000, '1 分钟'],
  [3_599_999, '59 分钟'],
  [3_600_000, '1 小时'],
  [5_400_000, '1 小时 30 分钟'],
  [90_061_000, '25 小时 1 分钟'],
])('%i ms last %s', (ms, text) => expect(BackgroundWorkText.duration(ms)).toBe(text));

test('background work is told by its kind, and mixed work by its number', () => {
  const work = [
    { ...inA, kind: 'image', count: 1, startedAt: 9 },
    { ...inA, kind: 'image', count: 2 },
    { channelId: 'B', kind: 'bash', count: 1, startedAt: 1 },
  ];
  expect(BackgroundWorkText.ofChannel(work, 'A')).toBe('正在生成 3 张图片');
  expect(BackgroundWorkText.ofChannel(work, 'B')).toBe('后台命令运行中');
  expect(BackgroundWorkText.ofChannel(work, 'C')).toBeUndefined();
  expect(BackgroundWorkText.startedAtOf(work, 'A')).toBe(5);
  expect(BackgroundWorkText.ofTotals(work)).toBe('4 项后台任务运行中');
  expect(BackgroundWorkText.ofTotals([{ kind: 'constructor', count: 2 }])).toBe(
    '2 项后台任务运行中',
  );
});
