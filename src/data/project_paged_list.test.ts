import { afterEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../core/kelvo_api_error';
import type { ProjectPage } from '../protocol/page';
import { SteadyReads } from './link/steady_reads';
import { ProjectPagedList } from './project_paged_list';

interface Item {
  id: string;
  text?: string;
}

const ids = (from: number, length: number) =>
  Array.from({ length }, (_, index) => ({ id: String(from + index) }));

afterEach(() => void vi.useRealTimers());

/** A list whose requests the test answers one by one. */
function setUp() {
  const reads = new SteadyReads();
  const requests: {
    page: { cursor?: string; limit?: number };
    answer: (items: Item[], nextCursor?: string) => Promise<void>;
    fail: (error: unknown) => Promise<void>;
  }[] = [];
  const settle = () => new Promise<void>((resolve) => setImmediate(resolve));
  const list = new ProjectPagedList<Item>({
    reads,
    idOf: (item) => item.id,
    fetch: (page) =>
      new Promise<ProjectPage<Item>>((resolve, reject) => {
        requests.push({
          page,
          answer: (items, nextCursor) => {
            resolve({ items, nextCursor });
            return settle();
          },
          fail: (error) => {
            reject(error);
            return settle();
          },
        });
      }),
  });
  const shown = () => list.items.map((item) => item.id);
  return { list, reads, requests, shown };
}

async function loaded(items: Item[], nextCursor?: string) {
  const setup = setUp();
  void setup.list.ensure();
  await setup.requests[0]?.answer(items, nextCursor);
  setup.requests.length = 0;
  return setup;
}

test('one load serves all who ask while it runs, and a failed one is tried again', async () => {
  const { list, requests, shown } = setUp();
  const heard = vi.fn();
  list.listen(heard);
  expect(list.ensure()).toBe(list.ensure());
  await requests[0]?.fail('offline');
  expect(list).toMatchObject({ error: 'offline', loaded: false, loading: false });
  expect(heard).toHaveBeenCalledTimes(1);

  void list.ensure();
  await requests[1]?.answer(ids(1, 2));
  expect(requests.map(({ page }) => page)).toEqual([{}, {}]);
  expect(shown()).toEqual(['1', '2']);
  expect(list.error).toBeUndefined();
});

test('refreshes wanted during one become a single further one', async () => {
  const { list, requests, shown } = await loaded(ids(1, 1));
  const first = list.refresh();
  expect(list.refresh()).toBe(first);
  void list.refresh();
  await requests[0]?.answer(ids(1, 2));
  await requests[1]?.answer(ids(1, 3));
  expect(requests).toHaveLength(2);
  expect(shown()).toHaveLength(3);
});

test.each([
  [37, 50],
  [120, 120],
  [450, 200],
])('a list of %s items is refreshed with %s', async (length, limit) => {
  const { list, requests } = await loaded(ids(1, length));
  void list.refresh();
  expect(requests[0]?.page).toEqual({ limit });
});

test('a failed refresh leaves what is shown', async () => {
  const { list, requests, shown } = await loaded(ids(1, 2));
  void list.refresh();
  await requests[0]?.fail('offline');
  expect(shown()).toEqual(['1', '2']);
  expect([list.error, list.lastError]).toEqual([undefined, 'offline']);
});

test('a further page adds what is not there yet', async () => {
  const { list, requests, shown } = await loaded(ids(1, 2), 'c');
  const more = list.more();
  expect(list.loadingMore).toBe(true);
  expect(await list.more()).toBe(true);
  await requests[0]?.answer(ids(2, 2));
  expect(await more).toBe(true);
  expect(await list.more()).toBe(true);
  expect(requests.map(({ page }) => page)).toEqual([{ cursor: 'c', limit: 50 }]);
  expect(shown()).toEqual(['1', '2', '3']);
  expect(list.loadingMore).toBe(false);
});

test('a failed page can be asked for again; an unknown cursor starts the list over', async () => {
  const { list, requests, shown } = await loaded(ids(1, 2), 'c');
  const failed = list.more();
  await requests[0]?.fail(new KelvoApiError({ status: 400, error: 'x', code: 'OTHER' }));
  expect(await failed).toBe(false);
  expect(shown()).toEqual(['1', '2']);

  const stale = list.more();
  await requests[1]?.fail(new KelvoApiError({ status: 400, error: 'x', code: 'CURSOR_INVALID' }));
  expect(await stale).toBe(true);
  expect(list).toMatchObject({ loaded: false, items: [], loading: true });
  await requests[2]?.answer(ids(7, 1));
  expect(requests[2]?.page).toEqual({});
  expect(shown()).toEqual(['7']);
});

test('a page that is asked for while the list is read again comes, and stays', async () => {
  const { list, requests, shown } = await loaded(ids(1, 2), 'c');
  void list.refresh();
  const more = list.more();
  await requests[1]?.answer(ids(3, 1), 'd');
  expect(await more).toBe(true);
  await requests[0]?.answer(ids(1, 2), 'c');
  expect(shown()).toEqual(['1', '2', '3']);
  await requests[2]?.answer(ids(2, 3), 'e');
  expect(shown()).toEqual(['2', '3', '4']);
  expect(list).toMatchObject({ loading: false, loadingMore: false, nextCursor: 'e' });
});

test.each(['c', 'd'])(
  'a page that is older than the list is asked for again, from where that ends now: %s',
  async (end) => {
    const { list, requests, shown } = await loaded(ids(1, 2), 'c');
    const more = list.more();
    void list.refresh();
    await requests[1]?.answer(ids(2, 2), end);
    await requests[0]?.answer(ids(3, 1));
    expect(requests[2]?.page.cursor).toBe(end);
    await requests[2]?.answer(ids(4, 1));
    expect(await more).toBe(true);
    expect(shown()).toEqual(['2', '3', '4']);
  },
);

test('news waits until someone looks, also news that comes while the list loads', async () => {
  const { list, requests } = await loaded(ids(1, 1));
  list.refreshIfActive();
  expect(requests).toHaveLength(0);
  void list.ensure();
  list.refreshIfActive();
  await requests[0]?.answer(ids(1, 1));
  void list.ensure();
  await requests[1]?.answer(ids(1, 1));
  await list.ensure();
  expect(requests).toHaveLength(2);

  list.listen(() => {});
  list.refreshIfActive();
  expect(requests).toHaveLength(3);
});

test('news that could not be read is tried again with growing pauses, while somebody looks', async () => {
  const { list, reads, requests, shown } = await loaded(ids(1, 2));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  /** Whether a request has come exactly now. */
  const comesAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms - 1);
    const early = requests.length;
    await vi.advanceTimersByTimeAsync(1);
    return early === 0 && requests.length === 1;
  };
  const fail = () => requests.shift()?.fail('offline');
  const leave = list.listen(() => {});
  list.refreshIfActive();
  await fail();
  for (const pause of [1000, 2000, 4000]) {
    expect(await comesAfter(pause)).toBe(true);
    await fail();
  }
  // The link comes back.
  reads.handleConnectionState('connecting');
  reads.handleConnectionState('connected');
  expect(await comesAfter(1000)).toBe(true);
  await fail();
  leave();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toEqual([]);

  list.listen(() => {});
  void list.ensure();
  await fail();
  expect(await comesAfter(1000)).toBe(true);
  await requests.shift()?.answer(ids(1, 1));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([requests, shown()]).toEqual([[], ['1']]);
});

test('single items are put in their place', async () => {
  const { list } = await loaded(ids(1, 2));
  const heard = vi.fn();
  list.listen(heard);
  list.upsert({ id: '1', text: 'new' });
  list.upsert({ id: '3' });
  list.remove('2');
  list.remove('9');
  expect(list.items).toEqual([{ id: '1', text: 'new' }, { id: '3' }]);
  expect(heard).toHaveBeenCalledTimes(3);
});

test('an answer that is older than a change made here does not undo it', async () => {
  const { list, requests, shown } = await loaded(ids(1, 2), 'c');
  const more = list.more();
  list.remove('2');
  await requests[0]?.answer(ids(2, 2));
  await more;
  expect([shown(), list.pagedIn]).toEqual([['1', '3'], true]);

  void list.refresh();
  list.remove('1');
  list.upsert({ id: '4' });
  await requests[1]?.answer(ids(1, 3));
  expect([shown(), list.pagedIn]).toEqual([['2', '3', '4'], false]);
});

test('an item that one page holds twice is listed once', async () => {
  const { shown } = await loaded([...ids(1, 2), ...ids(1, 1)]);
  expect(shown()).toEqual(['1', '2']);
});

test('a closed list hears no answer and asks for nothing', async () => {
  const { list, requests, shown } = await loaded(ids(1, 1), 'c');
  const heard = vi.fn();
  list.listen(heard);
  const refresh = list.refresh();
  list.close();
  await requests[0]?.answer(ids(5, 1));
  await refresh;
  expect(shown()).toEqual(['1']);
  expect(heard).not.toHaveBeenCalled();
  await Promise.all([list.ensure(), list.refresh(), list.more()]);
  expect(requests).toHaveLength(1);
});
