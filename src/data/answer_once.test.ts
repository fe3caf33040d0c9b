/*
 * Pins down what callers learn when a call fails, above all when nobody knows what became of it.
 * Rejected promises play the call and small functions play the second look at the server, with
 * fake timers for a look that gets no reply.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { KelvoApiError } from '../core/kelvo_api_error';
import { answerOnce, answerOrRead } from './answer_once';

const lost = KelvoApiError.noReply();
const refused = new KelvoApiError({ status: 409, error: '' });

test.each([
  ['was refused', refused, async () => false, refused],
  ['is still to do', lost, async () => true, lost],
  ['may still be to do', lost, () => Promise.reject(refused), lost],
])('what %s fails with the first error', async (_, error, isStillToDo, told) => {
  await expect(answerOnce(Promise.reject(error), isStillToDo)).rejects.toBe(told);
});

test('what the server has done counts, also without its answer', async () => {
  const isStillToDo = vi.fn(async () => false);
  expect(await answerOnce(Promise.resolve('done'), isStillToDo)).toBe('done');
  expect(isStillToDo).not.toHaveBeenCalled();
  // False means no longer to do, so the lost answer becomes undefined instead of an error.
  expect(await answerOnce(Promise.reject(lost), isStillToDo)).toBeUndefined();
});

test('on a line that stays silent, the member is told without waiting for a second answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const silence = () => new Promise<never>(() => {});
  const told = vi.fn();
  answerOnce(Promise.reject(lost), silence).catch(told);
  answerOrRead(Promise.reject(lost), silence, () => true).catch(told);
  // Ten seconds equals `longestLook`, so both looks give up here.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(told.mock.calls).toEqual([[lost], [lost]]);
});
