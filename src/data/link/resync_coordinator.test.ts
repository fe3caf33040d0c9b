import { expect, test, vi } from 'vitest';
import { ResyncCoordinator } from './resync_coordinator';

/** Every reading is noted; one whose name is held back waits for its release, or fails with it. */
function coordinator({ memberId = 'm1' }: { memberId?: string } = {}) {
  const calls: string[] = [];
  const held = new Map<string, Promise<void>>();
  const reading = (name: string) => async () => {
    calls.push(name);
    await held.get(name);
  };
  const channelWindow = {
    keepIds: undefined as (() => ReadonlySet<string>) | undefined,
    loadFirst: reading('channels'),
    abandon: vi.fn(),
    ensureGuides: () => void calls.push('guides'),
  };
  const resync = new ResyncCoordinator({
    currentMemberId: () => memberId,
    channels: {
      myAgentIds: ['a1', 'a2'],
      markChannelsSyncSettled: () => void calls.push('settled'),
    },
    channelWindow,
    channelMembers: { refreshOpenSettings: () => void calls.push('open members') },
    messages: {
      invalidateHistory: () => void calls.push('invalidate'),
      refetchHistory: async (channelId) => void calls.push(`history ${channelId}`),
    },
    presence: {
      onConnected: reading('presence'),
      agentStatusOf: (id) => void calls.push(`status ${id}`),
    },
    friends: {
      refreshBadges: reading('badges'),
      flushDeferredContacts: reading('deferred contacts'),
    },
    orgApprovals: { reload: reading('orgs'), refreshOpenPending: reading('pending') },
    projects: { handleConnectionState: () => void calls.push('projects') },
    loadMyAgents: reading('agents'),
    refreshMediaTicket: reading('ticket'),
    retryAttachments: () => void calls.push('attachments'),
  });
  resync.onReconnected = (channelId) => void calls.push(`reconnected ${channelId}`);
  return {
    resync,
    calls,
    channelWindow,
    hold(name: string) {
      const { promise, resolve } = release();
      held.set(name, promise);
      return resolve;
    },
    fail(name: string) {
      const failure = Promise.reject(new Error(name));
      failure.catch(() => {});
      held.set(name, failure);
    },
  };
}

function release() {
  let resolve = () => {};
  const promise = new Promise<void>((done) => {
    resolve = done;
  });
  return { promise, resolve };
}

test('the first round reads the lists, and again the chat that was opened before the link', async () => {
  const { resync, calls } = coordinator();
  resync.activeChannelSource = () => 'c1';
  await resync.runFirstConnect();
  expect(calls.toSorted()).toEqual(
    [
      ...['channels', 'presence', 'projects', 'agents', 'guides', 'status a1', 'status a2'],
      ...['open members', 'badges', 'orgs', 'pending', 'deferred contacts'],
      ...['invalidate', 'history c1'],
    ].toSorted(),
  );
});

test('a reconnect also brings back the open chat, the media and the decisions', async () => {
  const { resync, calls, channelWindow } = coordinator();
  resync.activeChannelSource = () => 'c1';
  expect([...(channelWindow.keepIds?.() ?? [])]).toEqual(['c1']);
  await resync.runReconnect();
  expect(calls).toEqual(
    expect.arrayContaining(['invalidate', 'history c1', 'ticket', 'attachments']),
  );
  expect(calls).toContain('reconnected c1');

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
  expect(calls).toEqual(['channels', 'presence', 'projects', 'agents', 'invalidate']);
});

test('no reading keeps the others from theirs', async () => {
  const { resync, calls, fail } = coordinator();
  for (const name of ['channels', 'presence', 'agents', 'badges', 'orgs', 'pending', 'ticket']) {
    fail(name);
  }
  await resync.runReconnect();
  expect(calls).toEqual(expect.arrayContaining(['settled', 'attachments', 'deferred contacts']));
});

test('without a member no list is read, nor said to be complete', async () => {
  const { resync, calls } = coordinator({ memberId: '' });
  await resync.runFirstConnect();
  expect(calls).not.toContain('channels');
  expect(calls).not.toContain('settled');
});
