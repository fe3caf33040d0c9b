/*
 * Lets two searches for a chat overlap, with fake timers and answers that the test settles by
 * hand, so the order of events is fixed.
 */
import { expect, test, vi } from 'vitest';
import { type TestAnswer, testAnswer } from '../../../core/testing/test_answer';
import { ContactsChatOpener } from './contacts_chat_opener';

test('of two contacts that are tapped, the last one opens, and a slow one shows', async () => {
  vi.useFakeTimers();
  const answers = new Map<string, TestAnswer<string>>();
  const opener = new ContactsChatOpener({
    currentMemberId: () => 'me',
    contacts: {
      openDm: (id) => {
        const answer = testAnswer<string>();
        answers.set(id, answer);
        return answer.promise;
      },
    },
  });
  expect(await opener.find('me')).toBeUndefined();

  const wei = opener.find('wei');
  // One millisecond short of the 200 after which an opening shows.
  vi.advanceTimersByTime(199);
  expect(opener.opening.value).toBeUndefined();
  vi.advanceTimersByTime(1);
  expect(opener.opening.value).toBe('wei');

  const li = opener.find('li');
  vi.advanceTimersByTime(200);
  // The refusal comes after `li` was asked for, so it ends as undefined instead of an error, and
  // `li` stays shown as opening.
  answers.get('wei')?.reject(new Error('refused'));
  expect(await wei).toBeUndefined();
  expect(opener.opening.value).toBe('li');
  answers.get('li')?.resolve('dm_li');
  expect(await li).toBe('dm_li');
  vi.advanceTimersByTime(1000);
  expect(opener.opening.value).toBeUndefined();
  // `me` is missing, because the member's own id returns before any request is made.
  expect([...answers.keys()]).toEqual(['wei', 'li']);
  vi.useRealTimers();
});
