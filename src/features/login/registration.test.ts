/*
 * Shows when a conflict over an account may end in a login instead of an error. The note of
 * accounts that were perhaps made lives in the `Registration` object, so both tries of a test go
 * through the same one.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { Registration } from './registration';

const unheard = KelvoApiError.noReply();
const taken = new KelvoApiError({ status: 409, error: '', code: 'ACCOUNT_CONFLICT' });
const member = { name: '小新', account: 'xiaoxin', password: 'secret' };

test('an account counts as made when only the word for it got lost, at once or with the next try', async () => {
  const auth = { register: vi.fn(), login: vi.fn(async () => {}) };
  const registration = new Registration(auth);
  // The first try gets no answer, notes the account and tries the login at once; that fails too,
  // and the first error comes out. The second try meets the conflict, and its login succeeds.
  auth.register.mockRejectedValueOnce(unheard).mockRejectedValue(taken);
  auth.login.mockRejectedValueOnce(unheard);
  await expect(registration.register(member)).rejects.toBe(unheard);
  await registration.register(member);
  expect(auth.login).toHaveBeenLastCalledWith('xiaoxin', 'secret');
});

test('on a silent line the member is told once, and the next try opens what was made', async () => {
  // Only `Date` is faked, so promises run as usual. The mock moves the clock by 30 seconds, past
  // the 10 that are allowed, and the login is left out.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const auth = { register: vi.fn(), login: vi.fn(async () => {}) };
  const registration = new Registration(auth);
  auth.register.mockImplementationOnce(async () => {
    vi.setSystemTime(Date.now() + 30_000);
    throw unheard;
  });
  await expect(registration.register(member)).rejects.toBe(unheard);
  expect(auth.login).not.toHaveBeenCalled();
  // The account was noted before the waiting time was looked at, so this conflict leads to the
  // login.
  auth.register.mockRejectedValue(taken);
  await registration.register(member);
  expect(auth.login).toHaveBeenCalledOnce();
});

test('nobody is let into an account that was there before', async () => {
  const auth = { register: vi.fn(), login: vi.fn(async () => {}) };
  auth.register.mockRejectedValue(taken);
  // A new object has noted no account, so the conflict is passed on as it came.
  await expect(new Registration(auth).register(member)).rejects.toBe(taken);
  expect(auth.login).not.toHaveBeenCalled();
});
