/*
 * Checks the rules for what stands over a running task: which alert counts, whose answer is shown
 * and for how long, and how a time is written. The tables lay a few fields over one running task
 * and parse the result with the protocol's own readers, so the rules get the same kind of objects
 * as in the app.
 */
import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { ProjectTaskEventView } from '../../../../protocol/project_task_event';
import * as TaskBannerRule from './task_banner_rule';

/**
 * The run starts at 100, so an alert event at 200 belongs to it and one at 90 to an earlier run.
 */
const running = { status: 'in_progress', assigneeId: 'agent_a', startedAt: 100 };

const event = (kind: string, ts: number) => ({ event: kind, actorId: 'agent_a', ts });
/**
 * Its time of 7 occurs in no event, so an expected 7 proves that the alert came from the task
 * itself.
 */
const alert = { ts: 7, redispatchCount: 0 };
// The columns are the name, fields laid over `running`, the events, the cursor and the expected
// time of the alert. A cursor of 'older' means that the events at hand are incomplete.
test.each<[string, object, object[], string | undefined, number | undefined]>([
  ['all events tell it', {}, [event('execAlert', 200)], undefined, 200],
  ['raised for an earlier run', {}, [event('execAlert', 90)], undefined, undefined],
  [
    'recovered from',
    { execAlert: alert },
    [event('execAlert', 200), event('execRecovered', 300)],
    undefined,
    undefined,
  ],
  ['older events are missing', { execAlert: alert }, [], 'older', 7],
  ['and the task knows of none', {}, [event('execAlert', 200)], 'older', undefined],
  ['over', { status: 'done', execAlert: alert }, [], 'older', undefined],
])('an alert: %s', (_, fields, events, nextCursor, ts) => {
  const task = ProjectTaskView.fromJson({ ...running, ...fields });
  const snapshot = { task, events: ProjectTaskEventView.listFromJson(events), nextCursor };
  expect(TaskBannerRule.alertOf(snapshot)?.ts).toBe(ts);
});

const mine = { lastInputReply: { responderId: 'me' } };
/**
 * Answered at 1000, and the matching row expects 301_000: the answer stays for 300_000 ms, which
 * is five minutes.
 */
const note = { kind: 'answered', byId: 'agent_c', at: 1000 };
// The last column is undefined where no answer may show, and {} where one must show, whatever it
// holds.
test.each<[string, object, object | undefined]>([
  ['of somebody else', { lastInputReply: { responderId: 'zhou' }, workedMs: 1 }, {}],
  ['of the member', { ...mine, workedMs: 1 }, undefined],
  ['of the member, on an older server', mine, {}],
  [
    'of the coordinator',
    { lastInputReply: { responderId: 'agent_c' }, coordinatorNote: note, workedMs: 1 },
    { until: 301_000 },
  ],
  ['to the last question, with a new one open', { ...mine, waitingInput: true }, undefined],
])('the answer %s', (_, fields, shown) => {
  const answered = TaskBannerRule.answeredOf(
    ProjectTaskView.fromJson({ ...running, ...fields }),
    'me',
  );
  // `toMatchObject` with {} accepts any object but fails on undefined, so those rows still prove
  // that there is an answer.
  if (shown) expect(answered).toMatchObject(shown);
  else expect(answered).toBeUndefined();
});

test('a time is told to the second, with its day unless that is today', () => {
  // Built from local parts, with month 2 being March, so the expected texts hold in whichever time
  // zone the test runs.
  const at = new Date(2026, 2, 5, 9, 7, 3).getTime();
  expect(TaskBannerRule.clockText(at, at + 1000)).toBe('09:07:03');
  expect(TaskBannerRule.clockText(at, at + 86_400_000)).toBe('03-05 09:07:03');
});
