/*
 * Runs AssigneeCandidates over a real paged list of two pages and a fake source of people, and
 * follows what is shown from the first page to the last. The guest must stay out until the second
 * page is in.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/notifier';
import { SteadyReads } from '../../../data/link/steady_reads';
import { ProjectPagedList } from '../../../data/project_paged_list';
import { ProjectMemberView } from '../../../protocol/project';
import { AssigneeCandidates } from './assignee_candidates';

const personOf = (id: string) => ({ id, name: id, isAgent: false, avatarUrl: undefined });

test('who is only in a conversation comes after the last page of members', async () => {
  const pages = [
    { items: [ProjectMemberView.of({ memberId: 'a', role: 'owner' })], nextCursor: 'next' },
    { items: [ProjectMemberView.of({ memberId: 'b' })], nextCursor: undefined },
  ];
  const members = new ProjectPagedList({
    reads: new SteadyReads(),
    // The first call has no cursor and gets page 0; the cursor 'next' leads to page 1, which has
    // no further cursor and so ends the list.
    fetch: async ({ cursor }) => pages[cursor ? 1 : 0] as (typeof pages)[0],
    idOf: ({ memberId }) => memberId,
  });
  const guests: string[] = [];
  // Nothing is emitted on `changes`, so the guest can only appear through the update that follows
  // this promise.
  const warmCandidates = vi.fn(async (_: string, _isCancelled: () => boolean) => {
    guests.push('guest');
  });
  const candidates = new AssigneeCandidates({
    projectId: 'p',
    members,
    people: {
      candidates: (_, known, { includeChannels }) =>
        [...known.map(({ memberId }) => memberId), ...(includeChannels ? guests : [])].map(
          personOf,
        ),
      warmCandidates,
    },
    changes: new Emitter(),
  });
  const ids = () => candidates.shown.value.map(({ id }) => id);
  const stop = candidates.start();
  await vi.waitFor(() => expect(ids()).toEqual(['a']));
  // The cursor is still 'next' here, so the conversations have not been asked.
  expect(warmCandidates).not.toHaveBeenCalled();
  await members.more();
  await vi.waitFor(() => expect(ids()).toEqual(['a', 'b', 'guest']));
  expect(warmCandidates).toHaveBeenCalledOnce();
  expect(candidates.memberOf('a')?.role).toBe('owner');
  expect(candidates.memberOf('guest')).toMatchObject({ projectId: 'p', memberType: 'user' });
  stop();
  // The callback reads a live flag, so it answers true after the stop.
  expect(warmCandidates.mock.lastCall?.[1]()).toBe(true);
});
