/*
 * Checks the search by account and the friend request that follows it, with a client and a social
 * repository whose answers wait until a test releases them. Resolvers are kept under the account
 * and requests under the user id, so a test can let an early search finish after a later one. The
 * assertions then read `state` to see which answer counted.
 */
import { expect, test } from 'vitest';
import { type TestAnswer, testAnswer } from '../../../core/testing/test_answer';
import { UserCard } from '../../../protocol/user_card';
import { AccountSearch, accountOf } from './account_search';

/** Answers come when the test gives them, in any order. */
function searching() {
  const answers = new Map<string, (card?: UserCard) => void>();
  const requests = new Map<string, TestAnswer<boolean>>();
  const search = new AccountSearch({
    client: {
      searchUserByAccount: (account) =>
        account === 'broken'
          ? Promise.reject(new Error())
          : new Promise((resolve) => answers.set(account, resolve)),
    },
    social: {
      sendRequest: (id) => {
        const request = testAnswer<boolean>();
        requests.set(id, request);
        return request.promise;
      },
    },
  });
  // Answers between the call and the await: `search()` runs up to the client call without a pause,
  // so the resolver is already in the map when it is looked up. With `known` false the answer is
  // `undefined`, which ends as a miss.
  const find = async (account: string, known = true) => {
    const done = search.search(account);
    answers.get(accountOf(account))?.(
      known ? UserCard.fromJson({ id: `u_${account}` }) : undefined,
    );
    await done;
  };
  return { search, answers, requests, find };
}

test.each([
  ['  demo ', 'demo'],
  [' @ demo', 'demo'],
  ['@@demo', '@demo'],
  [' @ ', ''],
])('the text %j means the account %j', (text, account) => {
  expect(accountOf(text)).toBe(account);
});

test('only the last search shows, and who was found stays until then', async () => {
  const { search, answers, find } = searching();
  await find('wei');
  const slow = search.search('slow');
  expect(search.state.value).toMatchObject({ phase: 'hit', stale: true, card: { id: 'u_wei' } });
  await find('nobody', false);
  // This answer belongs to round 2, but the search for "nobody" has raised the count to 3, so it
  // is dropped.
  answers.get('slow')?.(UserCard.fromJson({ id: 'u_slow' }));
  await slow;
  expect(search.state.value).toEqual({ phase: 'miss', account: 'nobody' });
  await search.search('broken');
  expect(search.state.value.phase).toBe('failed');
});

test('who is found late does not stand under another account that the member types meanwhile', async () => {
  const { search, answers, find } = searching();
  await find('wei');
  // No search is running here, so typing another account leaves the card alone.
  search.onTyped('li');
  expect(search.state.value).toMatchObject({ phase: 'hit', card: { id: 'u_wei' } });
  for (const [typed, phase] of [
    [' @li ', 'hit'],
    ['lin', 'idle'],
  ] as const) {
    const late = search.search('li');
    search.onTyped(typed);
    answers.get('li')?.(UserCard.fromJson({ id: 'u_li' }));
    await late;
    expect(search.state.value.phase).toBe(phase);
  }
});

test('a request belongs to the one it was sent to, and can be repeated after a failure', async () => {
  const { search, requests, find } = searching();
  await find('wei');
  const toWei = search.send();
  // The first request is still on its way, so this call sends nothing.
  expect(await search.send()).toBeUndefined();
  await find('li');
  // The card on show is now from round 2. The answer for round 1 still reaches its caller but
  // leaves the new card's `request` untouched.
  requests.get('u_wei')?.resolve(true);
  expect(await toWei).toBe('accepted');
  expect(search.state.value).toMatchObject({ card: { id: 'u_li' }, request: 'none' });

  const toLi = search.send();
  requests.get('u_li')?.reject(new Error('refused'));
  await expect(toLi).rejects.toThrow('refused');
  expect(search.state.value).toMatchObject({ request: 'none' });
  const again = search.send();
  requests.get('u_li')?.resolve(false);
  expect(await again).toBe('sent');
  expect(search.state.value).toMatchObject({ request: 'sent' });
});
