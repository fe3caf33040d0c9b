/*
 * Tests `DeviceList` against a mocked client, and the texts for a device's status and name.
 * `openList` loads a first page; each test then queues further answers in the order in which the
 * list is expected to ask for them. Most checks compare the ids as one string, so that order,
 * duplicates and missing rows show up together.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { SteadyReads } from '../../../data/link/steady_reads';
import { DeviceView } from '../../../protocol/device';
import { type DeviceClient, DeviceList } from './device_list';
import * as DeviceTexts from './device_texts';

const device = (deviceId: string, lastSeenAt = 0, online = false) =>
  DeviceView.fromJson({ deviceId, lastSeenAt, online });
/**
 * Each character is the id of one device. `lastSeenAt` falls from 100 by one each time, so the
 * string is already in the order of those seen last: 'abc' gets 100, 99 and 98.
 */
const pageOf = (ids: string, nextCursor?: string) => ({
  items: [...ids].map((id, index) => device(id, 100 - index)),
  nextCursor,
});

async function openList(first: Awaited<ReturnType<DeviceClient['pageDevices']>>) {
  // Only the first page has an answer here. A test that makes the list read again has to provide
  // the next one itself.
  const client = {
    pageDevices: vi.fn<DeviceClient['pageDevices']>().mockResolvedValueOnce(first),
    deleteDevice: vi.fn<DeviceClient['deleteDevice']>(async () => {}),
    renameDevice: vi.fn<DeviceClient['renameDevice']>(),
  };
  const list = new DeviceList(client, new SteadyReads());
  await list.load();
  // Rows that are leaving are still in `devices`, so they appear here although `count` leaves them
  // out.
  const ids = () => list.devices.map(({ deviceId }) => deviceId).join('');
  return { client, list, ids };
}

test('those that are online come first, then those seen last', async () => {
  // Being online outweighs the time: d (3) and b (1) come before c (9) and a (5).
  const items = [device('a', 5), device('b', 1, true), device('c', 9), device('d', 3, true)];
  const { ids } = await openList({ items, nextCursor: undefined });
  expect(ids()).toBe('dbca');
});

test('a failed load can be repeated, a failed next page too', async () => {
  const { client, list, ids } = await openList(pageOf('a', '2'));
  client.pageDevices.mockRejectedValueOnce(KelvoApiError.noReply());
  expect(await list.more()).toBe(false);
  // The repeated page brings 'a' once more, which must not show twice. It has no cursor, so it is
  // the last.
  client.pageDevices.mockResolvedValueOnce(pageOf('ab'));
  expect(await list.more()).toBe(true);
  expect(ids()).toBe('ab');
  expect(list.hasMore).toBe(false);
});

test('a list that is read again keeps its order; what is new comes in, what is missing goes', async () => {
  const { client, list, ids } = await openList(pageOf('abc'));
  // By time alone the order would be c, x, a. The rows on screen keep their places, x is added at
  // the end, and b stays in the string while it leaves, so the count is 3.
  client.pageDevices.mockResolvedValueOnce(pageOf('cxa'));
  await list.reload();
  expect(ids()).toBe('abcx');
  expect(list.isLeaving('b')).toBe(true);
  expect(list.isBorn('x')).toBe(true);
  expect(list.count).toBe(3);
});

test('an answer from before a deletion does not bring the device back', async () => {
  const { client, list } = await openList(pageOf('abc'));
  // Holds the `resolve` of the first read, so that the test can let the old answer arrive after
  // the deletion. That answer still contains 'a'; the second one, 'bc', is there for a read that
  // follows.
  let answer = (_: Awaited<ReturnType<DeviceClient['pageDevices']>>) => {};
  client.pageDevices
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValueOnce(pageOf('bc'));
  const reloaded = list.reload();
  await list.delete('a');
  answer(pageOf('abc'));
  await reloaded;
  expect(list.isLeaving('a')).toBe(true);
});

test('the last device takes the block with it; before that, the next pages are fetched', async () => {
  const { client, list, ids } = await openList(pageOf('a', '2'));
  // The first of these pages is empty but has a cursor, so the list has to go on to the one after
  // it to find 'b'.
  client.pageDevices.mockResolvedValueOnce(pageOf('', '3')).mockResolvedValueOnce(pageOf('b'));
  await list.delete('a');
  await list.rowGone('a');
  expect(ids()).toBe('b');
  await list.delete('b');
  expect([list.emptying, list.count]).toEqual([true, 0]);
  list.emptied();
  expect(ids()).toBe('');
});

test('a refused deletion leaves the row as it was', async () => {
  const { client, list } = await openList(pageOf('a'));
  client.deleteDevice.mockRejectedValueOnce(KelvoApiError.noReply());
  // Answers any number of reads with the device still there, so that reading again can't pass for
  // a successful deletion.
  client.pageDevices.mockResolvedValue(pageOf('a'));
  await expect(list.delete('a')).rejects.toThrow();
  expect([list.isDeleting('a'), list.isLeaving('a'), list.emptying]).toEqual([false, false, false]);
});

// Months count from 0, so 2 is March, and the date is built in local time. A `lastSeenAt` of 0
// adds no time to the text.
test.each([
  [{ online: true, agentCount: 2 }, '在线 · 2 位数字同事'],
  [
    { online: false, lastSeenAt: new Date(2024, 2, 5, 9, 7, 3).getTime() },
    '离线 · 2024-03-05 09:07:03',
  ],
  [{ online: false, lastSeenAt: 0 }, '离线'],
])('the status of %o', (fields, status) => {
  expect(DeviceTexts.statusOf(DeviceView.fromJson({ deviceId: 'a', ...fields }))).toBe(status);
});

// The limit lies between 64 and 65 characters. The emoji takes two UTF-16 units, so 64 of them
// have a `length` of 128 and pass only if whole characters are counted.
test.each([
  ['', '设备名不能为空'],
  ['🖥'.repeat(64), undefined],
  ['名'.repeat(65), '设备名不能超过 64 个字'],
])('the name %s', (name, error) => {
  expect(DeviceTexts.nameError(name)).toBe(error);
});
