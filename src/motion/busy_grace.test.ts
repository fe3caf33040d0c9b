/*
 * Checks with fake timers that `BusyGrace` is busy from its start, turns its value true only after
 * 200 ms, and drops both on `stop`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BusyGrace } from './busy_grace';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('short work never shows, yet refuses a second tap', () => {
  const grace = new BusyGrace();
  const told = vi.fn();
  grace.listen(told);

  grace.start();
  vi.advanceTimersByTime(150);
  expect([grace.busy, grace.value]).toEqual([true, false]);
  grace.stop();
  // Goes far beyond 200 ms, so a timer that survived `stop` would have called the listener.
  vi.advanceTimersByTime(500);
  expect([grace.busy, told.mock.calls.length]).toEqual([false, 0]);
});

test('long work shows 200 ms after the first start', () => {
  const grace = new BusyGrace();
  grace.start();
  vi.advanceTimersByTime(150);
  // Ignored, as work is already running: 150 + 50 reaches 200 from the first start. A restarted
  // timer would still have 150 to go.
  grace.start();
  vi.advanceTimersByTime(50);
  expect(grace.value).toBe(true);
  grace.stop();
  expect([grace.busy, grace.value]).toEqual([false, false]);
});
