/*
 * Leads a PinFlow through its three kinds by calling fill as a PIN panel would, with a stub for
 * the lock. Each call answers with an outcome for the digits, while the step and the problem are
 * read from the flow's state, and what came of it all from the calls of close. The fills must be
 * awaited in turn, since each is judged by the step the one before has left.
 */
import { expect, test, vi } from 'vitest';
import type { AppLock } from '../../../data/app_lock/app_lock';
import type { AppLockVerify } from '../../../data/app_lock/app_lock_state';
import { type AppLockPinFlow, PinFlow } from './pin_flow';

function start(kind: AppLockPinFlow, verdict?: AppLockVerify) {
  // Only 1111 is right unless a fixed verdict is given. Nothing lowers attemptsLeft, so a wrong
  // PIN reports 3 each time. With enabled false, the flow would close even after a right PIN.
  const lock = {
    value: { enabled: true, attemptsLeft: 3 } as AppLock['value'],
    verifyPin: async (pin: string) => verdict ?? (pin === '1111' ? 'ok' : 'wrong'),
    changePin: vi.fn(async (): Promise<AppLockVerify> => 'ok'),
  };
  const close = vi.fn();
  return { flow: new PinFlow(kind, lock, close), lock, close };
}

test('a new PIN is entered twice; a slip leads back to the first time', async () => {
  const { flow, close } = start('create');
  expect(await flow.fill('2222')).toBe('next');
  expect(await flow.fill('2223')).toBe('reject');
  // A mismatch also forgets the first entry. That is why the 2223 just rejected has to be entered
  // twice more before it is accepted.
  expect(flow.state.value).toEqual({ step: 0, back: true, problem: 'mismatch' });
  expect(await flow.fill('2223')).toBe('next');
  expect(flow.state.value).toEqual({ step: 1, back: false });
  expect(await flow.fill('2223')).toBe('accept');
  expect(close.mock.calls).toEqual([['2223']]);
});

test('a change begins with the old PIN, which is not asked for again', async () => {
  const { flow, lock, close } = start('change');
  expect(await flow.fill('1112')).toBe('reject');
  expect(flow.state.value).toEqual({ step: 0, back: false, problem: { attemptsLeft: 3 } });
  expect(await flow.fill('1111')).toBe('next');
  await flow.fill('2222');
  expect(await flow.fill('3333')).toBe('reject');
  // In a change, step 0 is the old PIN, so a mismatch at step 2 goes back to 1 and the proved 1111
  // is kept for changePin.
  expect(flow.state.value.step).toBe(1);
  await flow.fill('3333');
  expect(await flow.fill('3333')).toBe('accept');
  expect(lock.changePin).toHaveBeenCalledWith('1111', '3333');
  expect(close.mock.calls).toEqual([['3333']]);
});

test('the last wrong PIN, and a change that is refused, end with nothing', async () => {
  const exhausted = start('verify', 'exhausted');
  expect(await exhausted.flow.fill('0000')).toBe('accept');
  // Here close is called with no argument at all, below with an explicit undefined; the recorded
  // calls differ, though both mean that there is no PIN.
  expect(exhausted.close.mock.calls).toEqual([[]]);

  const refused = start('change');
  refused.lock.changePin.mockResolvedValue('wrong');
  for (const pin of ['1111', '2222', '2222']) await refused.flow.fill(pin);
  expect(refused.close.mock.calls).toEqual([[undefined]]);
});
