/*
 * Drives the pager with requests that stay open until the test answers them. `answers` holds one
 * entry per request in the order they were sent, so its index picks the request and its length
 * tells how many went out. `state` sums up status, snippets and `hasMore` for comparison.
 */
import { expect, test, vi } from 'vitest';
import { ChannelSearchPage, MsgHit } from '../../protocol/search';
import { settled } from '../testing/message_stand_ins';
import { ChannelSearchPager, dayRangeOf } from './channel_search_pager';

function setUp() {
  const answers: {
    page: (snippet: string, more?: boolean) => Promise<void>;
    fail: () => Promise<void>;
  }[] = [];
  const searchChannelMessages = vi.fn(
    (_: object) =>
      new Promise<ChannelSearchPage>((resolve, reject) => {
        const page = (snippet: string, hasMore = false) => {
          const hits = [MsgHit.of({ snippet })];
          resolve(ChannelSearchPage.of({ hits, hasMore, nextBeforeTs: 7, nextBeforeSeq: 8 }));
          // Waiting for this lets the pager take in the answer before the test looks at it.
          return settled();
        };
        const fail = () => {
          reject(new Error('no network'));
          return settled();
        };
        answers.push({ page, fail });
      }),
  );
  const pager = new ChannelSearchPager({
    channelId: 'c',
    memberId: () => 'me',
    calls: { searchChannelMessages },
  });
  const state = () => [
    pager.status,
    pager.hits.map(({ snippet }) => snippet).join(' '),
    pager.hasMore,
  ];
  return { pager, answers, searchChannelMessages, state };
}

test('hits come page by page; a page that fails can be asked for again', async () => {
  const { pager, answers, searchChannelMessages, state } = setUp();
  void pager.search({ keyword: 'x' });
  expect([state(), pager.loading]).toEqual([['loading', '', false], true]);
  await answers[0]?.page('a', true);
  void pager.loadMore();
  // The call before it is still loading, so this one sends nothing.
  void pager.loadMore();
  await answers[1]?.fail();
  expect(state()).toEqual(['results', 'a', true]);
  void pager.loadMore();
  await answers[2]?.page('b');
  // The last page had no more, so no fourth request goes out.
  await pager.loadMore();
  expect(state()).toEqual(['results', 'a b', false]);
  const first = { channelId: 'c', userId: 'me', filters: { keyword: 'x' } };
  const next = { ...first, beforeTs: 7, beforeSeq: 8 };
  // `toEqual` ignores undefined properties, so `first` matches although the pager passes an
  // undefined cursor. Both `next` calls carry the same one, as the failed page did not move it.
  expect(searchChannelMessages.mock.calls).toEqual([[first], [next], [next]]);
});

test('only the newest search counts, and none without a condition', async () => {
  const { pager, answers, state } = setUp();
  void pager.search({ keyword: 'old' });
  void pager.search({ fromId: 'u' });
  await answers[0]?.page('old');
  expect(state()).toEqual(['loading', '', false]);
  await answers[1]?.fail();
  expect(state()).toEqual(['error', '', false]);
  void pager.search({ msgType: 'image' });
  // An end alone is no condition: nothing is sent, but the image search still open is outdated, so
  // its late answer is dropped.
  await pager.search({ keyword: '', endTs: 5 });
  await answers[2]?.page('late');
  expect([state(), answers.length]).toEqual([['idle', '', false], 3]);
});

test('a day runs from midnight to its last millisecond', () => {
  // Month 1 is February. Day 30 rolls over to 1 March, and one millisecond less is the end of the
  // 29th.
  const { startTs, endTs } = dayRangeOf(new Date(2024, 1, 29, 13, 5));
  expect(new Date(startTs)).toEqual(new Date(2024, 1, 29));
  expect(new Date(endTs)).toEqual(new Date(2024, 1, 29, 23, 59, 59, 999));
});
