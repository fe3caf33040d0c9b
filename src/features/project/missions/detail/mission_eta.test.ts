/*
 * Drives MissionEta with a fake clock and a mocked loader, and checks when it asks and which
 * answer it keeps. Each test feeds it mission details through follow, moves the timers on and then
 * reads the value or counts the loads. Advancing by 0 ms lets a load that has already settled
 * deliver its value.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { MissionDetail, MissionEtaView } from '../../../../protocol/mission';
import { MissionEta } from './mission_eta';

const load = vi.fn<(signal: AbortSignal) => Promise<MissionEtaView>>();
let eta: MissionEta;
const at = (likelyAt: number) => MissionEtaView.fromJson({ likelyAt });
/**
 * The extra mission fields are spread last, so a test can add a status or a wrap-up to the running
 * mission.
 */
const follow = (updatedAt: number, mission = {}) =>
  eta.follow(MissionDetail.fromJson({ mission: { updatedAt, ...mission } }));

beforeEach(() => {
  vi.useFakeTimers();
  // Each answer carries the number of its call, so likelyAt tells which request the value came
  // from.
  load.mockReset().mockImplementation(async () => at(load.mock.calls.length));
  eta = new MissionEta(load);
});
afterEach(() => {
  // Disposed while the fake clock is still in place, since a pending timer belongs to that clock.
  eta.dispose();
  vi.useRealTimers();
});

test('a burst of changes leads to one more estimate, 2 s after the last', async () => {
  follow(1);
  await vi.advanceTimersByTimeAsync(0);
  expect(eta.value?.likelyAt).toBe(1);
  // The first 1 repeats known facts and is ignored. The changes at 400, 800 and 1200 ms each
  // replace the timer with waits of 1600, 1200 and 800 ms, so all aim at 2000 ms after the first
  // request.
  for (const updatedAt of [1, 2, 3, 4]) {
    follow(updatedAt);
    await vi.advanceTimersByTimeAsync(400);
  }
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(5000);
  expect(load).toHaveBeenCalledTimes(2);
  follow(4);
  await vi.advanceTimersByTimeAsync(5000);
  expect(load).toHaveBeenCalledTimes(2);
});

test('a clock that is set back delays no estimate', async () => {
  follow(1);
  await vi.advanceTimersByTimeAsync(0);
  // An hour back would make the wait 3,602,000 ms; it is capped at 2000.
  vi.setSystemTime(Date.now() - 3_600_000);
  follow(2);
  await vi.advanceTimersByTimeAsync(2000);
  expect(load).toHaveBeenCalledTimes(2);
});

test('an older answer never takes the place of a newer one', async () => {
  const answers: ((eta: MissionEtaView) => void)[] = [];
  load.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  follow(1);
  await vi.advanceTimersByTimeAsync(3000);
  follow(2);
  // The second request has aborted the first one's signal, so the 10 that comes late is dropped.
  answers[1]?.(at(20));
  await vi.advanceTimersByTimeAsync(0);
  answers[0]?.(at(10));
  await vi.advanceTimersByTimeAsync(0);
  expect(eta.value?.likelyAt).toBe(20);
});

test.each([
  ['has ended', { status: 'completed' }],
  ['only waits to be summed up', { wrapup: { pendingSince: 1 } }],
])('a mission that %s has no estimate, not even one that is on its way', async (_, mission) => {
  follow(1);
  await vi.advanceTimersByTimeAsync(0);
  // This change is still waiting on its timer when the next one stops it, hence the single load.
  follow(2);
  follow(3, mission);
  expect(eta.value).toBeUndefined();
  await vi.advanceTimersByTimeAsync(5000);
  expect(load).toHaveBeenCalledTimes(1);
});

test('a failure keeps the last estimate; a server that makes none is not asked again', async () => {
  follow(1);
  await vi.advanceTimersByTimeAsync(3000);
  load.mockRejectedValueOnce(new KelvoApiError({ status: 503, error: '' }));
  follow(2);
  await vi.advanceTimersByTimeAsync(3000);
  expect(eta.value?.likelyAt).toBe(1);
  // The 404 only marks the estimates as gone; the value is cleared by the follow(4) after it,
  // which asks for nothing.
  load.mockRejectedValueOnce(new KelvoApiError({ status: 404, error: '' }));
  follow(3);
  await vi.advanceTimersByTimeAsync(3000);
  follow(4);
  await vi.advanceTimersByTimeAsync(3000);
  expect(load).toHaveBeenCalledTimes(3);
  expect(eta.value).toBeUndefined();
});
