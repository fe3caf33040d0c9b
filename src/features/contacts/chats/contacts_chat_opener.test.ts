import { expect, test, vi } from 'vitest';
import { type TestAnswer, testAnswer } from '../../../core/testing/test_answer';
import { ContactsChatOpener } from './contacts_chat_opener';

test('one chat is opened at a time, and a slow one shows', async () => {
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
  vi.advanceTimersByTime(199);
  expect(opener.opening.value).toBeUndefined();
  vi.advanceTimersByTime(1);
  expect(opener.opening.value).toBe('wei');
  expect(await opener.find('li')).toBeUndefined();
  answers.get('wei')?.reject(new Error('refused'));
  await expect(wei).rejects.toThrow('refused');
  expect(opener.opening.value).toBeUndefined();

  const li = opener.find('li');
  answers.get('li')?.resolve('dm_li');
  expect(await li).toBe('dm_li');
  vi.advanceTimersByTime(1000);
  expect(opener.opening.value).toBeUndefined();
  expect([...answers.keys()]).toEqual(['wei', 'li']);
  vi.useRealTimers();
});
