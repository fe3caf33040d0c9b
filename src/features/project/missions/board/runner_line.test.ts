/*
 * Checks the words and the tone of a running task's line for each pause kind that `runnerOf` tells
 * apart. A case adds its clock fields to a lane entry, and `tailOf` writes the result for a fixed
 * `now`, so the real time plays no part.
 */
import { expect, test } from 'vitest';
import { ProjectMissionLaneActive, ProjectStalledHost } from '../../../../protocol/project_lane';
import { sampleNameOf, sampleTask } from '../../cards/sample_tasks';
import { runnerOf, tailOf } from './runner_line';

const minute = 60_000;
const now = 100 * minute;
const worked = 40 * minute;
const waits = (waitingTargetId?: string) =>
  sampleTask({ waitingTargetId, waitingSince: now - 2 * minute });
const stuck = sampleTask({ execAlert: { ts: now - 3 * minute, redispatchCount: 3 } });

test.each([
  [
    'at work',
    { clockRunning: true, workedAt: now - 5 * minute },
    undefined,
    '已做 45 分钟',
    'plain',
  ],
  ['not at work', {}, undefined, '已做 40 分钟', 'plain'],
  ['asks the member', { pauseKind: 'input' }, waits('usr_me'), '等你回答 · 2 分钟', 'wait'],
  ['asks another', { pauseKind: 'input' }, waits('usr_lin'), '等林见回答 · 2 分钟', 'plain'],
  ['asks somebody', { pauseKind: 'input' }, undefined, '等人回答', 'plain'],
  ['asks the coordinator', { pauseKind: 'coordinator' }, waits(), '等小车回答 · 2 分钟', 'plain'],
  ['does not get going', { pauseKind: 'alert' }, stuck, '卡住了 · 3 分钟', 'bad'],
  ['offline', { pauseKind: 'offline' }, undefined, '电脑离线', 'plain'],
])('the line of a task that is %s', (_, clock, task, tail, tone) => {
  const active = ProjectMissionLaneActive.fromJson({
    taskId: 't',
    assigneeId: 'agent_aqi',
    workedMs: worked,
    ...clock,
  });
  // The one stalled host lists the assignee and has a device name; the offline case needs both to
  // read 电脑离线 and not 所在电脑离线.
  const line = runnerOf(active, {
    task,
    myId: 'usr_me',
    coordinatorName: '小车',
    stalledHosts: [ProjectStalledHost.of({ agentIds: ['agent_aqi'], deviceName: '笔记本' })],
    personOf: (id) => ({ id, name: sampleNameOf(id), isAgent: true, avatarUrl: undefined }),
  });
  // At work, 5 minutes since `workedAt` and 40 before make 45. A waiting line has nothing before,
  // so 2 minutes stay 2. Offline gives 0 and no start, which leaves the bare word.
  const before = line.worked?.beforeMs ?? 0;
  const ms = line.since === undefined ? before : now - line.since + before;
  expect([tailOf(line, { ms, withWord: true }), line.tone]).toEqual([tail, tone]);
});
