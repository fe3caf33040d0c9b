/*
 * Checks how an organisation's members are read department by department, and how such walks are
 * kept between visits, against an in-memory tree in place of a server. Each test that reads nodes
 * sets `tree`, drives a walk through `client` and compares the result with the sections shown or
 * the requests in `asked`. The hook before each test resets the other shared variables, but not
 * `tree`. Because `more` returns no promise, tests await `settled` after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OrgNodeRow, OrgNodesPage, OrgSummaryLite } from '../../protocol/organisation';
import { OrgMemberWalk, type OrgNodeClient } from './org_member_walk';
import { OrgWalks } from './org_walks';

/** The nodes directly under each department; the top is "". Capital letters are departments. */
let tree: Record<string, string[]>;
/**
 * One entry per request, as parent and limit, such as "A 50"; the cursor is left out, and requests
 * that fail are recorded too.
 */
let asked: string[];
let failing: boolean;
/** Nodes that a page holds at most, whatever is asked for. */
let pageLength: number;

const client: OrgNodeClient = {
  fetchOrgNodes: async (_, { parentId = '', cursor, limit }) => {
    asked.push(`${parentId || 'top'} ${limit}`);
    if (failing) throw new Error('offline');
    const all = tree[parentId] ?? [];
    // The cursor is the index of the next node: three nodes at two a page give "2" first, then
    // none.
    const start = Number(cursor ?? 0);
    const end = start + Math.min(limit, pageLength);
    return OrgNodesPage.of({
      nodes: all.slice(start, end).map((id) =>
        OrgNodeRow.of({
          id,
          name: id,
          nodeType: id === id.toUpperCase() ? 'dept' : 'member',
          directHumans: tree[id]?.length,
        }),
      ),
      nextCursor: end < all.length ? String(end) : undefined,
    });
  },
};

/**
 * A timer runs only after the pending promise callbacks, so a whole chain of in-memory answers is
 * through by then; it needs real timers.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const shape = (walk: OrgMemberWalk) =>
  walk.sections.map(({ name, rows }) => `${name}: ${rows.map((row) => row.id)}`);
/**
 * Only for reads that succeed: after a failure `more` does nothing and `done` stays false, so the
 * loop would not end.
 */
const walkAll = async (walk: OrgMemberWalk) => {
  await walk.refresh();
  while (!walk.done) {
    walk.more();
    await settled();
  }
};

beforeEach(() => {
  asked = [];
  failing = false;
  pageLength = 1000;
});
afterEach(() => {
  vi.useRealTimers();
});

test('departments come with their sub-departments before the next; an empty top does not show', async () => {
  tree = { '': ['A', 'B'], A: ['ann', 'AA', 'abe'], AA: ['amy'], B: ['bob'] };
  pageLength = 2;
  const walk = new OrgMemberWalk(client, 'o');
  await walk.refresh();
  expect(shape(walk)).toEqual(['A: ']);
  // `declared` is the length of A's node list, so the sub-department AA counts among the three.
  expect(walk.sections[0]).toMatchObject({ declared: 3, complete: false });
  await walkAll(walk);
  expect(shape(walk)).toEqual(['A: ann,abe', 'AA: amy', 'B: bob']);
});

test('departments are asked for together, and one that fails keeps back only what follows it', async () => {
  tree = { '': ['A', 'B', 'C', 'D'], A: ['ann'], B: ['bob', 'BB'], BB: ['ben'], C: ['cat'], D: [] };
  let broken = 'C';
  const walk = new OrgMemberWalk(
    {
      fetchOrgNodes: async (org, page) => {
        const answer = await client.fetchOrgNodes(org, page);
        if (page.parentId === broken) throw new Error('offline');
        return answer;
      },
    },
    'o',
  );
  await walk.refresh();
  asked = [];
  walk.more();
  // The requests go out before `more` first waits, so they can be compared without `settled`.
  expect(asked).toEqual(['A 50', 'B 50', 'C 50', 'D 50']);
  await settled();
  // BB comes before C but was not among the departments asked for ahead, so the walk pauses there.
  expect(shape(walk)).toEqual(['A: ann', 'B: bob', 'BB: ']);
  while (!walk.failed) {
    walk.more();
    await settled();
  }
  expect(shape(walk)).toEqual(['A: ann', 'B: bob', 'BB: ben', 'C: ']);
  broken = '';
  await walk.retry();
  expect(shape(walk)).toEqual(['A: ann', 'B: bob', 'BB: ben', 'C: cat', 'D: ']);
  expect([walk.done, asked.slice(0, 5)]).toEqual([true, ['A 50', 'B 50', 'C 50', 'D 50', 'BB 50']]);
  // How often C is asked again depends on when its failure is noticed, so only the kind of request
  // is compared; D's early answer is kept and not requested twice.
  expect(new Set(asked.slice(5))).toEqual(new Set(['C 50']));
});

test('when the network is back, one retry brings all departments that failed together', async () => {
  tree = { '': ['A', 'B', 'C'], A: ['ann'], B: ['bob'], C: ['cat'] };
  const walk = new OrgMemberWalk(client, 'o');
  await walk.refresh();
  failing = true;
  walk.more();
  await settled();
  expect(walk.failed).toBe(true);
  failing = false;
  await walk.retry();
  expect([walk.failed, shape(walk)]).toEqual([false, ['A: ann', 'B: bob', 'C: cat']]);
});

test('a refresh reads as many members again as were shown, and tells who is new', async () => {
  const people = Array.from({ length: 120 }, (_, i) => `u${i}`);
  tree = { '': ['A', 'B', ...people.slice(0, 10)], A: people.slice(10), B: ['bob'] };
  const walk = new OrgMemberWalk(client, 'o');
  await walk.refresh();
  // Nobody was shown before the first refresh, so nobody counts as new.
  expect(walk.takeArrivals()).toEqual(new Set());
  for (let page = 0; page < 3; page += 1) {
    walk.more();
    await settled();
  }
  asked = [];
  tree.A?.push('new');
  await walk.refresh();
  // 121 members were shown, which is over 50, so pages of 200 are used. The top gives 10 and A now
  // 111; that reaches 121, and B is not read again.
  expect(asked).toEqual(['top 200', 'A 200']);
  expect(walk.takeArrivals()).toEqual(new Set(['new']));
  expect(walk.takeArrivals()).toEqual(new Set());
});

test('after a failed refresh the members stay, and a retry adds none twice', async () => {
  tree = { '': ['ann'] };
  const walk = new OrgMemberWalk(client, 'o');
  await walkAll(walk);
  failing = true;
  await walk.refresh();
  expect([walk.failed, shape(walk)]).toEqual([true, [': ann']]);
  failing = false;
  // The old walk was already done, so the retry starts again from the top and replaces the rows
  // instead of adding to them.
  await walk.retry();
  expect([walk.failed, shape(walk)]).toEqual([false, [': ann']]);
});

test('of a walk that has ended nobody hears any more', async () => {
  tree = { '': ['ann'] };
  const walk = new OrgMemberWalk(client, 'o');
  const onChange = vi.fn();
  walk.listen(onChange);
  const refreshing = walk.refresh();
  walk.dispose();
  // The refresh has already notified once as it began; only calls after the end should count.
  onChange.mockClear();
  await refreshing;
  expect(onChange).not.toHaveBeenCalled();
  expect(walk.sections).toEqual([]);
});

test('a page that opens again reads its members only when they may have changed', async () => {
  vi.useFakeTimers({ now: 0 });
  tree = { '': ['ann'] };
  const walks = new OrgWalks(client);
  const org = OrgSummaryLite.of({ id: 'o', memberCount: 1 });
  const readsAfter = async (ms: number, memberCount = 1) => {
    vi.advanceTimersByTime(ms);
    asked = [];
    await walks.enter('o', { ...org, memberCount });
    return asked.length;
  };
  expect(await readsAfter(0)).toBe(1);
  // One millisecond short of five minutes is still fresh; the next call lands exactly on the limit
  // and reads again.
  expect(await readsAfter(299_999)).toBe(0);
  expect(await readsAfter(1)).toBe(1);
  // Only 1 ms has passed, so it is the changed member count that causes the read.
  expect(await readsAfter(1, 2)).toBe(1);
});

test('the organisation looked at longest ago makes room for a ninth', () => {
  const walks = new OrgWalks(client);
  const [first, second] = ['o0', 'o1'].map((id) => walks.walkOf(id));
  for (let i = 2; i < 8; i += 1) walks.walkOf(`o${i}`);
  // Using o0 again moves it to the end, which leaves o1 as the oldest when o8 arrives.
  walks.walkOf('o0');
  walks.walkOf('o8');
  expect(walks.walkOf('o0')).toBe(first);
  expect(walks.walkOf('o1')).not.toBe(second);
});
