/*
 * Makes three calls under one sign-in, settles one before and two after the sign-in object is
 * replaced, and expects the first answer alone to arrive, along with that of a call made
 * afterwards.
 */
import { expect, test, vi } from 'vitest';
import { type TestAnswer, testAnswer } from '../../core/testing/test_answer';
import { signInAnswers } from './sign_in_answers';

test('answers and failures that come after the sign-out never arrive', async () => {
  let signIn = {};
  const answers: TestAnswer<string>[] = [];
  const ask = () => {
    const answer = testAnswer<string>();
    answers.push(answer);
    return answer.promise;
  };
  const client = signInAnswers({ ask }, () => signIn);
  const heard = vi.fn();
  for (let i = 0; i < 3; i++) client.ask().then(heard, heard);
  answers[0]?.resolve('in time');
  await new Promise((resolve) => setTimeout(resolve));
  // Sign-ins are compared by identity, so a new empty object is already another one.
  signIn = {};
  answers[1]?.resolve('late');
  answers[2]?.reject(new Error('late'));
  client.ask().then(heard, heard);
  answers[3]?.resolve('for the next member');
  await new Promise((resolve) => setTimeout(resolve));
  expect(heard.mock.calls).toEqual([['in time'], ['for the next member']]);
});
