/*
 * Drives a `FriendWindow` over a fake server that cuts its pages from `counts`, and checks which
 * rows get loaded and which requests that took. A typical test moves the view with `want`, lets
 * the answers land with `settled`, then checks `asked` and `shape()`. Each test starts after a
 * first load of 50 rows, so A is full with 30 and B holds 20 of its 40. `counts`, `failing` and
 * `gate` are shared with the fake, so a test can change the server midway.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { FriendGroupCount, FriendsPage } from '../../protocol/friend';
import { UserCard } from '../../protocol/user_card';
import { type FriendListClient, FriendWindow } from './friend_window';

/** A server with as many friends under each letter as `counts` says, named A0, A1 and so on. */
let counts: Record<string, number>;
/**
 * One entry per page request, such as `C from 170, 140`: the list, the start and the limit. Reads
 * of the index are not noted.
 */
let asked: string[];
let failing: boolean;
/** What the next page waits for. */
let gate: Promise<void> | undefined;
let onChanged: ReturnType<typeof vi.fn<() => void>>;
let friends: FriendWindow;

const card = (id: string) => UserCard.of({ id, name: id });
const listOf = (letter: string) =>
  Array.from({ length: counts[letter] ?? 0 }, (_, i) => card(`${letter}${i}`));

const client: FriendListClient = {
  fetchFriendIndex: async () =>
    Object.entries(counts).map(([letter, n]) => FriendGroupCount.of({ letter, n })),
  fetchFriendsPage: async ({ limit, letter, cursor }) => {
    asked.push(`${letter ?? 'all'} from ${cursor ?? 0}, ${limit}`);
    if (failing) throw new Error('offline');
    // The first request after `gate` is set takes it for itself, so later ones are answered while
    // that one hangs.
    const opened = gate;
    gate = undefined;
    await opened;
    const all = letter ? listOf(letter) : Object.keys(counts).flatMap(listOf);
    const start = Number(cursor ?? 0);
    const end = start + limit;
    return FriendsPage.of({
      friends: all.slice(start, end),
      nextCursor: end < all.length ? String(end) : undefined,
    });
  },
};

/**
 * A timer runs after the pending promise callbacks, so by then an answer without a gate has passed
 * through the client and the window.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const shape = () =>
  friends.groups.map(({ letter, rows, total }) => `${letter} ${rows.length}/${total}`).join(', ');
/** Every letter shows its own friends from the first on, and none twice. */
const expectInOrder = () => {
  for (const { letter, rows } of friends.groups) {
    expect(rows.map((row) => row.id)).toEqual(rows.map((_, i) => `${letter}${i}`));
  }
};

beforeEach(async () => {
  counts = { A: 30, B: 40, C: 300, D: 10 };
  asked = [];
  failing = false;
  onChanged = vi.fn();
  friends = new FriendWindow({ client, writeCards: () => {}, onChanged });
  await friends.loadFirst();
  asked = [];
});

describe('scrolling', () => {
  test('goes on through the letters, and asks in time for what comes next', async () => {
    expect(shape()).toBe('A 30/30, B 20/40, C 0/300, D 0/10');
    // With 20 rows of B loaded and a lead of 12, row 8 is the first to ask for more.
    friends.want(1, 7);
    expect(asked).toEqual([]);
    friends.want(1, 8);
    friends.want(1, 9);
    await settled();
    expect(asked).toEqual(['all from 50, 50']);
    expect(shape()).toBe('A 30/30, B 40/40, C 30/300, D 0/10');
    expectInOrder();
  });

  test('to a far letter reads that letter only, down to the row in view', async () => {
    friends.want(2, 120);
    await settled();
    friends.want(2, 260);
    await settled();
    // Row 120 plus 50 makes 170. The letter's own cursor goes on from there, and 260 - 170 + 50
    // makes 140.
    expect(asked).toEqual(['C from 0, 170', 'C from 170, 140']);
    expect(shape()).toBe('A 30/30, B 20/40, C 300/300, D 0/10');
    expectInOrder();
  });

  test('lets the farthest letters go, and never loads a gap', async () => {
    counts = { A: 300, B: 300, C: 300 };
    await friends.loadFirst();
    // A is full when B grows to 249 rows. The sum of 549 is over the limit of 500, so A is
    // emptied; later C does the same to B.
    for (const letter of [0, 1, 2]) {
      for (const row of [0, 200, 299]) {
        friends.want(letter, row);
        await settled();
      }
    }
    expect(shape()).toBe('A 0/300, B 0/300, C 300/300');
    friends.want(0, 0);
    await settled();
    expect(shape()).toBe('A 50/300, B 0/300, C 300/300');
    expectInOrder();
  });

  test.each([
    ["the letter's own list", { late: 2, farthest: 0 }],
    ['the list of all letters', { late: 0, farthest: 2 }],
  ])('drops a page of %s when the letter was let go meanwhile', async (_, { late, farthest }) => {
    counts = { A: 300, B: 300, C: 300 };
    await friends.loadFirst();
    const scrollTo = async (letter: number, row: number) => {
      friends.want(letter, row);
      await settled();
    };
    await scrollTo(late, 40);
    let open = () => {};
    gate = new Promise((resolve) => {
      open = resolve;
    });
    friends.want(late, (friends.groups[late]?.rows.length ?? 0) - 1);
    for (const row of [150, 299]) await scrollTo(farthest, row);
    for (const row of [150, 299]) {
      // B's page is asked for at its own row, but the focus is back at the far end before it
      // lands. `late` is then two letters away, and a sum of 590 or 600 rows empties it first.
      friends.want(1, row);
      friends.want(farthest, 0);
      await settled();
    }
    expect(friends.groups[late]?.rows).toEqual([]);
    // The cursor this page was asked with is no longer the current one, so it is dropped. Laid
    // down, it would start the letter at row 90 or 100.
    open();
    await settled();
    expect(friends.groups[late]?.rows).toEqual([]);
    await scrollTo(late, 0);
    expect(friends.groups[late]?.rows).toHaveLength(50);
    expectInOrder();
  });

  test('stops at a failure until a retry', async () => {
    failing = true;
    friends.want(2, 0);
    await settled();
    // A failed letter asks for nothing on its own, or each scroll would repeat the request.
    friends.want(2, 0);
    expect(friends.groups[2]).toMatchObject({ failed: true, loading: false });
    expect(asked).toHaveLength(1);
    failing = false;
    friends.retry(2);
    await settled();
    expect(friends.groups[2]?.rows).toHaveLength(50);
  });
});

describe('an index that is wrong', () => {
  test('missing: all friends are under one sign', async () => {
    vi.spyOn(client, 'fetchFriendIndex').mockResolvedValueOnce([]);
    counts = { A: 3 };
    await friends.loadFirst();
    expect(shape()).toBe('# 3/3');
  });

  test('too long: letters that nobody is under go', async () => {
    const index = { A: 9, B: 9 };
    vi.spyOn(client, 'fetchFriendIndex').mockResolvedValueOnce(
      Object.entries(index).map(([letter, n]) => ({ letter, n })),
    );
    counts = { A: 4 };
    await friends.loadFirst();
    // The first page has 4 friends and no cursor, so the index must be wrong: A drops from 9 to 4,
    // and B goes.
    expect(shape()).toBe('A 4/4');
  });
});

describe('a refresh', () => {
  test('reads only the letters whose number changed, and tells who came and went', async () => {
    const before = friends.groups[1]?.rows;
    counts = { A: 31, B: 40, D: 10 };
    await friends.refresh();
    expect(asked).toEqual(['A from 0, 200']);
    expect(shape()).toBe('A 31/31, B 20/40, D 0/10');
    expect(friends.groups[1]?.rows).toBe(before);
    expect(friends.takeDelta()).toEqual({ removed: [], added: new Set(['A30']) });

    counts = { A: 30, D: 10 };
    await friends.refresh();
    const removed = friends.takeDelta()?.removed.map(({ card: { id }, index }) => [id, index]);
    expect(removed?.slice(0, 2)).toEqual([
      ['A30', 30],
      ['B0', 0],
    ]);
    // A30 and the 20 loaded rows of B; the other 20 were never loaded, so they are not listed.
    expect(removed).toHaveLength(21);
    expect(friends.takeDelta()).toBeUndefined();
  });

  test('that fails leaves the list as it was, ready to go on', async () => {
    // The refresh drops this answer and clears the loading flag; otherwise the same `want` below
    // would be ignored.
    friends.want(2, 0);
    counts = { A: 31, B: 40, C: 300, D: 10 };
    failing = true;
    await expect(friends.refresh()).rejects.toThrow('offline');
    expect(shape()).toBe('A 30/30, B 20/40, C 0/300, D 0/10');
    failing = false;
    friends.want(2, 0);
    await settled();
    expect(friends.groups[2]?.rows).toHaveLength(50);
  });

  test('gives up the run through all letters: a letter half read starts again', async () => {
    // No number has changed, so no page is read, yet the cursor for all letters is dropped. B has
    // none of its own, so it is read from 0, with 15 + 50 rows.
    await friends.refresh();
    friends.want(1, 15);
    await settled();
    expect(asked).toEqual(['B from 0, 65']);
    expect(shape()).toBe('A 30/30, B 40/40, C 0/300, D 0/10');
    expectInOrder();
  });
});

test('a changed card shows, and only what can be seen is told', () => {
  onChanged.mockClear();
  // The title is stored but doesn't count as visible; name, avatar and remark do.
  friends.patch('A1', (old) => ({ ...old, title: 'Boss' }));
  expect(onChanged).not.toHaveBeenCalled();
  friends.patch('A1', (old) => ({ ...old, remark: 'Sis' }));
  expect(onChanged).toHaveBeenCalledOnce();
  expect(friends.groups[0]?.rows[1]).toMatchObject({ title: 'Boss', remark: 'Sis' });
});
