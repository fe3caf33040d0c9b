/*
 * Runs the connection manager with a real KelvoWsClient over fake sockets and a fake clock, and
 * checks what goes over the wire and which receivers get called. Apart from the address check,
 * tests begin with a member already signed in, then play the server by letting a socket open and
 * answer, or the platform by changing the lifecycle and connectivity notifiers. `sockets.all`
 * counts connection attempts, while the call log is emptied by each look, so an expectation covers
 * what happened since the previous one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import { StandInSockets, storesThatNote } from '../testing/link_stand_ins';
import { KelvoWsClient } from './kelvo_ws_client';
import { WsConnectionManager, wsUrl } from './ws_connection_manager';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function startedManager() {
  const sockets = new StandInSockets();
  const calls: string[] = [];
  const lifecycle = { state: new ValueNotifier<AppLifecycleState>('resumed') };
  const connectivity = { online: new ValueNotifier(true) };
  const onIdentifyRejected = vi.fn();
  const manager = new WsConnectionManager({
    server: 'https://server',
    lifecycle,
    connectivity,
    receivers: storesThatNote(calls),
    onIdentifyRejected,
    // A fixed random value keeps the client's retry delay the same in each run, which the exact
    // 250 ms step further down relies on.
    createClient: (login) =>
      new KelvoWsClient({ ...login, openSocket: sockets.open, random: () => 0 }),
  });
  manager.start('m1', 't1');
  return {
    manager,
    sockets,
    lifecycle,
    connectivity,
    onIdentifyRejected,
    identify: () => {
      sockets.last.accept();
      sockets.last.hear({ kind: 'identify.ack', ok: true });
    },
    /** What was called since the last look, of one store or of all. */
    takeCalls: (of = '') => calls.splice(0).filter((call) => call.startsWith(of)),
  };
}

test('the live endpoint is as secure as the server', () => {
  expect(wsUrl('https://a.example')).toBe('wss://a.example/ws/client');
  expect(wsUrl('http://localhost:8080')).toBe('ws://localhost:8080/ws/client');
});

describe('identification', () => {
  test('a silent server holds up the data for 8 s, and only once', () => {
    const { manager, sockets, takeCalls } = startedManager();
    sockets.last.accept();
    void manager.sendJson({ kind: 'msg.send' });
    // One millisecond short of the 8000 ms wait: the message is still held back behind `identify`
    // and no resync has run.
    vi.advanceTimersByTime(7999);
    expect([takeCalls('resync'), sockets.last.sentKinds]).toEqual([[], ['identify']]);
    vi.advanceTimersByTime(1);
    expect(takeCalls('resync')).toEqual(['resync.runFirstConnect']);
    expect(sockets.last.sentKinds).toEqual(['identify', 'msg.send']);

    // The overdue mark outlives the connection, so this one lets frames out as soon as it opens
    // and sets no timer. That is why 20 s bring no resync; the late answer does, as a reconnect
    // since the first round has already run.
    manager.suspectHalfOpen();
    sockets.last.accept();
    expect(manager.sendJson({ kind: 'msg.send' })).toBe(true);
    vi.advanceTimersByTime(20_000);
    expect(takeCalls('resync')).toEqual([]);
    sockets.last.hear({ kind: 'identify.ack', ok: true });
    expect(takeCalls('resync')).toEqual(['resync.runReconnect']);

    // That answer also cleared the mark, so a third connection waits the full 8 s again.
    manager.suspectHalfOpen();
    sockets.last.accept();
    vi.advanceTimersByTime(8000);
    expect(takeCalls('resync')).toEqual(['resync.runReconnect']);
    manager.dispose();
    expect(vi.getTimerCount()).toBe(0);
  });

  test('a server that is not available is asked again later', () => {
    const { manager, sockets, onIdentifyRejected } = startedManager();
    sockets.last.accept();
    sockets.last.hear({ kind: 'identify.ack', ok: false, code: 'SERVER_UNAVAILABLE' });
    expect(manager.state.value).toBe('disconnected');
    vi.advanceTimersByTime(250);
    expect(sockets.all).toHaveLength(2);
    expect(onIdentifyRejected).not.toHaveBeenCalled();
    manager.stop();
  });

  test('any other refusal ends the link and the sign-in', () => {
    const { manager, sockets, onIdentifyRejected } = startedManager();
    // Signing out stops the manager from within the callback. It has stopped itself by then, so
    // the second `stop` finds no client and returns.
    onIdentifyRejected.mockImplementation(() => manager.stop());
    sockets.last.accept();
    sockets.last.hear({ kind: 'identify.ack', ok: false });
    expect(onIdentifyRejected).toHaveBeenCalledOnce();
    expect([manager.state.value, vi.getTimerCount()]).toEqual(['disconnected', 0]);
    expect(manager.sendJson({})).toBe(false);
  });
});

describe('background and foreground', () => {
  test('coming back makes a fresh connection and brings the data up to date', () => {
    const { manager, sockets, lifecycle, identify, takeCalls } = startedManager();
    identify();
    takeCalls();
    lifecycle.state.value = 'paused';
    expect(takeCalls()).toEqual([
      'decisions.flushDismisses',
      'projects.deferMergeWindow',
      'presence.setBackground true',
      'contacts.setBackground true',
    ]);
    expect(sockets.last.sent.at(-1)).toMatchObject({ kind: 'client.state', foreground: false });
    expect(sockets.last.closed).toBe(false);

    // `inactive` already counts as visible, so leaving `paused` for it opens the new socket. The
    // `resumed` that follows finds a connection under way rather than `disconnected` and must not
    // open a third.
    lifecycle.state.value = 'inactive';
    expect(sockets.all).toHaveLength(2);
    lifecycle.state.value = 'resumed';
    expect(sockets.all).toHaveLength(2);
    identify();
    expect(sockets.last.sent.at(-1)).toMatchObject({ kind: 'client.state', foreground: true });
    expect(takeCalls('resync')).toEqual(['resync.runReconnect']);
    manager.stop();
  });

  test('an app that only lost the focus keeps its connection', () => {
    const { manager, sockets, lifecycle, identify } = startedManager();
    identify();
    // `inactive` is not background, yet the server hears `foreground: false`, since only `resumed`
    // counts as foreground there. The socket stays, and the frames of both changes go out on it.
    lifecycle.state.value = 'inactive';
    lifecycle.state.value = 'resumed';
    expect(manager.sendJson({ kind: 'msg.send' })).toBe(true);
    expect(sockets.last.sent.map(({ kind, foreground }) => [kind, foreground])).toEqual([
      ['identify', undefined],
      ['client.state', true],
      ['client.state', false],
      ['client.state', true],
      ['msg.send', undefined],
    ]);
    manager.stop();
  });

  test('a sign-in that ended in the background leaves the next one to read what it looks at', () => {
    const { manager, lifecycle, takeCalls } = startedManager();
    lifecycle.state.value = 'paused';
    // `stop` ends the lifecycle subscription, so the manager does not hear the `resumed` below;
    // the receivers stay set to background until `start` reads the state afresh.
    manager.stop();
    lifecycle.state.value = 'resumed';
    takeCalls();
    manager.start('m2', 't2');
    expect(takeCalls()).toEqual(
      expect.arrayContaining(['presence.setBackground false', 'contacts.setBackground false']),
    );
    manager.stop();
  });

  // Each row holds a kind, the calls it causes in the foreground, joined by blanks in their order,
  // and those in the background.
  test.each([
    ['msg.new', 'messages.applyServerMessage channels.applyMsgNew', 'the same'],
    ['project.changed', 'projects.applyProjectChanged', 'projects.deferProjectChanged'],
    ['project.task.step', 'projects.applyTaskStep', ''],
    ['project.task.note', 'projects.applyTaskNote', ''],
    ['friend.updated', 'friends.applyFriendUpdated', ''],
    ['org.updated', 'orgApprovals.applyOrgUpdated', ''],
  ])('%s goes to %s, in the background to %s', (kind, foreground, background) => {
    const { manager, sockets, lifecycle, identify, takeCalls } = startedManager();
    identify();
    takeCalls();
    sockets.last.hear({ kind });
    expect(takeCalls().join(' ')).toBe(foreground);
    lifecycle.state.value = 'paused';
    takeCalls();
    // The suspended socket still hears frames, so the router decides by the background flag it is
    // given.
    sockets.last.hear({ kind });
    expect(takeCalls().join(' ')).toBe(background === 'the same' ? foreground : background);
    manager.stop();
  });
});

test('without a network nothing waits: one more try shows that there is none', async () => {
  const { manager, sockets, connectivity, identify } = startedManager();
  identify();
  connectivity.online.value = false;
  const sent = manager.sendJson({ kind: 'msg.send' });
  // Sending opens a second socket even while offline, and the frame waits for it. When that fails
  // too, the link is disconnected with no network, so the waiting frame is dropped and its promise
  // gives false.
  expect(sockets.all).toHaveLength(2);
  sockets.last.close();
  expect(await sent).toBe(false);
  manager.stop();
});

test('without a network the link waits; with one it is back at once, in the foreground', () => {
  const { manager, sockets, connectivity, lifecycle, identify } = startedManager();
  identify();
  connectivity.online.value = false;
  expect([sockets.last.closed, manager.state.value]).toEqual([true, 'disconnected']);
  connectivity.online.value = true;
  expect(sockets.all).toHaveLength(2);

  lifecycle.state.value = 'paused';
  connectivity.online.value = false;
  connectivity.online.value = true;
  // In the background neither the return of the network nor a retry timer may open a third socket.
  vi.advanceTimersByTime(60_000);
  expect(sockets.all).toHaveLength(2);
  manager.stop();
});

test('the push registration is told once a connection', () => {
  const { manager, sockets, identify } = startedManager();
  // Before the server has accepted the sign-in the id is only remembered; the acknowledgement
  // sends it.
  manager.updateRegistrationId('r1');
  identify();
  manager.updateRegistrationId('');
  manager.updateRegistrationId('r1');
  expect(sockets.last.sentKinds).toEqual(['identify', 'client.state']);
  expect(sockets.last.sent.at(-1)).toMatchObject({ registrationId: 'r1' });
  // What was told belongs to one connection, so the next one gets the id again without a new
  // update.
  manager.suspectHalfOpen();
  identify();
  expect(sockets.last.sent.at(-1)).toMatchObject({ registrationId: 'r1' });
  manager.stop();
});

test('an unknown kind is reported once', () => {
  const { manager, sockets, identify } = startedManager();
  identify();
  for (const kind of ['brand.new', 'brand.new', '']) sockets.last.hear({ kind });
  expect(console.warn).toHaveBeenCalledOnce();
  manager.stop();
});
