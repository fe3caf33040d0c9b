/*
 * Checks which readings a first connect and a reconnect start, which are dropped once a round is
 * stale, and how failures are tried again. The stub collaborators push a name into one shared
 * array, and the tests compare that array. The retry logic is the real `SteadyReads`, so pauses
 * and give-up rules are exercised together with the coordinator. A test sets held or failing names
 * before it starts a round, since a reading looks its name up when it is called.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { ResyncCoordinator } from './resync_coordinator';
import { SteadyReads } from './steady_reads';

// The retry test installs fake timers; left in place they would stall the timers of later tests.
afterEach(() => {
  vi.useRealTimers();
});

/** Every reading is noted; one whose name is held back waits for its release, or fails with it. */
function coordinator({ memberId = 'm1', hasTicket = true } = {}) {
  const calls: string[] = [];
  const held = new Map<string, Promise<void>>();
  const reading = (name: string) => async () => {
    // Noted before the wait, so a held or failing reading still counts as a try.
    calls.push(name);
    await held.get(name);
  };
  const channelWindow = {
    keepIds: undefined as (() => ReadonlySet<string>) | undefined,
    loadFirst: reading('channels'),
    abandon: vi.fn(),
    ensureGuides: () => void calls.push('guides'),
  };
  const reads = new SteadyReads();
  const resync = new ResyncCoordinator({
    reads,
    currentMemberId: () => memberId,
    myAgents: { ids: ['a1', 'a2'] },
    channels: { markChannelsSyncSettled: () => void calls.push('settled') },
    channelWindow,
    channelMembers: { refreshOpenSettings: () => void calls.push('open members') },
    messages: {
      invalidateHistory: () => void calls.push('invalidate'),
      refetchHistory: (channelId) => reading(`history ${channelId}`)(),
    },
    sessions: { followServer: (channelId) => reading(`session ${channelId}`)() },
    presence: {
      onConnected: reading('presence'),
      agentStatusOf: (id) => void calls.push(`status ${id}`),
    },
    notifyPrefs: { refresh: reading('prefs') },
    friends: {
      refreshBadges: reading('badges'),
      refreshLists: reading('friends'),
    },
    orgApprovals: { reload: reading('orgs'), refreshOpenPending: reading('pending') },
    projects: { handleConnectionState: () => void calls.push('projects') },
    loadMyAgents: reading('agents'),
    mediaTickets: { isFresh: hasTicket, refreshNow: reading('ticket') },
    retryAttachments: () => void calls.push('attachments'),
  });
  resync.onReconnected = (channelId) => void calls.push(`reconnected ${channelId}`);
  return {
    resync,
    reads,
    calls,
    channelWindow,
    hold(name: string) {
      const { promise, resolve } = release();
      held.set(name, promise);
      return resolve;
    },
    fail(name: string, error = new Error(name)) {
      const failure = Promise.reject(error);
      // Marks the rejection as handled, as it may exist before a reading awaits it. Awaiting
      // `failure` itself still throws.
      failure.catch(() => {});
      held.set(name, failure);
    },
    succeed: (name: string) => held.delete(name),
  };
}

function release() {
  let resolve = () => {};
  // The executor runs synchronously, so `resolve` is already the real one when it is returned.
  const promise = new Promise<void>((done) => {
    resolve = done;
  });
  return { promise, resolve };
}

test('the first round reads the lists, and again the chat that was opened before the link', async () => {
  const { resync, calls } = coordinator();
  resync.activeChannelSource = () => 'c1';
  await resync.runFirstConnect();
  // Sorting ignores the order of parallel readings, yet the match is exact: with a fresh ticket,
  // neither 'ticket' nor 'attachments' may appear.
  expect(calls.toSorted()).toEqual(
    [
      ...[
        'channels',
        'presence',
        'prefs',
        'projects',
        'agents',
        'guides',
        'status a1',
        'status a2',
      ],
      ...['open members', 'badges', 'orgs', 'pending', 'friends'],
      ...['invalidate', 'history c1', 'session c1'],
    ].toSorted(),
  );
});

test('after a start without a network, the first round also brings the media', async () => {
  const { resync, calls } = coordinator({ hasTicket: false });
  await resync.runFirstConnect();
  expect(calls).toEqual(expect.arrayContaining(['ticket', 'attachments']));
});

test('a reconnect also brings back the open chat, the media and the decisions', async () => {
  const { resync, calls, channelWindow } = coordinator();
  resync.activeChannelSource = () => 'c1';
  // `keepIds` was installed by the constructor but asks the source at each call, so a source set
  // afterwards counts.
  expect([...(channelWindow.keepIds?.() ?? [])]).toEqual(['c1']);
  await resync.runReconnect();
  expect(calls).toEqual(
    expect.arrayContaining(['invalidate', 'history c1', 'session c1', 'ticket', 'attachments']),
  );
  expect(calls).toContain('reconnected c1');

  // Emptied in place, because the stubs hold this same array.
  calls.length = 0;
  resync.activeChannelSource = undefined;
  await resync.runReconnect();
  expect(calls).toContain('invalidate');
  expect(calls).toContain('reconnected undefined');
  expect(calls.filter((call) => call.startsWith('history'))).toEqual([]);
});

test('a round that was overtaken or ended does nothing more with what arrives', async () => {
  const { resync, calls, channelWindow, hold } = coordinator();
  const release = hold('agents');
  const older = resync.runFirstConnect();
  await vi.waitFor(() => expect(calls).toContain('agents'));
  resync.abandonRound();
  release();
  await older;
  expect(channelWindow.abandon).toHaveBeenCalledOnce();
  // Unsorted on purpose: these start synchronously, in this order. The missing 'guides' and 'open
  // members' show that the stale round stopped after its agents arrived.
  expect(calls).toEqual(['channels', 'presence', 'prefs', 'projects', 'agents', 'invalidate']);
});

test('no reading keeps the others from theirs', async () => {
  const { resync, calls, fail } = coordinator();
  for (const name of ['channels', 'presence', 'agents', 'badges', 'orgs', 'pending', 'ticket']) {
    fail(name);
  }
  await resync.runReconnect();
  // 'settled' comes from the failed channel list, 'attachments' follows the failed ticket, and
  // 'friends' runs after badges and approvals failed.
  expect(calls).toEqual(expect.arrayContaining(['settled', 'attachments', 'friends']));
});

test('what fails is tried again, less and less often, until it works or the link goes', async () => {
  vi.useFakeTimers();
  const { resync, reads, calls, fail, succeed } = coordinator();
  const count = (name: string) => calls.filter((call) => call === name).length;
  resync.activeChannelSource = () => 'c1';
  for (const name of ['channels', 'history c1', 'agents']) fail(name);
  fail('badges', new KelvoApiError({ status: 403, error: 'not allowed' }));
  await resync.runReconnect();
  await vi.advanceTimersByTimeAsync(8000);
  // With pauses of 1, 2 and 4 s, tries fall at 0, 1, 3 and 7 s, which makes four; the next is due
  // at 15 s. The 403 counts as final, so badges are read once.
  expect(['channels', 'history c1', 'agents', 'badges'].map(count)).toEqual([4, 4, 4, 1]);

  succeed('channels');
  resync.activeChannelSource = () => 'c2';
  await vi.advanceTimersByTimeAsync(60_000);
  // At 15 s channels succeed on their fifth try. The history retry finds c2 open instead of c1, so
  // it ends without reading either.
  expect(['channels', 'history c1', 'history c2'].map(count)).toEqual([5, 4, 0]);
  expect(calls).not.toContain('guides');

  const before = count('agents');
  reads.handleConnectionState('connecting');
  // Far beyond the longest pause of 60 s, so the pending timer does fire, sees that the connection
  // changed and ends without reading.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(count('agents')).toBe(before);
});

test('without a member no list is read, nor said to be complete', async () => {
  const { resync, calls } = coordinator({ memberId: '' });
  await resync.runFirstConnect();
  // The member check comes before `loadFirst`, so nothing can fail there and the list is not
  // marked settled either.
  expect(calls).not.toContain('channels');
  expect(calls).not.toContain('settled');
});
