/*
 * Pins down the wording and the rules behind times, limits, nudges, mission status, task filters
 * and alerts. The functions are called with plain data and, where they need the time, with an
 * explicit `now`, so nothing depends on the real clock. Most cases are table rows whose expected
 * text is the complete output, so a changed separator or word fails them. Dates are built from
 * local parts, which keeps the expected clock readings the same in any time zone.
 */
import { expect, test } from 'vitest';
import { MissionEtaView, MissionWrapupInfo } from '../../../protocol/mission';
import { ProjectMissionLaneHead } from '../../../protocol/project_lane';
import { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectTaskEventView } from '../../../protocol/project_task_event';
import * as ProjectFlowText from './project_flow_text';
import * as ProjectLimitRule from './project_limit_rule';
import { missionSay } from './project_mission_say';
import * as ProjectTaskLogic from './project_task_logic';

const minute = 60_000;
/**
 * One minute past midnight on 7 March, as months count from zero. Two minutes earlier is already
 * yesterday, so the rows show that calendar days decide and not spans of 24 hours.
 */
const now = new Date(2024, 2, 7, 0, 1).getTime();
const at = (...time: [number, number, number, number, number]) => new Date(...time).getTime();

test.each([
  [at(2024, 2, 7, 9, 5), '09:05'],
  [at(2024, 2, 6, 23, 59), '昨天 23:59'],
  [at(2024, 2, 8, 0, 0), '明天 00:00'],
  [at(2024, 2, 9, 14, 20), '03-09 14:20'],
])('a moment reads %#: %s', (moment, text) => {
  expect(ProjectFlowText.clock(moment, now)).toBe(text);
});

// The limit counts as exceeded only beyond it: 30 of 30 minutes still reads as work done. A
// `limitBaseMinutes` marks a limit that was raised, which changes the wording.
test.each([
  [31, { limitMinutes: 30 }, '已超上限 1 分钟'],
  [30, { limitMinutes: 30 }, '已做 30 分钟 · 上限 30 分钟'],
  [30, { limitMinutes: 90, limitBaseMinutes: 30 }, '已做 30 分钟 · 加到 1 小时 30 分钟'],
  [30, {}, '已做 30 分钟'],
])('%d minutes of work with %o', (minutes, limit, text) => {
  expect(ProjectFlowText.work(minutes * minute, limit)).toBe(text);
});

// For 70 minutes only the choice 120 is longer, fewer than the three wanted, so half hours from 90
// on fill the list up to five. At 23 h 50 min the only step left is 1440, the longest limit
// allowed. Extending 30 leaves six choices, and the last one, 240, is cut.
test.each([
  ['late', 10, [15, 30, 45, 60, 120]],
  ['late', 40, [45, 60, 120]],
  ['late', 70, [90, 120, 150, 180, 210]],
  ['late', 23 * 60 + 50, [1440]],
  ['extend', 30, [45, 60, 90, 120, 180]],
  ['extend', 240, [270, 300, 330, 360, 390]],
])('a limit offered to %s one of %d minutes', (kind, minutes, options) => {
  const offered =
    kind === 'late'
      ? ProjectLimitRule.lateOptions(minutes * minute)
      : ProjectLimitRule.extendOptions(minutes, 0);
  // Order matters here too: the options must come out ascending although the fill-up values are
  // added after the fixed ones.
  expect(offered).toEqual(options);
});

test('who may remind the coordinator again, and when', () => {
  const wrapup = MissionWrapupInfo.fromJson({ nudges: [{ at: now, byId: 'u', byName: '周宁' }] });
  // Moves the clock and not the nudge, which stays at `now`. The pause ends exactly one minute
  // later, and a later `blockedUntil` outlasts it.
  const nudgeAfter = (ms: number, blockedUntil?: number) =>
    ProjectFlowText.nudgeOf(wrapup, { isSending: false, now: now + ms, blockedUntil });
  expect(nudgeAfter(59_999)).toEqual({ state: 'sent', until: now + minute });
  expect(nudgeAfter(minute)).toEqual({ state: 'ready' });
  expect(nudgeAfter(minute, now + 90_000)).toEqual({ state: 'sent', until: now + 90_000 });
  expect(ProjectFlowText.nudgeNote(wrapup, 'u', now)).toBe('你 00:01 催过');
});

/**
 * What holds for every mission case unless its row overrides it; the rows differ mainly in the
 * lane head.
 */
const facts = {
  eta: undefined,
  myId: 'me',
  coordinatorName: '阿齐',
  asksMe: false,
  askedName: undefined,
  hostNamed: true,
};
const offline = { taskId: 't', pauseKind: 'offline' };
const called = { taskId: 't', limitLevel: 1, coordinatorNoteKind: 'called' };
test.each<[string, object, object, string]>([
  ['nothing has begun', { counts: { todo: 2, queued: 1 } }, {}, '3 张没开工'],
  [
    'it waits to be wrapped up',
    { wrapup: { pendingSince: now - 5 * minute } },
    {},
    '等收口 · 已等 5 分钟',
  ],
  [
    'a task is held',
    { held: [{ taskId: 't', since: now - minute }] },
    {},
    '等阿齐放行 · 已等 1 分钟',
  ],
  [
    'a held task and the member',
    { held: [{ taskId: 't' }] },
    { asksMe: true, releaserName: '周宁' },
    '等你回答 · 等周宁放行',
  ],
  ['somebody is asked', { counts: { waitingInput: 1 } }, { askedName: '周宁' }, '等周宁回答'],
  ['a computer is offline', { active: [offline] }, {}, '电脑离线 · 1 张停着'],
  [
    'it runs, over its limit',
    { counts: { inProgress: 3, overLimit: 1, waitingCoordinator: 1 }, active: [called] },
    { eta: MissionEtaView.fromJson({ likelyAt: now + 60 * minute }) },
    '2 张在做（1 张已超上限，阿齐在看） · 1 张等阿齐回答 · 预计 01:01 做完',
  ],
])('of a mission it is said first that %s', (_, head, more, text) => {
  // Row values are spread after `facts` so that they win. The segments are joined only for
  // comparison, so the separators between them come from this test.
  const said = missionSay({ ...facts, ...more, head: ProjectMissionLaneHead.fromJson(head) }, now);
  expect(said.map((segment) => segment.text).join(' · ')).toBe(text);
});

// Another day of the same year gets month and day with the time; an earlier year gets the full
// date and no time.
test.each([
  [new Date(2026, 11, 31, 9, 5), '09:05'],
  [new Date(2026, 11, 30, 23, 59), '12-30 23:59'],
  [new Date(2026, 0, 5, 9, 5), '01-05 09:05'],
  [new Date(2025, 11, 30, 9, 5), '2025-12-30'],
])('%s reads as %s on the last evening of 2026', (at, text) => {
  const now = new Date(2026, 11, 31, 22).getTime();
  expect(ProjectTaskLogic.shortTime(at.getTime(), now)).toBe(text);
});

test('each filter asks for its own tasks, and is read back from what was asked', () => {
  const filters = ['all', 'todo', 'queued', 'inProgress', 'alert', 'done', 'cancelled'] as const;
  for (const filter of filters) {
    // The round trip fails as soon as two filters produce queries that cannot be told apart.
    expect(ProjectTaskLogic.filterOf(ProjectTaskLogic.queryOf('board', filter))).toBe(filter);
  }
  expect(ProjectTaskLogic.queryOf('board', 'all').by).toBe('mission');
  expect(ProjectTaskLogic.queryOf('list', 'all').by).toBeUndefined();
});

const event = (kind: string, ts: number, actorId = 'agent') =>
  ProjectTaskEventView.of({ event: kind, ts, actorId });
// The run starts at 10 and belongs to `agent`. An alert counts only if it falls within that run,
// comes from the assignee and has no recovery after it: 15 followed by 16 is over, 12 followed by
// 15 is not.
test.each<[string, ProjectTaskEventView[], boolean]>([
  ['was recovered from', [event('execAlert', 15), event('execRecovered', 16)], false],
  ['came after a recovery', [event('execRecovered', 12), event('execAlert', 15)], true],
  ['was raised by another assignee', [event('execAlert', 15, 'other')], false],
  ['belongs to an earlier run', [event('execAlert', 9)], false],
])('an alert that %s', (_, events, isActive) => {
  const task = ProjectTaskView.of({ status: 'in_progress', startedAt: 10, assigneeId: 'agent' });
  expect(ProjectTaskLogic.activeAlert(task, events) !== undefined).toBe(isActive);
});
