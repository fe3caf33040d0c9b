/*
 * Runs ChatSearch against calls that stay pending until a test settles them, with fake timers in
 * place of the typing pause. `setUp` ties this together: `asked` records the requests, `answers`
 * queues their outcomes, and `type`, `reply` and `fail` each advance the clock so that the effects
 * are visible once they are awaited. Much of what is tested is order: which answer counts when
 * several requests are open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ChannelSearchPage, GlobalSearchResult } from '../../../protocol/search';
import { ChatSearch } from './chat_search';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const hit = (id: string) => ({ channelId: 'c1', message: { id } });
const everywhere = (...ids: string[]) => GlobalSearchResult.fromJson({ messages: ids.map(hit) });
const pageOf = (ids: string[], hasMore = false) =>
  ChannelSearchPage.fromJson({ hits: ids.map(hit), hasMore, nextBeforeTs: 1 });

function setUp(scopeChannelId?: string) {
  // First in, first out: `reply` and `fail` settle the oldest open request. An outdated request
  // must therefore be answered before the current one can be.
  const answers: { ok: (reply: never) => void; fail: () => void }[] = [];
  const asked: object[] = [];
  const answer = <T>(request: object) => {
    asked.push(request);
    return new Promise<T>((resolve, reject) => {
      answers.push({ ok: resolve, fail: () => reject(KelvoApiError.noReply()) });
    });
  };
  const search = new ChatSearch({
    calls: {
      globalSearch: ({ q }) => answer<GlobalSearchResult>({ q }),
      searchChannelMessages: ({ filters, beforeTs }) =>
        answer<ChannelSearchPage>({ ...filters, beforeTs }),
    },
    memberId: () => 'me',
    scopeChannelId,
  });
  const type = async (text: string) => {
    search.type(text);
    // The same length as `typingPause`, so the search has started when this returns.
    await vi.advanceTimersByTimeAsync(250);
  };
  const reply = async (value: GlobalSearchResult | ChannelSearchPage) => {
    answers.shift()?.ok(value as never);
    // No time passes, but the promise callbacks waiting on the answer get their turn.
    await vi.advanceTimersByTimeAsync(0);
  };
  const fail = async () => {
    answers.shift()?.fail();
    await vi.advanceTimersByTimeAsync(0);
  };
  return { search, asked, type, reply, fail };
}

test('asks once for what is typed without a pause, and not at all for what is gone again', async () => {
  const { search, asked, type } = setUp();
  search.type('周');
  search.type('周报');
  // Trimmed, this equals the query already set, so `type` returns early and the timer of the call
  // before it fires. One request results from three calls.
  await type('周报 ');
  expect(asked).toEqual([{ q: '周报' }]);
  search.clear();
  search.type('x');
  // The empty text replaces the timer set for 'x', and an empty query ends in 'nothing' without a
  // request.
  await type('');
  expect(asked).toHaveLength(1);
  expect(search.findings.value.kind).toBe('nothing');
});

test('older results stay until there are newer ones, and a late answer changes nothing', async () => {
  const { search, type, reply, fail } = setUp();
  await type('a');
  await reply(everywhere('m1', 'm2'));
  await type('ab');
  await type('abc');
  expect(search.refreshing.value).toBe(true);
  // Goes to the request for 'ab', which the search for 'abc' has aborted, so the results for 'a'
  // stay.
  await reply(everywhere('late'));
  expect(search.findings.value).toMatchObject({ query: 'a' });
  await reply(everywhere('m2', 'm3'));
  // 'm2' was on show before, which leaves 'm3' as the one fresh row.
  expect(search.findings.value).toMatchObject({ query: 'abc', fresh: new Set(['m:m3']) });
  expect(search.refreshing.value).toBe(false);

  // Nor do they pass for what a search has found that failed.
  await type('abcd');
  await fail();
  expect(search.findings.value.kind).toBe('failed');
  expect(search.refreshing.value).toBe(false);
  search.run();
  // After a failure there are no results to keep, so the new run shows 'waiting' instead of
  // setting `refreshing`.
  expect(search.findings.value.kind).toBe('waiting');
  await reply(everywhere('m4'));
  expect(search.findings.value).toMatchObject({ query: 'abcd' });
});

test('in a chat, filters search at once, failures can be retried, and pages follow each other', async () => {
  const { search, asked, reply, fail } = setUp('c1');
  search.narrow({ msgType: 'file' });
  search.narrow({ sender: { id: 'u1', name: '周宁' }, day: new Date(2026, 2, 7, 15) });
  const startTs = new Date(2026, 2, 7).getTime();
  // The 15:00 in `day` does not matter: the range runs from midnight to 86,399,999 ms later, the
  // last millisecond of that day.
  const filters = { msgType: 'file', fromId: 'u1', startTs, endTs: startTs + 86_399_999 };
  expect(asked.at(-1)).toEqual(filters);
  // Answers the first `narrow`, already outdated by the second; the failure after it meets the
  // request that counts.
  await reply(pageOf(['late']));
  await fail();
  expect(search.findings.value.kind).toBe('failed');

  search.run();
  await reply(pageOf(['m1'], true));
  void search.more();
  void search.more();
  // Two from `narrow`, one from the retry and one page: the second `more` finds the pager loading
  // and returns.
  expect(asked).toHaveLength(4);
  expect(search.loadingMore.value).toBe(true);
  await fail();
  expect(search.loadingMore.value).toBe(false);
  void search.more();
  await reply(pageOf(['m2']));
  expect(search.findings.value).toMatchObject({
    hits: [{ message: { id: 'm1' } }, { message: { id: 'm2' } }],
    fresh: new Set(['m:m2']),
    hasMore: false,
  });
});

test('whoever leaves the chat searches everywhere for the same, without its filters', async () => {
  const { search, asked, type, reply } = setUp('c1');
  search.narrow({ msgType: 'image' });
  await type('海');
  search.leaveScope();
  expect(asked.at(-1)).toEqual({ q: '海' });
  expect(search.filters.value).toEqual({});
  // Two requests are still open from the chat, one for the filter and one for the text. Their
  // answers reach a pager nobody listens to any more.
  await reply(pageOf(['late']));
  await reply(pageOf(['late']));
  expect(search.findings.value.kind).toBe('waiting');
  await reply(everywhere('m1'));
  expect(search.findings.value.kind).toBe('everywhere');
});
