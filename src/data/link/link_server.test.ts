import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { type RunningServer, startServer } from '../../../server/start_server';
import { ValueNotifier } from '../../core/notifier';
import type { AppLifecycleState } from '../../platform/app_lifecycle';
import { storesThatNote } from '../testing/link_stand_ins';
import { KelvoWsClient } from './kelvo_ws_client';
import { WsConnectionManager } from './ws_connection_manager';

let server: RunningServer;
let manager: WsConnectionManager;
let calls: string[];
const onIdentifyRejected = vi.fn();

beforeAll(async () => {
  vi.stubGlobal('WebSocket', WebSocket);
  // Port 0 lets the system pick a free port, so the address is known only once the server runs.
  server = await startServer({ port: 0, pace: 0, life: false });
});
afterAll(async () => {
  await server.close();
  vi.unstubAllGlobals();
});

beforeEach(() => {
  calls = [];
  manager = new WsConnectionManager({
    server: server.url,
    lifecycle: { state: new ValueNotifier<AppLifecycleState>('resumed') },
    connectivity: { online: new ValueNotifier(true) },
    receivers: storesThatNote(calls),
    onIdentifyRejected,
    // Random 0 gives the shortest waits, 250 ms before the first new try.
    createClient: (login) => new KelvoWsClient({ ...login, random: () => 0 }),
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  manager.dispose();
  // The server outlives the test, so a fault left on would hit the next one.
  server.faults.clear();
  vi.useRealTimers();
  vi.restoreAllMocks();
  onIdentifyRejected.mockClear();
});

function signIn(): string {
  const { token, user } = server.signIn.open('demo', 'demo1234');
  manager.start(user.id, token);
  return user.id;
}

/** The server of these tests is a real one, on a machine that may be busy. */
const until = (check: () => void) => vi.waitFor(check, 10_000);
/**
 * Passes as soon as the call is in the list, also when it was noted before the wait began.
 */
const called = (call: string) => until(() => expect(calls).toContain(call));

test('the link carries messages, and is back by itself after it was cut', async () => {
  const memberId = signIn();
  await called('resync.runFirstConnect');
  server.faults.dropSockets();
  await called('resync.runReconnect');

  const channel = [...server.world.channels.values()].find(({ members }) => members.has(memberId));
  const frame = { kind: 'msg.send', channelId: channel?.id, text: '你好', clientMsgId: 'c-1' };
  // A plain true, not a promise, shows that the link was already heard again.
  expect(manager.sendJson(frame)).toBe(true);
  await called('messages.applyServerMessage');
});

test('a refusal for the moment is overcome, one for good ends the sign-in', async () => {
  server.faults.refuseIdentify = { code: 'SERVER_UNAVAILABLE', error: '' };
  signIn();
  // Waits for a sign of the refusal before the fault is lifted; otherwise the first identify might
  // simply succeed.
  await until(() => expect(console.warn).toHaveBeenCalled());
  server.faults.clear();
  await called('resync.runFirstConnect');
  expect(onIdentifyRejected).not.toHaveBeenCalled();

  manager.stop();
  manager.start('demo', 'no token of this server');
  await until(() => expect(onIdentifyRejected).toHaveBeenCalledOnce());
  expect(manager.state.value).toBe('disconnected');
});

test('a server that never answers does not keep the data back', async () => {
  server.faults.ignoreIdentify = true;
  // Fakes just these two, so the real network traffic goes on while the timeouts stand still until
  // advanced.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Listens before the sign-in, so the change of state cannot be missed.
  const connected = new Promise<void>((resolve) => {
    manager.state.listen((state) => state === 'connected' && resolve());
  });
  signIn();
  await connected;
  // The data is held back for 8000 ms: nothing at 7999, the first sync one millisecond later.
  vi.advanceTimersByTime(7999);
  expect(calls).not.toContain('resync.runFirstConnect');
  vi.advanceTimersByTime(1);
  expect(calls).toContain('resync.runFirstConnect');
});
