/*
 * Runs the card cache on fake timers against a mocked fetch, so that both the moment and the size
 * of a batch can be checked. Reads go in, time is moved on, and the lengths of the id lists passed
 * to the mock show what was asked for. The cache and the mock are built anew before each test, so
 * no queue, pause or card carries over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UserCard, UserCardsPage } from '../../protocol/user_card';
import { UserCardCache } from './user_card_cache';

let cache: UserCardCache;
let fetchCards: ReturnType<typeof vi.fn<(ids: readonly string[]) => Promise<UserCardsPage>>>;

const card = (id: string, values: Partial<UserCard> = {}) =>
  UserCard.of({ id, name: id, ...values });
/**
 * The async variant also lets promise callbacks run, so a fetch started by a timer can settle
 * before the next check.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const batches = () => fetchCards.mock.calls.map(([ids]) => ids.length);

beforeEach(() => {
  vi.useFakeTimers();
  fetchCards = vi.fn(async (ids) => {
    // Ids that start with "no" come back as missing, all others with a card.
    const missing = ids.filter((id) => id.startsWith('no'));
    const known = ids.filter((id) => !missing.includes(id));
    return UserCardsPage.of({ cards: known.map((id) => card(id)), missing });
  });
  cache = new UserCardCache(fetchCards);
});
afterEach(() => {
  vi.useRealTimers();
});

test('the cards that one screen reads are fetched together, a hundred at a time', async () => {
  for (let i = 0; i < 250; i += 1) cache.read(`u${i}`);
  // The queue is a set, so this repeat adds nothing: 250 ids are cut into 100, 100 and 50.
  cache.read('u0');
  await pass(49);
  expect(batches()).toEqual([]);
  await pass(1);
  expect(batches()).toEqual([100, 100, 50]);
  expect(cache.read('u249')?.name).toBe('u249');
});

test('who does not exist is asked for once, until something is heard of them', async () => {
  cache.read('nobody');
  await pass(50);
  cache.read('nobody');
  await pass(50);
  expect(batches()).toEqual([1]);
  cache.invalidate('nobody');
  cache.read('nobody');
  await pass(50);
  expect(batches()).toEqual([1, 1]);
});

test('failures put the next try off, longer and longer', async () => {
  fetchCards.mockRejectedValue(new Error('offline'));
  cache.read('ann');
  await pass(50);
  // The pause doubles from one second with each failed batch; the sixth would be 32 seconds but is
  // held at 30.
  for (const seconds of [1, 2, 4, 8, 16, 30, 30]) {
    const before = batches().length;
    await pass(seconds * 1000 - 1);
    expect(batches()).toHaveLength(before);
    await pass(1);
    expect(batches()).toHaveLength(before + 1);
  }
});

test('a queue that others emptied during a pause does not stop the fetching for good', async () => {
  fetchCards.mockRejectedValueOnce(new Error('offline'));
  cache.read('ann');
  await pass(50);
  // This empties the queue but leaves the timer running. It then fires with nothing to send and
  // must still reset itself, or bob's read could start no new one. Bob waits a full second, as
  // only a successful batch ends the longer pause.
  cache.writeAll([card('ann')]);
  await pass(1000);
  cache.read('bob');
  await pass(1000);
  expect(cache.peek('bob')).toBeDefined();
});

test('a card that changes while it is on its way is fetched again when it is next read', async () => {
  let answer: (page: UserCardsPage) => void = () => {};
  fetchCards.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  cache.read('ann');
  await pass(50);
  // No card is held yet, so this only marks the pending request as outdated. Its answer is stored
  // but stays stale, and the next read asks again.
  cache.applyUserUpdated({ id: 'ann', displayName: 'Anna', avatar: undefined });
  answer(UserCardsPage.of({ cards: [card('ann', { name: 'Old' })] }));
  await pass(50);
  expect(batches()).toEqual([1]);
  cache.read('ann');
  await pass(50);
  expect(batches()).toEqual([1, 1]);
  cache.read('ann');
  await pass(50);
  expect(batches()).toEqual([1, 1]);
});

test("a user's new name and picture show at once", () => {
  const told: string[] = [];
  cache.changes.listen((ids) => told.push([...ids].join()));
  cache.writeAll([card('ann', { account: 'a@b', remark: 'Sis', avatar: 'old' }), card('bob')]);
  cache.applyUserUpdated({ id: 'ann', displayName: 'Anna', avatar: undefined });
  // Bob's name and picture stay the same, so nobody is told.
  cache.applyUserUpdated({ id: 'bob', displayName: 'bob', avatar: undefined });
  const anna = card('ann', { account: 'a@b', remark: 'Sis', name: 'Anna' });
  expect(cache.peek('ann')).toEqual(anna);
  expect(told).toEqual(['ann']);
});

test('of more than 2,000 cards, those read longest ago go', () => {
  cache.writeAll(Array.from({ length: 2000 }, (_, i) => card(`u${i}`)));
  // The read moves u0 to the recent end, which leaves u1 as the oldest when card 2,001 arrives.
  cache.read('u0');
  cache.writeAll([card('new')]);
  expect([cache.peek('u0'), cache.peek('u1')]).toEqual([card('u0'), undefined]);
});

test('in the background nothing is fetched; it is made up for later', async () => {
  cache.read('ann');
  cache.setBackground(true);
  cache.read('bob');
  await pass(9999);
  expect(batches()).toEqual([]);
  cache.setBackground(false);
  await pass(50);
  expect(batches()).toEqual([2]);
});

test('what began under one sign-in never touches the next', async () => {
  cache.read('ann');
  // The synchronous variant leaves ann's answer pending, so the clearing meets one card in flight
  // and one in the queue.
  vi.advanceTimersByTime(50);
  cache.read('bob');
  cache.clear();
  await pass(9999);
  expect(batches()).toEqual([1]);
  expect(cache.peek('ann')).toBeUndefined();
});
