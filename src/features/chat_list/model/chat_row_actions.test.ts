/*
 * Checks how a member's own change to a chat holds up against late or lost answers, a broken link
 * and changes from elsewhere. The simulated server separates carrying out a request, answering it
 * and delivering live events, and each test puts these in an awkward order. What counts is the row
 * in the repository, mostly beside the result of the call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SimulatedChannels } from '../../../data/testing/simulated_channels';
import { ChatRowActions } from './chat_row_actions';

let world: SimulatedChannels;
let actions: ChatRowActions;

/**
 * Read anew on each call, and undefined once the chat is gone from the repository.
 */
const row = () => world.repository.channelOf('c0');
const settle = async () => {
  // Several rounds, since an answer or a timer can lead to a further request.
  for (let i = 0; i < 3; i++) {
    world.settle();
    await vi.advanceTimersByTimeAsync(1000);
  }
};
/** The server does what the member asked for; its answer is still on its way. */
const served = () => {
  // Takes the oldest open request, so it has to be called before others are queued ahead. The
  // request is returned for the test to answer or fail later.
  const [request] = world.requests;
  if (!request) throw new Error('nothing was asked');
  world.serve(request);
  return request;
};

beforeEach(async () => {
  vi.useFakeTimers();
  world = new SimulatedChannels(3);
  const { repository: channels, client } = world;
  actions = new ChatRowActions({ channels, client, myId: () => 'me' });
  world.connect();
  await settle();
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['listed', () => {}],
  ['hidden', () => world.hide('c0')],
])(
  'what another device set while the link was down holds, however late the own change of a %s chat is answered',
  async (_, change) => {
    void actions.toggleMute('c0');
    const muting = served();
    change();
    // The live link reports the own change before it breaks, so only what comes afterwards is
    // news.
    while (world.events.length > 0) world.deliver();
    world.disconnect();
    world.set('c0', { muted: false });
    world.post('c0');
    world.connect();
    // The own call is still first in the queue; skipping it lets the reads after the reconnect go
    // first.
    for (const request of world.requests.slice(1)) world.serve(request);
    // This answer tells of muting, which is older than the unmuting already read, and must not
    // bring it back.
    world.reply(muting);
    await settle();
    expect(row()?.muted).toBe(false);
  },
);

test('a chat that a message brought back while the link was down stays, however late the hiding is answered', async () => {
  void actions.hide('c0');
  const hiding = served();
  world.disconnect();
  world.post('c0');
  world.connect();
  for (const request of world.requests.slice(1)) world.serve(request);
  // The late success of the hiding must not remove a chat that a newer message has returned to the
  // list.
  world.reply(hiding);
  await settle();
  expect(row()).toBeDefined();
});

test('a chat that was hidden while the link was down stays away, however late a change of it is answered', async () => {
  world.post('c0');
  await settle();
  void actions.togglePin('c0');
  const pinning = served();
  world.disconnect();
  world.hide('c0');
  world.connect();
  for (const request of world.requests.slice(1)) world.serve(request);
  // The answer concerns a chat that is now hidden, and must not put it back.
  world.reply(pinning);
  await settle();
  expect(row()).toBeUndefined();
});

/**
 * Name, change and proof for the tables below. The arrows matter: world and actions are only set
 * before each test, after this table is built.
 */
const changes = [
  ['muted', () => actions.toggleMute('c0'), () => row()?.muted === true],
  ['pinned', () => actions.togglePin('c0'), () => row()?.pinned === true],
  ['deleted', () => actions.hide('c0'), () => !row()],
] as const;

test.each(changes)('a chat is %s though the answer got lost', async (_, change, isChanged) => {
  const changing = change();
  world.fail(served());
  // Without the events, only reading from the server again can show that the change was made.
  world.events = [];
  await settle();
  expect([await changing, isChanged()]).toEqual([true, true]);
});

test.each(changes)(
  'a chat is %s when the live link alone tells so',
  async (_, change, isChanged) => {
    const changing = change();
    const request = served();
    world.deliver();
    world.fail(request);
    await vi.advanceTimersByTimeAsync(0);
    // Reading again fails as well, which leaves the delivered event as the only proof. The copy
    // keeps the loop apart from changes to the queue.
    for (const other of [...world.requests]) world.fail(other);
    expect([await changing, isChanged()]).toEqual([true, true]);
  },
);

test.each(changes)('a chat is not %s when the call got lost', async (_, change, isChanged) => {
  // The chat is no longer on the list's first page.
  for (let i = 0; i < 5; i++) world.post(world.open().id);
  await settle();
  const changing = change();
  // Failed without being served, so the server never made the change: the call must give false and
  // the row stay as it was.
  for (const request of [...world.requests]) world.fail(request);
  await settle();
  expect([await changing, isChanged()]).toEqual([false, false]);
});

test.each([
  ['mute', () => actions.toggleMute('c0')],
  ['pin', () => actions.togglePin('c0')],
])('of two quick taps on %s the server hears the last one last', async (_, toggle) => {
  const before = row();
  void toggle();
  // Kept before the second tap, to be served after whatever that tap sends. If the second call
  // waits for the first, the loop below has nothing to do.
  const [first] = world.requests;
  void toggle();
  // Whatever was asked after the first call overtakes it.
  for (const request of world.requests.slice(1)) world.serve(request);
  if (first) world.serve(first);
  await settle();
  await settle();
  // Two toggles cancel out, so both the client and the server must end where they began.
  expect(row()).toMatchObject({ muted: before?.muted, pinned: before?.pinned });
  expect(world.rows.find(({ id }) => id === 'c0')).toMatchObject({ muted: false, pinned: false });
});
