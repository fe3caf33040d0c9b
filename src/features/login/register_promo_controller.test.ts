/*
 * Drives the controller on a fake clock against a mocked `ask`, whose delay and answers each test
 * picks. The tests start a check, move the clock and then read `value`, the result of `passes()`
 * and the number of calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { RegisterPromoController } from './register_promo_controller';

// The clock has to be faked before a test starts a check, since both the controller and the mocked
// answer call `setTimeout`.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const refused = (code: string) => new KelvoApiError({ status: 400, error: '', code });

/** A server that answers each code after a while. */
function promoWith(answers: Record<string, string | Error>, ms = 0) {
  // An Error among the answers is thrown after the delay, so one table can describe answers and
  // failed calls alike.
  const ask = vi.fn(async (code: string) => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    const answer = answers[code] ?? '';
    if (answer instanceof Error) throw answer;
    return answer;
  });
  return { promo: new RegisterPromoController(ask), ask };
}

// The last column is what `passes()` gives. An unknown word and a missing reply both leave the
// verdict undefined, which is no refusal, so the registration may go on.
test.each([
  ['valid', 'valid', true],
  ['disabled', 'disabled', false],
  [refused('PROMO_CODE_INVALID'), 'invalid', false],
  [refused('PROMO_RATE_LIMITED'), 'limited', false],
  ['something new', undefined, true],
  [KelvoApiError.noReply(), undefined, true],
])('the answer %s gives the verdict %s', async (answer, verdict, passes) => {
  const { promo, ask } = promoWith({ KELVO: answer });
  promo.edit(' kelvo ');
  // Not awaited yet: the promise depends on timers that move only when the next line runs them, so
  // waiting here would hang.
  const passed = promo.passes();
  await vi.runAllTimersAsync();
  expect([await passed, promo.value]).toEqual([passes, verdict]);
  expect(ask).toHaveBeenCalledWith('KELVO');
});

test('it shows that it waits only when that takes longer than a moment', async () => {
  const { promo } = promoWith({ QUICK: 'valid', SLOW: 'valid' }, 150);
  // Had the timer for `checking` fired, that would stand first in this list. The answer at 150 ms
  // clears it in time; the one at 250 ms below does not, so `checking` shows by 200.
  const seen: unknown[] = [];
  promo.listen((verdict) => seen.push(verdict));
  promo.edit('quick');
  void promo.check();
  await vi.runAllTimersAsync();
  expect(seen).toEqual(['valid']);

  const slow = promoWith({ SLOW: 'valid' }, 250).promo;
  slow.edit('slow');
  void slow.check();
  await vi.advanceTimersByTimeAsync(200);
  expect(slow.value).toBe('checking');
  await vi.runAllTimersAsync();
  expect(slow.value).toBe('valid');
});

test('an edit withdraws the verdict, also one that is still on its way', async () => {
  const { promo } = promoWith({ OLD: 'valid', NEW: 'disabled' }, 300);
  promo.edit('old');
  void promo.check();
  // The answer for OLD is still 50 ms away. The edit removes its check, so when it arrives at 300
  // it is no longer the current one and is dropped.
  await vi.advanceTimersByTimeAsync(250);
  promo.edit('new');
  expect(promo.value).toBeUndefined();
  await vi.runAllTimersAsync();
  expect(promo.value).toBeUndefined();
  void promo.check();
  await vi.runAllTimersAsync();
  expect(promo.value).toBe('disabled');
});

test('a code is asked about once, but again on sending when the server had put it off', async () => {
  const answers = { KELVO: refused('PROMO_RATE_LIMITED') as Error | string };
  const { promo, ask } = promoWith(answers);
  promo.edit('kelvo');
  // The second round finds a check for the same code and gets its promise back, which leaves the
  // count at 1.
  for (let blur = 0; blur < 2; blur++) {
    void promo.check();
    await vi.runAllTimersAsync();
  }
  expect([promo.value, ask.mock.calls.length]).toEqual(['limited', 1]);

  // `passes()` drops `limited` along with its check, so the second question is asked. The `valid`
  // that comes back is kept, and the last call asks nothing.
  answers.KELVO = 'valid';
  const passes = promo.passes();
  await vi.runAllTimersAsync();
  expect([await passes, promo.value, ask.mock.calls.length]).toEqual([true, 'valid', 2]);
  await promo.passes();
  expect(ask).toHaveBeenCalledTimes(2);
});

test('on a silent line the registration does not wait for the verdict', async () => {
  const { promo } = promoWith({ KELVO: 'valid' }, 30_000);
  promo.edit('kelvo');
  const passed = vi.fn();
  void promo.passes().then(passed);
  // After 5 of the 30 seconds the controller stops waiting. Its value is then still `checking`,
  // which does not count as a refusal.
  await vi.advanceTimersByTimeAsync(5000);
  expect(passed).toHaveBeenCalledWith(true);
});

test('a code that the registration itself refused stays refused until it is edited', async () => {
  const { promo, ask } = promoWith({ KELVO: 'valid' });
  promo.edit('kelvo');
  // The refusal is stored as a finished check of the current code, so `passes()` finds it and asks
  // nothing. Emptying the field removes both, and without a code there is nothing to check.
  promo.reject('disabled');
  expect(await promo.passes()).toBe(false);
  expect(ask).not.toHaveBeenCalled();
  promo.edit('');
  expect(await promo.passes()).toBe(true);
});
