/*
 * Runs the clock on fake time and checks when its single timer wakes and which texts it tells.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChatBgWorkClock } from './chat_bg_work_clock';

const now = 1_000_000_000;
let clock: ChatBgWorkClock;

beforeEach(() => {
  vi.useFakeTimers({ now });
  clock = new ChatBgWorkClock();
});
afterEach(() => {
  clock.dispose();
  // A timer that outlives `dispose` fails whichever test left it.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test.each([
  ['a whole second in the first minute', [12_300], 700],
  ['the minute that ends it', [59_500], 500],
  ['whole minutes after it', [75_000], 45_000],
  ['the first of several', [12_300, 75_000], 700],
  ['a second when the start is yet to come', [-5000], 1000],
])('wakes at %s', (_, ages, wait) => {
  // An age of 12,300 is 300 ms into its second, so the wait is 700; 75,000 is 15 seconds into its
  // minute, so it is 45,000.
  clock.sync(new Map(ages.map((age, i) => [`bgw-${i}`, now - age])));
  const sleeper = vi.getTimerCount();
  vi.advanceTimersToNextTimer();
  expect([sleeper, Date.now() - now]).toEqual([1, wait]);
});

test('tells each text once, and keeps the notifier of a row that began anew', () => {
  const text = clock.textOf('bgw-a', now - 58_000);
  const told: string[] = [];
  text.listen((next) => told.push(next));
  vi.advanceTimersByTime(62_000);
  expect(told).toEqual(['59 秒', '1 分钟', '2 分钟']);
  clock.sync(new Map([['bgw-a', Date.now()]]));
  // The key is known, so the start of 0 is ignored and the same notifier comes back.
  expect(clock.textOf('bgw-a', 0)).toBe(text);
  expect(text.value).toBe('0 秒');
  clock.sync(new Map());
  expect(vi.getTimerCount()).toBe(0);
});
