/*
 * Checks the conversation list against real channel, agent and presence repositories, with a
 * mocked client and fake timers. A test changes a repository or calls a row action, and the
 * controller marks what is affected and queues a rebuild. A queued rebuild waits on a timer, so
 * order and rows keep their earlier state until settle has moved the clock. Repositories, list and
 * signed-in member are shared variables, set up anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ChannelMosaicDirectory } from '../../data/channels/channel_mosaic_directory';
import { ChannelRepository } from '../../data/channels/channel_repository';
import { SteadyReads } from '../../data/link/steady_reads';
import { MyAgents } from '../../data/people/my_agents';
import { PresenceRepository } from '../../data/people/presence_repository';
import { ChannelMosaic, ChannelSummary } from '../../protocol/channel';
import { GuideAgentLite } from '../../protocol/guide_agent';
import { Message } from '../../protocol/message';
import { ChatListController } from './chat_list_controller';

/** Lets a rebuild run, and what it has led to. */
const settle = () => vi.advanceTimersByTimeAsync(5);
/**
 * Built from local date parts, so that a row reads 12:00 in whatever zone the tests run; twelve
 * hours on is the midnight that begins the next day.
 */
const noon = new Date(2025, 0, 15, 12).getTime();
/**
 * Read through closures by the repository and the list, so that a test can sign in somebody else
 * while a request is under way.
 */
let member: string | undefined;
let channels: ChannelRepository;
let myAgents: MyAgents;
let presence: PresenceRepository;
let list: ChatListController;
const client = {
  hideChannel: vi.fn(),
  muteChannel: vi.fn(),
  pinChannel: vi.fn(),
  fetchChannelPage: vi.fn(),
  fetchChannelBatch: vi.fn(),
};

const chat = (n: number, fields: Partial<ChannelSummary> = {}) =>
  ChannelSummary.of({
    id: `c${n}`,
    name: `${n}`,
    channelType: 'dm',
    peerId: `u${n}`,
    lastActiveTs: noon - n,
    ...fields,
  });
const arrives = (channelId: string, ts: number) =>
  channels.applyMsgNew({
    kind: 'msg.new',
    ts,
    channelId,
    message: Message.of({ id: `m${ts}`, channelId, senderId: 'x', ts }),
  } as never);
const create = (mosaics?: ChannelMosaicDirectory) =>
  new ChatListController({
    channels,
    myAgents,
    presence,
    client,
    mosaics,
    myId: () => member,
    myProfile: () => ({ name: '我', isAgent: false }),
    schedule: (rebuild) => void setTimeout(rebuild),
  });

beforeEach(() => {
  vi.useFakeTimers({ now: noon });
  member = 'me';
  // The mocks outlive a test: the reset drops recorded calls and refusals left by an earlier one,
  // and agreement becomes the default answer.
  for (const call of Object.values(client)) call.mockReset().mockResolvedValue(undefined);
  channels = new ChannelRepository(() => member);
  myAgents = new MyAgents();
  presence = new PresenceRepository(
    {
      fetchPresenceSnapshot: async () => new Map(),
      fetchHumanPresence: async () => new Map(),
    },
    new SteadyReads(),
  );
  channels.setChannels(
    [chat(1, { pinned: true, pinnedAt: 1 }), ...[2, 3, 4, 5].map((n) => chat(n))],
    new Set(),
  );
  // The constructor builds the rows at once, so the channels have to be in place before; the keys
  // are then c1 to c5 without a settle.
  list = create();
});
afterEach(() => {
  list.dispose();
  vi.useRealTimers();
});

test('a burst of events is one change of the order, and only rows that differ are told', async () => {
  const orders = vi.fn();
  list.keys.listen(orders);
  const told: string[] = [];
  for (const key of list.keys.value) list.rowOf(key)?.listen(() => told.push(key));
  // Odd steps go to c5 and even ones to c4, so the last arrivals are c5 at noon + 49 and c4 at
  // noon + 50, which puts c4 first below the pinned c1.
  for (let i = 1; i <= 50; i++) arrives(i % 2 ? 'c5' : 'c4', noon + i);
  // Marks c3 through its peer u3; the row is built again but comes out equal, so its listener
  // stays silent.
  presence.applyHuman({ userId: 'u3', state: 'offline' } as never);
  expect(orders).not.toHaveBeenCalled();
  await settle();
  expect(orders).toHaveBeenCalledTimes(1);
  expect(list.keys.value).toEqual(['c1', 'c4', 'c5', 'c2', 'c3']);
  // c2 no longer follows the pinned row.
  expect(told.sort()).toEqual(['c2', 'c4', 'c5']);
});

test.each([0, 3])(
  'the quick rebuild gives the same rows as a full one, with %d guides',
  async (n) => {
    const guides = [2, 3, 4].map((n) => GuideAgentLite.of({ id: `u${n}`, dmChannelId: `c${n}` }));
    myAgents.set({ agents: [], nextCursor: undefined }, guides.slice(0, n));
    // A fixed seed makes a failing sequence repeat. The first draw is 48271, and 48271 % 4 = 3, so
    // round one makes four changes before its rebuild.
    let seed = 1;
    const random = (n: number) => {
      seed = (seed * 48_271) % 2_147_483_647;
      return seed % n;
    };
    for (let round = 0; round < 60; round++) {
      for (let i = random(4); i >= 0; i--) {
        const id = `c${1 + random(7)}`;
        const act = [
          () => arrives(id, noon + random(9)),
          () => channels.setPinnedLocal(id, random(2) === 0, random(3)),
          () => channels.removeChannelLocal(id),
          () => channels.addRows([chat(Number(id.slice(1)), { lastActiveTs: noon + random(9) })]),
          () => channels.setDraft(id, `${random(3)}`),
          () => {
            list.selected.value = { channelId: id, title: '', locateSeq: 0 };
          },
        ][random(6)];
        act?.();
      }
      await settle();
      // A new list starts with everything marked and so does a full rebuild in its constructor;
      // the selection set afterwards takes one more rebuild, hence the second settle.
      const fresh = create();
      fresh.selected.value = list.selected.value;
      await settle();
      const rowsOf = (of: ChatListController) => of.keys.value.map((key) => of.rowOf(key)?.value);
      expect(rowsOf(list)).toEqual(rowsOf(fresh));
      fresh.dispose();
    }
  },
);

test('nothing is rebuilt in the background; the return catches up', async () => {
  list.setForeground(false);
  arrives('c5', noon + 1);
  await settle();
  expect(list.keys.value[1]).toBe('c2');
  list.setForeground(true);
  await settle();
  expect(list.keys.value[1]).toBe('c5');
});

test('on the next day the times of all rows change', async () => {
  vi.useFakeTimers({ now: noon });
  const open = create();
  arrives('c3', noon);
  await vi.advanceTimersByTimeAsync(1);
  expect(open.rowOf('c3')?.value.time).toBe('12:00');
  // The rebuild reads the clock itself to note its day, so the system time has to move along with
  // the call to setToday.
  vi.setSystemTime(noon + 12 * 3_600_000);
  open.setToday(Date.now());
  await vi.advanceTimersByTimeAsync(1);
  expect(open.rowOf('c3')?.value.time).toBe('昨天');
  open.dispose();
});

test('one guide agent has a plain row, two share one', async () => {
  const guides = [2, 3].map((n) =>
    GuideAgentLite.of({ id: `u${n}`, name: `电脑 ${n}`, dmChannelId: `c${n}` }),
  );
  myAgents.set({ agents: [], nextCursor: undefined }, guides.slice(0, 1));
  await settle();
  expect(list.keys.value).toEqual(['c1', 'c2', 'c3', 'c4', 'c5']);
  myAgents.set({ agents: [], nextCursor: undefined }, guides);
  await settle();
  // The shared row stands in the place of c2, the more recent of the two chats; a message in c3
  // makes that one its representative while the key stays.
  expect(list.keys.value).toEqual(['c1', 'guide-agg', 'c4', 'c5']);
  arrives('c3', noon + 1);
  await settle();
  expect(list.rowOf('guide-agg')?.value).toMatchObject({ channelId: 'c3', badgeText: '1' });
});

test('a refused action is taken back, a pin to its old place', async () => {
  // The later pin time, 5 against 1, puts c2 above c1. Were the refused unpinning of c1 undone
  // with a new time, c1 would come out on top.
  channels.setPinnedLocal('c2', true, 5);
  await settle();
  expect(list.keys.value.slice(0, 2)).toEqual(['c2', 'c1']);
  client.pinChannel.mockRejectedValue(new Error('no'));
  const done = list.togglePin('c1');
  await settle();
  expect(await done).toBe(false);
  await settle();
  expect(list.keys.value.slice(0, 2)).toEqual(['c2', 'c1']);
  expect(list.rowOf('c1')?.value.pinned).toBe(true);

  // Holding the answer back lets the muted row be seen before the refusal undoes it.
  let refuse: (reason: Error) => void = () => {};
  client.muteChannel.mockReturnValue(new Promise((_, reject) => (refuse = reject)));
  const muting = list.toggleMute('c3');
  await settle();
  expect(list.rowOf('c3')?.value.muted).toBe(true);
  refuse(new Error('no'));
  expect(await muting).toBe(false);
  await settle();
  expect(list.rowOf('c3')?.value.muted).toBe(false);
});

test('a conversation leaves once the server has agreed, and is no longer selected', async () => {
  list.selected.value = { channelId: 'c3', title: '3', locateSeq: 0 };
  client.hideChannel.mockRejectedValueOnce(new Error('no'));
  expect(await list.hideChannel('c3')).toBe(false);
  expect(list.selected.value).toBeDefined();
  expect(await list.hideChannel('c3')).toBe(true);
  await settle();
  expect([list.selected.value, list.rowOf('c3')]).toEqual([undefined, undefined]);
});

test('a conversation that is written to as soon as it is deleted comes back as a new row', async () => {
  const row = list.rowOf('c3');
  await list.hideChannel('c3');
  // No timer has run since the deletion. The list has already dropped the row by rebuilding at
  // once; with both changes in one rebuild, the old notifier would be reused.
  channels.applyChannelUpsert({ channel: chat(3) } as never);
  await settle();
  expect([row, undefined]).not.toContain(list.rowOf('c3'));
});

test('an answer that comes after another member signed in changes nothing', async () => {
  const hiding = list.hideChannel('c3');
  member = 'other';
  await hiding;
  expect(channels.channelOf('c3')).toBeDefined();
});

test('group avatars are read for the rows on screen and those around them', async () => {
  const fetchChannelMosaics = vi.fn(async (ids: readonly string[]) => {
    const members = [{ id: 'a', displayName: '安', avatar: undefined, memberType: 'human' }];
    return new Map(ids.map((id) => [id, ChannelMosaic.of({ memberCount: 1, members })]));
  });
  const groups = Array.from({ length: 70 }, (_, i) =>
    ChannelSummary.of({ id: `g${i}`, memberCount: 1, lastActiveTs: 100 - i }),
  );
  channels.setChannels([chat(1), ...groups], new Set());
  const withMosaics = create(new ChannelMosaicDirectory({ fetchChannelMosaics }));
  withMosaics.rowShown('c1');
  await settle();
  expect(fetchChannelMosaics).not.toHaveBeenCalled();
  withMosaics.rowShown('g0');
  await settle();
  expect(fetchChannelMosaics.mock.calls).toEqual([[['g0', 'g1', 'g2']]]);
  expect(withMosaics.rowOf('g0')?.value.mosaic).toMatchObject([{ memberId: 'a', glyph: '安' }]);
  for (let i = 0; i < 60; i++) withMosaics.rowShown(`g${i}`);
  await settle();
  // The 60 rows shown and their neighbours reach the last group: 70 less the 3 already read leaves
  // 67, asked for as 50 and 17.
  expect(fetchChannelMosaics.mock.calls.slice(1).map(([ids]) => ids.length)).toEqual([50, 17]);
  withMosaics.dispose();
});
