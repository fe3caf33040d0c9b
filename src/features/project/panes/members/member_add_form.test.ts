/*
 * Exercises MemberAddForm with small fake setups, and findCandidates with a fake client. The clock
 * is faked, so the typing pause and slow answers pass only when a test advances the time. formOf
 * fills in harmless defaults, and each test overrides the calls it wants to watch.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Person } from '../../../../widgets/chat_row/person_avatar';
import { MemberAddForm, type MemberAddSetup } from './member_add_form';
import { findCandidates } from './member_candidates';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const people = (...ids: string[]): Person[] => ids.map((id) => ({ id, name: id, isAgent: false }));

function formOf(setup: Partial<MemberAddSetup>): MemberAddForm {
  return new MemberAddForm({
    existing: [],
    candidates: async () => people('a', 'b', 'c'),
    add: async () => {},
    failTextOf: () => '没能添加',
    ...setup,
  });
}

test('a pause in the typing sends one search; those on screen stay until its answer, and when it fails', async () => {
  // The answer carries the query as its id, which shows which search filled the list.
  const candidates = vi.fn(async (query: string) => people(query || 'all'));
  const form = formOf({ candidates });
  await form.load();
  form.type('林');
  await vi.advanceTimersByTimeAsync(200);
  form.type('林见 ');
  // The second typing has cleared the first timer, so 499 ms after the first one there is still
  // only the call made by load.
  await vi.advanceTimersByTimeAsync(299);
  expect(candidates).toHaveBeenCalledTimes(1);
  expect(form.found.value).toEqual(people('all'));
  await vi.advanceTimersByTimeAsync(1);
  expect(form.found.value).toEqual(people('林见'));
  // Trimmed, this equals the current query, so no timer starts. The three calls are those for the
  // empty query, 林见 and 周.
  form.type('林见');
  candidates.mockRejectedValue(new Error());
  form.type('周');
  await vi.advanceTimersByTimeAsync(300);
  expect(candidates).toHaveBeenCalledTimes(3);
  expect(form.found.value).toEqual(people('林见'));
  // load empties the list first, so the same failure now has nothing to keep and shows as
  // 'failed'.
  await form.load();
  expect(form.found.value).toBe('failed');
});

test('the first failure ends it: whoever was added stays so, the others can be tried again', async () => {
  const add = vi.fn(async (id: string) => {
    if (id === 'b') throw new Error();
  });
  const form = formOf({ add });
  await form.load();
  for (const id of ['c', 'b', 'a']) form.toggle(id);
  const submitting = form.submit();
  // submit has set busy before its first await, so this toggle is ignored and 'a' stays picked.
  form.toggle('a');
  expect(await submitting).toBeUndefined();
  // The ids go out in the order of picking; after 'b' fails, 'a' is not tried.
  expect(add.mock.calls.flat()).toEqual(['c', 'b']);
  expect([...form.existing.value]).toEqual(['c']);
  expect(form.selected.value).toEqual(['b', 'a']);
  expect(form.error.value).toBe('没能添加');
  add.mockResolvedValue(undefined);
  // Only 'b' and 'a' are left to add, as 'c' has moved to the existing ones.
  expect(await form.submit()).toBe(2);
});

test('the server tells who is in the project already, in portions; whoever was picked is no longer', async () => {
  const all = Array.from({ length: 120 }, (_, i) => `m${i}`);
  const sizes: number[] = [];
  const form = formOf({
    existing: ['m0'],
    candidates: async () => people(...all),
    inProject: async (ids) => {
      sizes.push(ids.length);
      // The first portion, m1 to m50, fails and may therefore be asked about again later.
      if (sizes.length === 1) throw new Error();
      // The delay keeps the answer about m119 away until it has been picked, so the answer has to
      // remove it from the selection.
      await new Promise((resolve) => setTimeout(resolve, 10));
      return ids.filter((id) => id === 'm119');
    },
  });
  await form.load();
  form.toggle('m119');
  form.toggle('m0');
  form.toggle('m1');
  await vi.advanceTimersByTimeAsync(100);
  // m0 is known from the start, which leaves 119 of the 120 to ask about.
  expect(sizes).toEqual([50, 50, 19]);
  expect(form.selected.value).toEqual(['m1']);
  // Those that nothing is known of.
  await form.load();
  await vi.advanceTimersByTimeAsync(100);
  // The second load asks only about the 50 of the failed portion.
  expect(sizes).toEqual([50, 50, 19, 50]);
});

test('candidates are told once, under the own name for them; only friends are indispensable', async () => {
  const friend = { id: 'f', name: '周宁', remark: '老周', memberType: 'human' };
  const client = {
    fetchMyAgentsPage: vi.fn(async () => ({
      agents: [
        { id: 'agent_1', name: '阿启', status: 'active' },
        { id: 'agent_2', name: '旧', status: 'deleted' },
      ],
    })),
    fetchFriendsPage: vi.fn(async () => ({
      friends: [friend, { ...friend, id: 'x', deactivated: true }],
    })),
    fetchOrgMembersPage: vi.fn(async (orgId: string) => {
      // This failure and that of ensureLoaded below must not spoil the result.
      if (orgId === 'broken') throw new Error();
      // 'f' is already there as a friend and 'me' is the member's own id, so only 'o' is added
      // from here.
      const ids = ['f', 'me', 'o'];
      return { members: ids.map((userId) => ({ userId, name: userId, memberType: 'human' })) };
    }),
  };
  const contacts = {
    ensureLoaded: async () => {
      throw new Error();
    },
    orgs: [{ id: 'broken' }, { id: 'org' }],
  };
  const sources = {
    client,
    contacts,
    myAgents: { guides: [] },
    memberId: 'me',
  } as unknown as Parameters<typeof findCandidates>[0];
  const found = await findCandidates(sources, '');
  // The deleted agent and the deactivated friend are left out, and the remark wins over the
  // friend's name.
  expect(found.map(({ id, name }) => `${id} ${name}`)).toEqual(['agent_1 阿启', 'f 老周', 'o o']);
  expect(client.fetchMyAgentsPage).toHaveBeenCalledWith({ q: undefined, limit: 50 });
  client.fetchFriendsPage.mockRejectedValue(new Error());
  await expect(findCandidates(sources, '')).rejects.toThrow();
});
