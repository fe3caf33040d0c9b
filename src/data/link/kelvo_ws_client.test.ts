import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { KelvoEnvelope } from '../../protocol/client_envelope_decoder';
import { StandInSockets } from '../testing/link_stand_ins';
import { KelvoWsClient } from './kelvo_ws_client';

beforeEach(() => {
  // Fakes Date along with the timers, so advancing the timers also moves the time that the client
  // and waitForNext read.
  vi.useFakeTimers({ now: 1_700_000_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * With random at 0 a reconnect waits half its span, so the first one comes after 500 × 0.5 = 250
 * ms.
 */
function connectingClient(random = 0) {
  const sockets = new StandInSockets();
  const client = new KelvoWsClient({
    url: 'ws://server/ws/client',
    memberId: 'm1',
    token: 't1',
    openSocket: sockets.open,
    random: () => random,
  });
  client.connect();
  return { client, sockets };
}

/**
 * Opening alone is not enough: the client counts as heard after the positive ack, and until then
 * sendJson gives a promise instead of true.
 */
function connectedClient(random = 0) {
  const { client, sockets } = connectingClient(random);
  sockets.last.accept();
  sockets.last.hear({ kind: 'identify.ack', ok: true });
  return { client, sockets };
}

/** How long the client waits before it tries again. */
function waitForNext(sockets: StandInSockets): number {
  const start = Date.now();
  const tries = sockets.all.length;
  // Runs timer by timer, since a clock tick may come before the reconnect. A reconnect must be
  // pending, or the loop finds no end.
  while (sockets.all.length === tries) vi.advanceTimersToNextTimer();
  return Date.now() - start;
}

describe('while a link is being made', () => {
  test('frames wait until the server knows the member, and go out in their order', async () => {
    const { client, sockets } = connectingClient();
    const first = client.sendJson({ kind: 'first' });
    sockets.last.accept();
    // The socket is open now, but without an ack this frame has to queue behind the first.
    const second = client.sendJson({ kind: 'second' });
    expect(sockets.last.sent).toEqual([expect.objectContaining({ memberId: 'm1', token: 't1' })]);
    sockets.last.hear({ kind: 'identify.ack', ok: true });
    expect(client.sendJson({ kind: 'third' })).toBe(true);
    expect(sockets.last.sentKinds).toEqual(['identify', 'first', 'second', 'third']);
    expect(await Promise.all([first, second])).toEqual([true, true]);
    client.close();
  });

  test('a lost try does not lose them, 10 s without a link do', async () => {
    const { client, sockets } = connectingClient();
    const lost = client.sendJson({ kind: 'lost' });
    vi.advanceTimersByTime(5000);
    const kept = client.sendJson({ kind: 'kept' });
    sockets.last.close();
    // The new try comes 250 ms into this step. At its end the first frame has waited 10 s and is
    // given up, the second only 5 s.
    vi.advanceTimersByTime(5000);
    expect(await lost).toBe(false);
    sockets.last.accept();
    sockets.last.hear({ kind: 'identify.ack', ok: true });
    expect(await kept).toBe(true);
    expect(sockets.last.sentKinds).toEqual(['identify', 'kept']);
    client.close();
  });

  test('whoever sends between two tries has the next one made now', async () => {
    const { client, sockets } = connectingClient();
    for (let n = 0; n < 6; n++) {
      sockets.last.close();
      // Skipped after the sixth loss, which leaves the client between two tries, with 5000 ms
      // still to wait.
      if (n < 5) vi.advanceTimersToNextTimer();
    }
    const tries = sockets.all.length;
    const sent = client.sendJson({});
    expect(sockets.all).toHaveLength(tries + 1);
    client.close();
    expect(await sent).toBe(false);
  });

  test('putting the app away does not keep them from going out', async () => {
    const { client, sockets } = connectingClient();
    const sent = client.sendJson({ kind: 'msg.send' });
    client.suspend();
    // The waiting frame keeps the suspended client from resting, so this loss still leads to a new
    // try after 250 ms.
    sockets.last.close();
    vi.advanceTimersByTime(250);
    sockets.last.accept();
    sockets.last.hear({ kind: 'identify.ack', ok: true });
    expect(await sent).toBe(true);
    // Nothing waits any more, so this loss is not followed by a third socket.
    sockets.last.close();
    vi.advanceTimersByTime(600_000);
    expect(sockets.all).toHaveLength(2);
    client.close();
  });
});

test('frames that are no envelope do no harm', () => {
  const { client, sockets } = connectedClient();
  const heard: KelvoEnvelope['kind'][] = [];
  client.pushStream.listen(({ kind }) => heard.push(kind));
  // In turn: not a string, not JSON, an array, null and a number. None of them gets as far as the
  // push stream.
  for (const frame of [new Uint8Array(2), 'not json', '[{"kind":"msg.new"}]', 'null', '3']) {
    sockets.last.hearRaw(frame);
  }
  sockets.last.hear({ kind: 'msg.new' });
  sockets.last.hear({ kind: 'brand.new' });
  expect(heard).toEqual(['msg.new', 'unknown']);
  expect(client.state.value).toBe('connected');
  client.close();
});

describe('connecting again', () => {
  // The span doubles from 500 ms up to 10 000 and is multiplied by random + 0.5. The sixth would
  // be 16 000, is cut to 10 000, and gives 5000 at random 0 or 14 990 at 0.999.
  test.each([
    [0, [250, 500, 1000, 2000, 4000, 5000, 5000]],
    [0.999, [750, 1499, 2998, 5996, 11992, 14990, 14990]],
  ])('waits longer each time, by chance %f of the span', (random, delays) => {
    const { client, sockets } = connectedClient(random);
    sockets.last.close();
    // The pair waits for a socket, then closes it unopened; [0] keeps the wait. Without an ack the
    // count of attempts goes on rising.
    expect(delays.map(() => [waitForNext(sockets), sockets.last.close()][0])).toEqual(delays);

    waitForNext(sockets);
    sockets.last.accept();
    sockets.last.hear({ kind: 'identify.ack', ok: true });
    sockets.last.close();
    // The ack has set the attempts back to 0, so the delays start over.
    expect(waitForNext(sockets)).toBe(delays[0]);
    client.close();
  });

  test('a device that slept gets a fresh connection', () => {
    const { client, sockets } = connectedClient();
    vi.advanceTimersByTime(29_999);
    // The tick comes 89 990 ms after the clock started, just within the limit of 90 000. The next
    // one comes 90 001 ms after it, and that counts as sleep.
    vi.setSystemTime(Date.now() + 59_990);
    vi.advanceTimersByTime(1);
    expect(sockets.all).toHaveLength(1);
    vi.setSystemTime(Date.now() + 60_001);
    vi.advanceTimersByTime(30_000);
    expect(sockets.all).toHaveLength(2);
    expect(sockets.all[0]?.closed).toBe(true);
    client.close();
  });

  test('a forced one does not wait for a slow opening, nor for what the old one still tells', () => {
    const { client, sockets } = connectedClient();
    client.suspectHalfOpen();
    const slow = sockets.last;
    client.forceReconnect();
    expect([slow.closed, sockets.all.length]).toEqual([true, 3]);
    sockets.last.accept();
    // The abandoned socket is no longer the current one, so its opening must not send an identify.
    slow.accept();
    expect(slow.sent).toEqual([]);
    expect(client.state.value).toBe('connected');
    client.close();
  });

  test('not in the background, where an open connection stays and an opening is given up', () => {
    const { client, sockets } = connectedClient();
    client.suspend();
    // Does nothing while the client is suspended with an empty queue; the open socket stays and
    // still takes the next frame.
    client.forceReconnect();
    expect(client.sendJson({})).toBe(true);
    sockets.last.close();
    vi.advanceTimersByTime(600_000);
    expect(sockets.all).toHaveLength(1);

    client.resume();
    // Needed because resume restarts the clock but makes no connection itself. The suspend that
    // follows then meets a socket still opening and gives it up.
    client.forceReconnect();
    client.suspend();
    expect([sockets.last.closed, client.state.value]).toEqual([true, 'disconnected']);
    vi.advanceTimersByTime(600_000);
    expect(sockets.all).toHaveLength(2);
    client.close();
  });

  test('never after the end', () => {
    const { client, sockets } = connectedClient();
    client.handleOffline();
    client.close();
    client.forceReconnect();
    client.handleOffline();
    // Counts the reconnect that handleOffline had planned as well as the clock interval; close has
    // to clear both.
    expect(vi.getTimerCount()).toBe(0);
    expect(sockets.all).toHaveLength(1);
  });
});

describe('a request', () => {
  test('gets the answer that carries its id', async () => {
    const { client, sockets } = connectedClient();
    const asked = ['r1', 'r2'].map((requestId) =>
      client.request({ requestId }, 'memory.result', 20_000),
    );
    // Has the right id but the wrong kind, so it must not settle r1. The real answers then come in
    // reverse order.
    sockets.last.hear({ kind: 'session.result', requestId: 'r1' });
    sockets.last.hear({ kind: 'memory.result', requestId: 'r2', ok: true });
    sockets.last.hear({ kind: 'memory.result', requestId: 'r1', ok: false });
    expect(await Promise.all(asked)).toMatchObject([{ ok: false }, { ok: true }]);
    expect(client.pushStream.hasListeners).toBe(false);
    client.close();
  });

  test('fails without an id or an answer, and is undefined without a connection', async () => {
    const { client, sockets } = connectedClient();
    await expect(client.request({ requestId: '' }, 'memory.result', 1)).rejects.toThrow(
      'request 帧必须带 requestId',
    );
    const late = client.request({ requestId: 'r1' }, 'memory.result', 20_000);
    // The timeout starts only after the awaited send, so the time must advance asynchronously. The
    // expectation is attached first, so that the rejection finds a handler.
    await Promise.all([expect(late).rejects.toThrow(), vi.advanceTimersByTimeAsync(20_000)]);
    // The identify and r1: the request without an id failed before anything was sent.
    expect(sockets.last.sent).toHaveLength(2);
    client.close();
    expect(await client.request({ requestId: 'r1' }, 'memory.result', 1)).toBeUndefined();
    expect(client.pushStream.hasListeners).toBe(false);
  });
});
