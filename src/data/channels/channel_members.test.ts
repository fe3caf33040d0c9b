/*
 * Checks the member directory and the search built on it against a fake client, with fake timers
 * in place of real waiting. Members, lists and agents come in through the directory, which tells
 * its listeners by channel id; those ids gather in told. The search tests use the same directory,
 * so a query passes from the search through the directory to the fetchPage mock. State is made
 * afresh before each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ChannelMemberLite } from '../../protocol/channel_member';
import { SteadyReads } from '../link/steady_reads';
import { type ChannelMemberClient, ChannelMemberDirectory } from './channel_member_directory';
import { ChannelMemberSearch } from './channel_member_search';
import { KnownMembers } from './known_members';

const member = (id: string, values: Partial<ChannelMemberLite> = {}) =>
  ChannelMemberLite.of({ id, name: id, ...values });
const page = (...ids: string[]) => ({ items: ids.map((id) => member(id)), nextCursor: undefined });

let fetchPage: ReturnType<typeof vi.fn<ChannelMemberClient['fetchChannelMemberPage']>>;
let fetchAgents: ReturnType<typeof vi.fn<ChannelMemberClient['fetchChannelAgents']>>;
let directory: ChannelMemberDirectory;
let memberId: string | undefined;
let told: string[];

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  memberId = 'me';
  told = [];
  // A query q answers with q1 and q2, and no query with ann and bob, so the ids alone show which
  // request filled a list.
  fetchPage = vi.fn(async (_, { q }) => page(...(q ? [`${q}1`, `${q}2`] : ['ann', 'bob'])));
  fetchAgents = vi.fn(async () => page('bot'));
  directory = new ChannelMemberDirectory({
    known: new KnownMembers(),
    reads: new SteadyReads(),
    client: { fetchChannelMemberPage: fetchPage, fetchChannelAgents: fetchAgents },
    currentMemberId: () => memberId,
  });
  directory.changes.listen((id) => told.push(id));
});
afterEach(() => {
  vi.useRealTimers();
});

describe('the directory', () => {
  test('lets go the list that was used longest ago and that nobody sees', () => {
    const first = directory.pagesOf('c0');
    first.listen(() => {});
    const second = directory.pagesOf('c1');
    // Lists for c0 to c30 are 31, more than the directory keeps. c0 is the oldest but has a
    // listener, so c1 goes in its place.
    for (let i = 2; i <= 30; i += 1) directory.pagesOf(`c${i}`);
    expect(directory.pagesOf('c0')).toBe(first);
    expect(directory.pagesOf('c1')).not.toBe(second);
  });

  test('remembers the last 500 members of a channel', async () => {
    const ids = Array.from({ length: 600 }, (_, i) => `u${i}`);
    // Members u0 to u599 arrive at once; the last 500 begin at u100, which makes u99 the newest
    // one forgotten.
    fetchPage.mockResolvedValueOnce(page(...ids));
    await directory.search('c', { q: 'u' });
    expect(directory.knownOf('c')).toHaveLength(500);
    expect(directory.memberOf('c', 'u99')).toBeUndefined();
    expect(directory.memberOf('c', 'u100')).toBeDefined();
  });

  test('shows an empty list to who may not see the members, and other failures as such', async () => {
    // Used up in order: the 403 meets closed and the lost reply meets broken, so the two loads
    // must run one after the other.
    fetchPage.mockRejectedValueOnce(new KelvoApiError({ status: 403, error: 'no' }));
    fetchPage.mockRejectedValueOnce(KelvoApiError.noReply());
    await directory.pagesOf('closed').ensure();
    await directory.pagesOf('broken').ensure();
    expect(directory.pagesOf('closed')).toMatchObject({ loaded: true, items: [] });
    expect(directory.pagesOf('broken')).toMatchObject({ loaded: false });
  });

  test("a user's new name and picture reach every list that shows them", async () => {
    await directory.pagesOf('c').ensure();
    await directory.search('d', {});
    told = [];
    directory.applyUserUpdated({ id: 'ann', displayName: 'Anna', avatar: undefined });
    // Bob's update holds no name and no picture, so nothing of his changes, and c and d are told
    // once each, for Ann.
    directory.applyUserUpdated({ id: 'bob', displayName: undefined, avatar: undefined });
    expect(told).toEqual(['c', 'd']);
    expect(directory.loadedOf('c').map(({ name }) => name)).toEqual(['Anna', 'bob']);
    expect(directory.memberOf('d', 'ann')?.name).toBe('Anna');
  });

  test('reads the agents once for all, and again after a change of members', async () => {
    const [first, second] = [directory.ensureAgents('c'), directory.ensureAgents('c')];
    expect(await first).toEqual(await second);
    await directory.ensureAgents('c');
    expect(fetchAgents).toHaveBeenCalledOnce();

    const late = directory.ensureAgents('d');
    // Must come before the await: the request for d is then still open, and its answer gets
    // dropped on arrival.
    directory.invalidate('d');
    await late;
    // That answer may still have been without the newcomer.
    expect(directory.agentsOf('d')).toBeUndefined();
    expect(told).toEqual(['c', 'd']);
  });

  test('what began under one sign-in never touches the next', async () => {
    const asked = [
      directory.ensureAgents('c'),
      directory.lookup('c', 'ann'),
      directory.pagesOf('c').ensure(),
    ];
    directory.clearOnLogout();
    memberId = undefined;
    await Promise.all(asked);
    expect(directory.agentsOf('c')).toBeUndefined();
    expect(directory.knownOf('c')).toEqual([]);
    // The mock would still answer with bot; the empty list comes from having no signed-in member.
    expect(await directory.ensureAgents('c')).toEqual([]);
  });
});

describe('a search', () => {
  let search: ChannelMemberSearch;
  const found = () => search.items.map(({ id }) => id);
  const queries = () => fetchPage.mock.calls.map(([, request]) => request.q);

  beforeEach(() => {
    search = new ChannelMemberSearch(directory, 'c');
  });

  test('waits for a pause in typing; an empty one does not', async () => {
    // The pause starts over with each text, and the space is cut from the end, so one request for
    // ann goes out at 150 ms.
    for (const text of ['a', 'an', 'ann ']) search.ask(text);
    await pass(149);
    expect(fetchPage).not.toHaveBeenCalled();
    await pass(1);
    expect([queries(), found()]).toEqual([['ann'], ['ann1', 'ann2']]);
    search.ask('');
    await pass(0);
    expect([queries(), found()]).toEqual([
      ['ann', undefined],
      ['ann', 'bob'],
    ]);
  });

  test('shows the last query only, and cuts the one before short', async () => {
    let answer: (members: ReturnType<typeof page>) => void = () => {};
    fetchPage.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = resolve;
      }),
    );
    search.ask('a');
    await pass(150);
    search.ask('b');
    expect(fetchPage.mock.calls[0]?.[1].signal?.aborted).toBe(true);
    await pass(150);
    // The request for a resolves only now, after b has its results, and must not put late in their
    // place.
    answer(page('late'));
    await pass(0);
    expect(found()).toEqual(['b1', 'b2']);
  });

  test('that fails keeps the results before it', async () => {
    search.ask('a');
    await pass(150);
    fetchPage.mockRejectedValueOnce(KelvoApiError.noReply());
    search.ask('b');
    expect(search.settled).toBe(false);
    await pass(150);
    // items still holds the results for a, while found is empty because the query b has none of
    // its own.
    expect([search.settled, found()]).toEqual([true, ['a1', 'a2']]);
    expect([search.failed, search.found]).toEqual([true, []]);
    search.retry();
    await pass(150);
    expect([search.failed, found()]).toEqual([false, ['b1', 'b2']]);
  });

  test('leaves the shared list to others when it ends', async () => {
    search.ask('');
    await pass(0);
    search.dispose();
    await directory.pagesOf('c').refresh();
    // One call for the empty query and one for the refresh, which shows that the list still works
    // after the search ended.
    expect(fetchPage).toHaveBeenCalledTimes(2);
  });
});
