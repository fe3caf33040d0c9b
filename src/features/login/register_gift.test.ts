/*
 * Checks how gift units are written as points and when the gift is announced. Fake timers stand in
 * for the clock, so the delay can be tested to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fmtPoints, showRegisterGift } from './register_gift';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// One point is 10,000 units: 12,345 units give 1.2345, with up to four decimals and no trailing
// zeros.
test.each([
  [500_000, '50'],
  [12_345, '1.2345'],
  [10_000_000, '1,000'],
  [123_456_789, '12,345.6789'],
  [1, '0.0001'],
])('%i units are %s points', (units, points) => {
  expect(fmtPoints(units)).toBe(points);
});

test.each([
  ['a gift', async () => 2_000_000, true, ['注册赠 200 积分已到账']],
  ['no gift', async () => 0, true, []],
  ['a failed call', () => Promise.reject(new Error('no network')), true, []],
  ['a gift to someone who has left', async () => 2_000_000, false, []],
])(
  '%s is told once the app has opened, or not at all',
  async (_, fetchGiftUnits, isCurrent, told) => {
    const texts: string[] = [];
    const toast = { show: (_icon: string, text: string) => texts.push(text) };
    void showRegisterGift({ client: { fetchGiftUnits }, toast, isCurrent: () => isCurrent });
    // Nothing may show at 399 ms; the next step reaches 400. The async form also lets the promises
    // settle between timers.
    await vi.advanceTimersByTimeAsync(399);
    expect(texts).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(texts).toEqual(told);
  },
);
