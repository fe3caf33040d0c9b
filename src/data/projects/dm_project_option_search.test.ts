import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DmProjectOption } from '../../protocol/dm_project';
import { DmProjectOptionSearch } from './dm_project_option_search';

interface Page {
  cursor?: string;
  q?: string;
  signal?: AbortSignal;
}

let search: DmProjectOptionSearch;
/** Answers each query with one project of its name; the whole list has a second page. */
const fetchPage = vi.fn(async (_: string, { cursor, q = 'all' }: Page) => {
  if (q.startsWith('fail')) throw new Error('offline');
  const name = cursor ? `${q} ${cursor}` : q;
  const nextCursor = q === 'all' && !cursor ? 'p2' : undefined;
  return { items: [DmProjectOption.of({ projectId: name, name })], nextCursor };
});

beforeEach(() => {
  vi.useFakeTimers();
  fetchPage.mockClear();
  search = new DmProjectOptionSearch({ pageChannelProjectOptions: fetchPage }, 'c');
});
afterEach(() => {
  search.dispose();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const names = () => search.items.map(({ name }) => name);
const queries = () => fetchPage.mock.calls.map(([, { q }]) => q);

test('all projects come at once, page by page, and tell whether a search is of use', async () => {
  search.ask(' ');
  await pass(0);
  expect([names(), search.settled, search.searchable]).toEqual([['all'], true, true]);
  expect(await search.more()).toBe(true);
  expect([names(), search.hasMore]).toEqual([['all', 'all p2'], false]);
});

test('while the member types, only the last text is searched', async () => {
  search.ask('');
  await pass(0);
  for (const text of ['a', 'ab', 'abc', ' abc ']) {
    search.ask(text);
    await pass(50);
  }
  expect(search.settled).toBe(false);
  await pass(50);
  expect(queries()).toEqual([undefined, 'abc']);
  expect([names(), search.settled, search.searchable]).toEqual([['abc'], true, true]);
});

test('an answer that was overtaken is dropped, and its request ended', async () => {
  let answer = (): void => {};
  fetchPage.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answer = () => resolve({ items: [DmProjectOption.of({ name: 'old' })], nextCursor: 'x' });
      }),
  );
  search.ask('');
  search.ask('new');
  expect(fetchPage.mock.calls[0]?.[1].signal?.aborted).toBe(true);
  await pass(150);
  answer();
  await pass(0);
  expect([names(), search.searchable]).toEqual([['new'], false]);
});

test('after a failed search the results before it stay; the whole list can be asked for again', async () => {
  search.ask('a');
  await pass(150);
  search.ask('fail');
  await pass(150);
  expect([names(), search.settled, search.failed]).toEqual([['a'], true, true]);
  fetchPage.mockRejectedValueOnce(new Error('offline'));
  search.ask('');
  await pass(0);
  expect([names(), search.settled, search.failed]).toEqual([[], true, true]);
  search.retry();
  await pass(0);
  expect([names(), search.failed]).toEqual([['all'], false]);
});
