/*
 * Drives a PinEntry through its timers with a fake clock: 100 ms from the fourth digit to the
 * judging, and 240 ms in which wrong digits stay visible. The judge is a stub with one fixed
 * outcome, so each test follows a single path through the entry. Time is advanced with the async
 * variant, which also lets the promise of the judge settle before the state is looked at.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AppLockPinOutcome, PinEntry } from './pin_entry';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * An Error as outcome is thrown inside the async function, so the entry meets it as a rejected
 * promise.
 */
function open(outcome: AppLockPinOutcome | Error) {
  const judge = vi.fn(async (_pin: string) => {
    if (outcome instanceof Error) throw outcome;
    return outcome;
  });
  const entry = new PinEntry(judge);
  const type = (digits: string) => {
    for (const digit of digits) entry.press(digit);
  };
  return { entry, judge, type };
}

test('four digits are judged once; what is pressed meanwhile is lost', async () => {
  const { entry, judge, type } = open('accept');
  // "12" less one digit is "1"; 3, 4 and 5 fill it to "1345". From there the phase is busy, so the
  // 6, the second delete and the later 9 change nothing.
  type('12');
  entry.delete();
  type('3456');
  entry.delete();
  await vi.advanceTimersByTimeAsync(99);
  expect(judge).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  type('9');
  expect(judge.mock.calls).toEqual([['1345']]);
  expect(entry.state.value).toMatchObject({ entered: '1345', phase: 'busy' });
});

test('wrong digits are shown for a moment, which the next digit cuts short', async () => {
  const { entry, type } = open('reject');
  type('1234');
  await vi.advanceTimersByTimeAsync(100);
  expect(entry.state.value).toMatchObject({ entered: '1234', phase: 'rejected', rejections: 1 });
  // While wrong digits are shown, deleting does nothing; only a new digit replaces them.
  entry.delete();
  type('5');
  // Longer than the 240 ms: had the 5 not cancelled the pending timer, it would be wiped here.
  await vi.advanceTimersByTimeAsync(1000);
  expect(entry.state.value).toMatchObject({ entered: '5', phase: 'open' });
  type('678');
  await vi.advanceTimersByTimeAsync(100 + 240);
  expect(entry.state.value).toMatchObject({ entered: '', phase: 'open', rejections: 2 });
});

test.each(['next', new Error('no storage')] as const)('%s: the member goes on', async (outcome) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { entry, type } = open(outcome);
  type('1234');
  await vi.advanceTimersByTimeAsync(100);
  expect(entry.state.value).toMatchObject({ entered: '', phase: 'open' });
});
