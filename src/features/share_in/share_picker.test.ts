/*
 * Runs a real `SharePicker` on a real paged list and mosaic directory, with the fetching, the
 * search and the list behind faked. Activity falls from `c0` to `c11`, so the expected order is
 * that of the indices. What `openPicker` is given as known decides whether the picker has rows at
 * once or must first read pages of its own.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ValueNotifier } from '../../core/notifier';
import { ChannelMosaicDirectory } from '../../data/channels/channel_mosaic_directory';
import { SteadyReads } from '../../data/link/steady_reads';
import { ProjectPagedList } from '../../data/project_paged_list';
import { ChannelSummary } from '../../protocol/channel';
import { SharePicker } from './share_picker';

const chats = Array.from({ length: 12 }, (_, i) =>
  ChannelSummary.of({ id: `c${i}`, name: `c${i}`, lastActiveTs: 100 - i }),
);

/** Over a list that has loaded these of twelve conversations; the server gives three at a time. */
function openPicker(known: readonly ChannelSummary[]) {
  // Compares the object itself, so `known` has to be cut from `chats` for the list behind to count
  // as being at its top.
  const atTop = known[0] === chats[0];
  const asked: string[] = [];
  const search = vi.fn(async () => ({ channels: [] }));
  const picker = new SharePicker({
    sources: [],
    channels: { channels: known, channelOf: (id) => known.find((chat) => chat.id === id) },
    facts: () => ({
      guideAgents: [],
      guideChannelIds: new Set(),
      myId: 'me',
      isAgentMember: () => false,
      nameOf: () => undefined,
      memberProfileOf: () => undefined,
      mosaicIdsOf: () => undefined,
      projectBindOf: () => undefined,
    }),
    mosaics: new ChannelMosaicDirectory({ fetchChannelMosaics: async () => new Map() }),
    list: {
      isRead: true,
      state: new ValueNotifier({ atTop, hasMore: true }),
      // As `isRead` is true, the picker reads `pages` instead and must not get here.
      ensureFirst: () => expect.unreachable(),
    },
    pages: new ProjectPagedList({
      reads: new SteadyReads(),
      idOf: ({ id }) => id,
      fetch: async ({ cursor = '0' }) => {
        asked.push(cursor);
        // The cursor is the index where a page starts: "3" gives `c3` to `c5` and the next cursor
        // "6", while the page from "9" ends at 12 and gives none.
        const end = Number(cursor) + 3;
        const nextCursor = end < chats.length ? `${end}` : undefined;
        return { items: chats.slice(end - 3, end), nextCursor };
      },
    }),
    search,
  });
  return { picker, asked, search, names: () => picker.rows.value.map(({ vm }) => vm.channelId) };
}

const idsTo = (end: number) => chats.slice(0, end).map(({ id }) => id);

test('the newest conversations are offered, wherever the list behind was left', async () => {
  const { picker, names } = openPicker(chats.slice(6, 9));
  // `c6` to `c8` are loaded behind but are not the top, so none is taken over and the first page
  // is read.
  expect(picker.load.value).toBe('loading');
  await vi.waitFor(() => expect(names()).toEqual(idsTo(3)));
  expect(picker.load.value).toBe('ready');
  await picker.loadMore();
  await vi.waitFor(() => expect(names()).toEqual(idsTo(6)));
  picker.dispose();
});

test('it reads on below what the list behind shows, to the end', async () => {
  const { picker, names, asked } = openPicker(chats.slice(0, 6));
  expect(names()).toEqual(idsTo(6));
  expect(asked).toEqual([]);
  // The first round reads "0", "3" and "6", as the first two pages only repeat the six already
  // shown. The second reads "9", and the third finds no cursor and asks for nothing.
  for (const end of [9, 12, 12]) {
    await picker.loadMore();
    await vi.waitFor(() => expect(names()).toEqual(idsTo(end)));
  }
  expect(asked).toEqual(['0', '3', '6', '9']);
  picker.dispose();
});

test('nothing counts as found or not before the search has an answer, if only at another try', async () => {
  const { picker, search } = openPicker(chats);
  search.mockRejectedValueOnce(KelvoApiError.noReply());
  const seen: string[] = [];
  picker.searched.listen((now) => seen.push(now));
  picker.type('c1');
  // The search starts 300 ms after typing, on real timers, so its failure has to be waited for.
  await vi.waitFor(() => expect(picker.searched.value).toBe('failed'));
  await picker.search();
  // Only `type` sets "waiting", so the second try goes straight from "failed" to "ready".
  expect(seen).toEqual(['waiting', 'failed', 'ready']);
  picker.dispose();
});
