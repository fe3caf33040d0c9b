/*
 * Follows the bars from board state to their order on screen, then the choice between two wrap-ups
 * and the wording for hosts. The first test feeds a single state through `barsOf` and hands the
 * result on to `withLeaving`, so its later checks rest on the earlier ones.
 */
import { expect, test } from 'vitest';
import { laneRows, newLaneState } from '../../../data/projects/lanes/lane_state';
import { MissionWrapupInfo } from '../../../protocol/mission';
import { ProjectMissionLaneHead } from '../../../protocol/project_lane';
import { sampleTask } from '../cards/sample_tasks';
import * as NeedsMeBars from './needs_me_bars';

const offline = { hostOffline: { since: 5, deviceName: undefined } };
const running = (taskId: string, task: Parameters<typeof sampleTask>[0] = {}) =>
  sampleTask({ taskId, status: 'in_progress', updatedAt: 9, ...task });

test('bars tell of offline computers, of stuck tasks, and of missions without their last word', () => {
  // Task `a` is in this head and in the rows below, yet must count once, since running tasks are
  // gathered by id.
  const head = ProjectMissionLaneHead.of({
    missionId: 'm',
    active: [{ ...running('a', { clock: offline }), coordinatorNoteKind: undefined }],
    wrapup: MissionWrapupInfo.of({}),
  });
  // Only `a` adds to the host's count: the assignee of `b` isn't among the host's agents, and `c`
  // has no offline clock.
  const rows = [
    running('a', { clock: offline }),
    running('b', { clock: offline, assigneeId: 'agent_che' }),
    running('c'),
  ];
  const state = {
    ...newLaneState({ view: 'board' }),
    lanes: [laneRows({ key: 'in_progress', rows })],
    missionLanes: [{ head, lanes: [], seq: 0 }],
    stalledHosts: [{ ref: 1, since: 5, agentIds: ['agent_aqi'], deviceName: undefined }],
  };
  // The times fall, 3, 2, 1, so `z` is the oldest though it comes last; the bars must be sorted.
  const stuck = ['x', 'y', 'z'].map((taskId, i) =>
    running(taskId, { execAlert: { ts: 3 - i, redispatchCount: undefined } }),
  );
  // It waits for an answer, so it is not stuck and gets no bar.
  const asking = running('q', { waitingInput: true });

  // Leaving out `x` keeps two stuck tasks, one short of the number that merges them.
  const [host, ...others] = NeedsMeBars.barsOf(state, [asking, ...stuck.slice(1)]);
  expect(host).toMatchObject({ key: 'host:5:agent_aqi', count: 1, assigneeIds: ['agent_aqi'] });
  expect(others.map(({ key }) => key)).toEqual(['stuck:z', 'stuck:y', 'wrap:m']);
  // From three on, one stands for all.
  expect(NeedsMeBars.barsOf(undefined, stuck)).toMatchObject([
    { key: 'stuck-many', count: 3, since: 1, assigneeIds: ['agent_aqi'] },
  ]);

  // What leaves stays among its like.
  const left = host ? [host] : [];
  // No remaining bar ranks as high as a host, so the search finds none and the host goes back in
  // at the front.
  const shown = NeedsMeBars.withLeaving(others, left);
  expect(shown.map(({ key }) => key)).toEqual(['host:5:agent_aqi', 'stuck:z', 'stuck:y', 'wrap:m']);
});

test('a nudge shows until the board knows of it, or of a newer one', () => {
  // Without `at` there is no nudge, which compares as time 0.
  const wrapup = (at?: number, pendingSince = 1) =>
    MissionWrapupInfo.of({
      pendingSince,
      nudges: at === undefined ? [] : [{ at, byId: 'usr_me', byName: undefined }],
    });
  const [none, first, second] = [wrapup(), wrapup(5), wrapup(7)];
  expect(NeedsMeBars.newerWrapup(none, first)).toBe(first);
  expect(NeedsMeBars.newerWrapup(second, first)).toBe(second);
  // Another `pendingSince` means a new wait, so a nudge from the earlier one no longer applies.
  const again = wrapup(undefined, 9);
  expect(NeedsMeBars.newerWrapup(again, first)).toBe(again);
});

test('a host says whose tasks have stopped', () => {
  // An empty name is treated like a missing one, and 61 seconds are told as a whole minute.
  expect(NeedsMeBars.hostLine('', 61_000)).toBe('所在电脑离线 · 1 分钟');
  expect(NeedsMeBars.hostNote(['阿启', '小车'], 3)).toBe('阿启、小车手上 3 张停着，电脑回来接着做');
  expect(NeedsMeBars.hostNote([], 0)).toBe('上面没有在做的单');
});
