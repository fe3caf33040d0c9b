/*
 * Tests the timing of `CompactLine` on fake timers, which drive both its 400 ms wait and the
 * one-second save that plays the server. `open` gives each test a fresh line at 80 and a flat list
 * of the percentages sent so far.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CompactLine } from './compact_line';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** The server takes a second, holds what it was sent, and refuses 50. */
function open() {
  const save = vi.fn(async (percent: number) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    if (percent === 50) throw new Error('refused');
    return Math.min(95, percent);
  });
  const onRefused = vi.fn();
  const line = new CompactLine({ percent: 80, save, onRefused });
  return { line, onRefused, sent: () => save.mock.calls.flat() };
}

test('only the last of several quick choices is sent, and none that changes nothing', async () => {
  const { line, sent } = open();
  // The choice at 300 ms restarts the wait, so 98 is sent at 700 ms and answered with 95 at 1700
  // ms. Choosing 95 then equals what is confirmed and sends nothing.
  line.choose(70);
  await vi.advanceTimersByTimeAsync(300);
  line.choose(98);
  expect(line.value).toBe(98);
  await vi.advanceTimersByTimeAsync(1400);
  expect([sent(), line.value]).toEqual([[98], 95]);
  line.choose(95);
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent()).toEqual([98]);
});

test('one request at a time; the newest choice follows and is not overwritten', async () => {
  const { line, sent } = open();
  // 70 is on its way from 400 to 1400 ms. The waits for 60 and 65 end within that time, so only 65
  // is left to follow.
  line.choose(70);
  await vi.advanceTimersByTimeAsync(450);
  line.choose(60);
  await vi.advanceTimersByTimeAsync(450);
  line.choose(65);
  await vi.advanceTimersByTimeAsync(520);
  expect([sent(), line.value]).toEqual([[70, 65], 65]);
});

test('a refused line goes back to the confirmed one', async () => {
  const { line, onRefused } = open();
  line.choose(50);
  await vi.advanceTimersByTimeAsync(1400);
  expect([line.value, onRefused.mock.calls.length]).toEqual([80, 1]);
});

test.each([
  ['page', 'dispose', 50],
  ['app', 'settle', 70],
] as const)(
  'leaving the %s sends what still waits, after the running request',
  async (_, leave, first) => {
    // For the page the running request is refused as well: after `dispose` a refusal must not
    // discard the 60 that waits.
    const { line, sent } = open();
    line.choose(first);
    await vi.advanceTimersByTimeAsync(450);
    line.choose(60);
    line[leave]();
    expect(sent()).toEqual([first]);
    await vi.advanceTimersByTimeAsync(1000);
    expect(sent()).toEqual([first, 60]);
  },
);
