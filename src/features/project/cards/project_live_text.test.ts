import { expect, test } from 'vitest';
import type { ProjectTaskView } from '../../../protocol/project_task';
import * as ProjectLiveText from './project_live_text';
import { sampleNameOf, sampleTask } from './sample_tasks';

const minute = 60_000;
const env = {
  myId: 'usr_me',
  nameOf: sampleNameOf,
  openTitleOf: (id: string) => (id === 'unknown' ? undefined : id),
};
const running = (task: Parameters<typeof sampleTask>[0]) =>
  sampleTask({ status: 'in_progress', ...task });
const worked = { workedMs: 31 * minute, limitMinutes: 30 };
const execAlert = { ts: 0, redispatchCount: 3 };
const toCoordinator = {
  waitingInput: true,
  inputStage: 'coordinator',
  waitingTargetId: 'agent_che',
  waitingSince: 0,
};

test.each<
  [string, ProjectTaskView, number | undefined, ProjectLiveText.ProjectRowTail | undefined]
>([
  ['nothing known', running({}), undefined, undefined],
  [
    'at its limit',
    running({ clock: worked }),
    30 * minute,
    { text: '已做 30 分钟 · 上限 30 分钟', alert: false },
  ],
  [
    'over its limit',
    running({ clock: worked }),
    undefined,
    { text: '已超上限 1 分钟', alert: true },
  ],
  [
    'stuck, and over its limit',
    running({ clock: worked, execAlert }),
    undefined,
    { text: '卡住了', alert: true },
  ],
  [
    'offline, and over its limit',
    running({ clock: { ...worked, hostOffline: { since: 0, deviceName: undefined } } }),
    2 * minute,
    { text: '已做 31 分钟 · 停了 2 分钟' },
  ],
  [
    'offline since nobody knows when',
    running({ clock: { ...worked, pauseKind: 'offline' } }),
    undefined,
    { text: '已做 31 分钟', alert: false },
  ],
  [
    'with a question to the member',
    running({ waitingInput: true, waitingTargetId: 'usr_me' }),
    undefined,
    { text: '等你回答', mine: true },
  ],
  [
    'with a question to the coordinator',
    running(toCoordinator),
    5000,
    { text: '等小车回答 · 5 秒', mine: false },
  ],
  [
    'next in the queue',
    sampleTask({ status: 'queued', queuePos: 1, queueAhead: 4 }),
    undefined,
    { text: '排队 · 第 1 位' },
  ],
  [
    'behind tasks with titles',
    sampleTask({ blockedBy: ['设计：首页', '：压测'], depOpen: 2 }),
    undefined,
    { text: '等「设计」「：压测」做完' },
  ],
  [
    'behind a task without one',
    sampleTask({ blockedBy: ['设计', 'unknown'], depOpen: 2 }),
    undefined,
    { text: '等 2 张做完' },
  ],
  [
    'behind a release',
    sampleTask({ depOpen: 1, hold: { releaseWait: { taskId: 'a', releaserId: 'usr_lin' } } }),
    undefined,
    { text: '等林见放行' },
  ],
])('the row of a task %s', (_, task, elapsedMs, tail) => {
  expect(ProjectLiveText.rowTail(task, env, elapsedMs)).toEqual(tail);
});

test('only a time that moves is followed', () => {
  const clock = { ...worked, workedAt: 7, clockRunning: true };
  const span = { workedAt: 7, baseMs: 31 * minute, limitMs: 30 * minute };
  expect(ProjectLiveText.rowSpan(running({ clock }))).toEqual(span);
  expect(ProjectLiveText.rowSpan(running({ clock, execAlert }))).toBeUndefined();
  expect(ProjectLiveText.rowSpan(running({ clock, waitingInput: true }))).toBeUndefined();
  const stuckAsking = running({ clock, execAlert, ...toCoordinator });
  expect(ProjectLiveText.rowSpan(stuckAsking)).toEqual({ workedAt: 0 });
  expect(ProjectLiveText.rowSpan(running({ clock: worked }))).toBeUndefined();
});
