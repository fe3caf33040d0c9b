/*
 * Follows a channel's mosaic from the first want through one fetch to the ids and members read
 * from it, and on to what makes it stale. A mocked client and fake timers stand for server and
 * clock; told gathers the channel ids of each change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChannelMosaic, MosaicMember } from '../../protocol/channel';
import {
  type ChannelMosaicClient,
  ChannelMosaicDirectory,
  pendingIdsOf,
} from './channel_mosaic_directory';

let directory: ChannelMosaicDirectory;
let fetchChannelMosaics: ReturnType<typeof vi.fn<ChannelMosaicClient['fetchChannelMosaics']>>;
let told: string[];

const ann = MosaicMember.of({ id: 'ann', displayName: 'Ann', avatar: 'old' });
const bot = MosaicMember.of({ id: 'bot', displayName: 'Bot', memberType: 'agent' });
const mosaic = ChannelMosaic.of({ members: [ann, bot], memberCount: 2 });
const gap = (channelId = 'c') => new Map([[channelId, pendingIdsOf(2)]]);

beforeEach(() => {
  vi.useFakeTimers();
  told = [];
  fetchChannelMosaics = vi.fn(async (ids) => new Map(ids.map((id) => [id, mosaic])));
  directory = new ChannelMosaicDirectory({ fetchChannelMosaics });
  directory.changes.listen((ids) => told.push([...ids].join()));
});
afterEach(() => {
  vi.useRealTimers();
});

// The length is held between 1 and 9, while the id keeps the real count: 12 members give nine ids
// from #12.0 to #12.8.
test.each([
  [0, ['#0.0']],
  [2, ['#2.0', '#2.1']],
  [12, ['#12.0', '#12.1', '#12.2', '#12.3', '#12.4', '#12.5', '#12.6', '#12.7', '#12.8']],
])('%i members wait under as many ids as the picture has tiles', (count, ids) => {
  expect(pendingIdsOf(count)).toEqual(ids);
});

test('a mosaic is asked for once, until the members change', async () => {
  expect(directory.wants('c', pendingIdsOf(2))).toBe(true);
  await directory.fetch(gap());
  expect(directory.wants('c', pendingIdsOf(2))).toBe(false);
  expect(directory.idsOf('c', 2)).toEqual(['ann', 'bot']);
  expect(directory.idsOf('c', 3)).toBeUndefined();
  expect(directory.agentIdsOf('c')).toEqual(['bot']);

  // Count 2 is the one the mosaic was made for, so nothing is dropped; 3 drops it. With the fetch
  // that makes two entries in told.
  directory.invalidate('c', 2);
  expect(directory.idsOf('c', 2)).toBeDefined();
  directory.invalidate('c', 3);
  expect(directory.idsOf('c', 2)).toBeUndefined();
  expect(directory.wants('c', pendingIdsOf(2))).toBe(true);
  expect(told).toEqual(['c', 'c']);
});

test('after a failure nothing is asked for thirty seconds', async () => {
  fetchChannelMosaics.mockRejectedValueOnce(new Error('offline'));
  await directory.fetch(gap());
  vi.advanceTimersByTime(29_999);
  // The pause holds for channels that did not fail, too.
  expect(directory.wants('other', pendingIdsOf(2))).toBe(false);
  vi.advanceTimersByTime(1);
  // c is wanted again because the failure also took its ids off the asked ones.
  expect(directory.wants('c', pendingIdsOf(2))).toBe(true);
});

test.each([
  ['a change of members', () => directory.invalidate('c')],
  ['a sign-out', () => directory.clearOnLogout()],
])('an answer from before %s is dropped', async (_, happen) => {
  const fetching = directory.fetch(gap());
  // Either event drops the set that the running fetch registered, so its answer no longer counts
  // as current.
  happen();
  await fetching;
  expect(directory.idsOf('c', 2)).toBeUndefined();
  expect(directory.wants('c', pendingIdsOf(2))).toBe(true);
});

test("a user's new name and picture reach the mosaics", async () => {
  await directory.fetch(gap());
  told = [];
  directory.applyUserUpdated({ id: 'ann', displayName: undefined, avatar: undefined });
  // Same name and same lack of a picture: bot is left as it is, and c is told of once.
  directory.applyUserUpdated({ id: 'bot', displayName: 'Bot', avatar: undefined });
  expect(directory.memberOf('c', 'ann')).toEqual({ ...ann, avatar: undefined });
  expect(told).toEqual(['c']);
});
