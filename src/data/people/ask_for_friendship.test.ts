import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { askForFriendship } from './ask_for_friendship';

const lost = KelvoApiError.noReply();
const refusal = (code: string) => new KelvoApiError({ status: 409, error: '', code });

test.each([
  ['waits for an answer', [lost, refusal('DUPLICATE_PENDING')], false],
  ['was granted at once', [lost, refusal('ALREADY_FRIENDS')], true],
  ['never reached the server', [lost, true], true],
  ['cannot be sent', [lost, lost], lost],
  ['is refused', [refusal('DUPLICATE_PENDING')], refusal('DUPLICATE_PENDING')],
])('a request that %s is told as such', async (_, answers, told) => {
  const createFriendRequest = vi.fn(async () => {
    const answer = answers[createFriendRequest.mock.calls.length - 1];
    if (answer instanceof Error) throw answer;
    return answer === true;
  });
  const asking = askForFriendship({ createFriendRequest }, 'me', 'you');
  await (told instanceof Error
    ? expect(asking).rejects.toEqual(told)
    : expect(asking).resolves.toBe(told));
  expect(createFriendRequest).toHaveBeenCalledTimes(answers.length);
});
