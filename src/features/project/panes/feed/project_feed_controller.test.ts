/*
 * Checks the feed controller with a loader that doesn't answer by itself: each request lands in
 * `asked` with its cursor, and the tests settle them when and in the order they choose. News and
 * resyncs come from emitters fired by hand. The last tests call the module's plain functions for
 * headings, grouping, filters and times.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../../core/notifier';
import { SteadyReads } from '../../../../data/link/steady_reads';
import type { ProjectChangeBatch } from '../../../../data/projects/project_news';
import { ProjectEventPage, ProjectTaskEventView } from '../../../../protocol/project_task_event';
import * as Feed from './project_feed_controller';

const news = { changes: new Emitter<ProjectChangeBatch>(), resyncs: new Emitter() };
/** The requests that wait for an answer, by their cursor. */
let asked: { cursor?: string; answer: (page: object) => void; fail: () => void }[] = [];
let feed: Feed.ProjectFeedController;

beforeEach(() => {
  // `news` is shared by all tests, so the previous feed has to go first; one that still listened
  // would put its own requests into `asked`.
  feed?.dispose();
  asked = [];
  feed = new Feed.ProjectFeedController({
    projectId: 'p',
    news,
    reads: new SteadyReads(),
    loadPage: (cursor) =>
      new Promise((resolve, reject) => {
        const answer = (page: object) => resolve(ProjectEventPage.fromJson(page));
        asked.push({ cursor, answer, fail: () => reject(new Error()) });
      }),
  });
});

/**
 * Each letter is the id of one event, newest first: `page('dc', '2')` holds d and c and says that
 * more follows from cursor 2.
 */
const page = (ids: string, nextCursor?: string) => ({
  events: [...ids].map((eventId) => ({ eventId })),
  hasMore: nextCursor !== undefined,
  nextCursor,
});
const ids = () => feed.events.value.map(({ eventId }) => eventId).join('');
/**
 * A timer fires after the promise callbacks that are already waiting, so the controller has dealt
 * with an answer by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const change = (projectId: string) =>
  news.changes.emit({
    projectIds: new Set([projectId]),
    changes: new Map(),
    reasons: new Set(),
    isPast: false,
  });

async function answer(reply: object | undefined): Promise<void> {
  const next = asked.shift();
  if (reply) next?.answer(reply);
  else next?.fail();
  await settled();
}

test('older events follow, newer ones go before; a failed page is asked for again', async () => {
  feed.start();
  await answer(undefined);
  expect(feed.phase.value).toBe('failed');
  // After a failed first read, news starts no request; it takes `retry`.
  change('p');
  expect(asked).toEqual([]);
  void feed.retry();
  await answer(page('dc', '2'));
  expect([feed.phase.value, feed.tail.value, ids()]).toEqual(['ready', 'more', 'dc']);

  void feed.loadMore();
  void feed.loadMore();
  expect(asked.map(({ cursor }) => cursor)).toEqual(['2']);
  await answer(undefined);
  expect(feed.tail.value).toBe('failed');
  void feed.loadMore();
  change('other');
  change('p');
  // The change in another project asked for nothing. The older page and the newest one, which has
  // no cursor, now wait side by side.
  expect(asked.map(({ cursor }) => cursor)).toEqual(['2', undefined]);
  // Both answers overlap what is there, and no event is doubled: dc and cba make dcba, then ed in
  // front makes edcba. The tail stays `none`, although the newest page names a cursor.
  await answer(page('cba'));
  await answer(page('ed', '2'));
  expect([feed.tail.value, ids()]).toEqual(['none', 'edcba']);
});

test('when more has happened than a page holds, the feed begins anew and leaves no gap', async () => {
  feed.start();
  await answer(page('ba', '2'));
  void feed.loadMore();
  news.resyncs.emit();
  const older = asked.shift();
  await answer(page('zy', '9'));
  // zy shares no event with ba, so the list has begun anew. The late answer to the old cursor
  // would put X behind a gap and must be dropped.
  older?.answer(page('X'));
  await settled();
  expect([feed.tail.value, ids()]).toEqual(['more', 'zy']);
  void feed.loadMore();
  expect(asked[0]?.cursor).toBe('9');
});

test('news that could not be read comes with a later try', async () => {
  feed.start();
  await answer(page('a'));
  // Fake only around the wait for the next try, because `settled` inside `answer` needs a real
  // timer.
  vi.useFakeTimers();
  change('p');
  asked.shift()?.fail();
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await answer(page('ba'));
  expect(ids()).toBe('ba');
});

test('an answer after the end changes nothing', async () => {
  feed.start();
  feed.dispose();
  await answer(page('a'));
  expect([feed.phase.value, ids()]).toEqual(['loading', '']);
});

/**
 * Local time with months counted from 0: `at(2025, 2, 7)` is the start of 7 March 2025.
 */
const at = (...date: [number, number, number, number?, number?, number?]) =>
  new Date(...date).getTime();

// The calendar day decides, not the hours passed: at noon on the 7th, 23:59 on the 6th is only
// about twelve hours back, yet it is 昨天. The year shows only where it differs from the current
// one.
test.each([
  [at(2025, 2, 7, 0, 1), '今天'],
  [at(2025, 2, 6, 23, 59), '昨天'],
  [at(2025, 2, 5), '3月5日 周三'],
  [at(2025, 2, 8), '3月8日 周六'],
  [at(2024, 11, 30), '2024年12月30日 周一'],
])('the heading of the day of %d is %s', (ts, title) => {
  expect(Feed.dayTitleOf(ts, new Date(2025, 2, 7, 12))).toBe(title);
});

test('events are told by day and kind', () => {
  const event = (eventId: string, kind: string, ts: number) =>
    ProjectTaskEventView.of({ eventId, event: kind, ts });
  const events = [
    event('c', 'completed', at(2025, 2, 7, 9, 5, 3)),
    event('b', 'execAlert', at(2025, 2, 7, 0, 1)),
    event('a', 'execRecovered', at(2025, 2, 6, 23, 59)),
  ];
  const days = Feed.groupByDay(events, new Date(2025, 2, 7));
  expect(days.map(({ key, events: ofDay }) => [key, ofDay.length])).toEqual([
    ['2025-03-07', 2],
    ['2025-03-06', 1],
  ]);
  // The `alert` filter takes in recoveries as well as alerts, in the order of the list.
  expect(Feed.filtered(events, 'alert').map(({ eventId }) => eventId)).toEqual(['b', 'a']);
  expect(Feed.filtered(events, 'done').map(({ eventId }) => eventId)).toEqual(['c']);
  expect(Feed.timeOf(events[0]?.ts ?? 0, true)).toBe('09:05');
});
