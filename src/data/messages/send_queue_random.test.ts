/*
 * Plays seeded random runs of a member who writes while the link comes and goes, with a simulated
 * server inside the same class. Steps drawn by weight write, move one frame or answer, or disturb
 * the link, and fake time passes after each. Frames pass from the socket into the server's history
 * and then its queue of answers. After its steps a run must be brought to rest, and only then are
 * written, arrived and shown messages compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../core/testing/seeded_random';
import type { Message } from '../../protocol/message';
import { ClientMsgNewEnvelope } from '../../protocol/server_envelopes';
import { KelvoWsClient } from '../link/kelvo_ws_client';
import { StandInSockets } from '../testing/link_stand_ins';
import { message, noSessions, StandInCalls, StandInPreviews } from '../testing/message_stand_ins';
import { MessageRepository } from './message_repository';
import { SendQueue } from './send_queue';

/** Another first seed, or more runs, look where the usual ones do not; a failure names its seed. */
const firstSeed = Number(process.env.MESSAGES_SEED ?? 1);
const runs = Number(process.env.MESSAGES_RUNS ?? 100);

type Socket = StandInSockets['last'];

/** A member who writes while links come and go, and a server that hears only members whom it knows. */
class Run {
  readonly #random: () => number;
  readonly #breaks: boolean;
  readonly #sockets = new StandInSockets();
  readonly #client: KelvoWsClient;
  readonly #messages = new MessageRepository(new StandInPreviews(), new StandInCalls().calls);
  readonly #queue: SendQueue;
  readonly #written: string[] = [];
  readonly #failed = new Set<string>();

  // The server
  /** By client message id. */
  readonly #history = new Map<string, Message>();
  /**
   * How many frames the server has read on each socket, which is also the index of the next one.
   * An entry set to zero marks the socket as accepted.
   */
  readonly #read = new Map<Socket, number>();
  readonly #known = new Set<Socket>();
  readonly #answers: { socket: Socket; clientMsgId: string }[] = [];

  /** A line that `breaks` is also slower. */
  constructor(seed: number, breaks: boolean) {
    this.#breaks = breaks;
    // Steps and client draw from this one generator, so the seed fixes both, and one more draw
    // anywhere changes all that follows.
    this.#random = seededRandom(seed);
    this.#client = new KelvoWsClient({
      url: '',
      memberId: 'me',
      token: '',
      openSocket: this.#sockets.open,
      random: this.#random,
    });
    this.#queue = new SendQueue({
      memberId: () => 'me',
      memberName: () => '我',
      messages: this.#messages,
      sessions: noSessions,
      sendFrame: this.#client.sendJson,
      suspectHalfOpen: () => this.#client.suspectHalfOpen(),
      upload: () => Promise.reject(new Error('not simulated')),
      warm: () => {},
    });
    this.#client.connect();
  }

  /** Each with its weight. */
  readonly #steps: readonly [number, () => unknown][] = [
    [6, () => this.#write()],
    [6, () => this.#accept()],
    [12, () => this.#readFrame()],
    [12, () => this.#answer()],
    [1, () => this.#breaks && this.#sockets.last.close()],
    [1, () => this.#breaks && this.#client.forceReconnect()],
    [1, () => this.#client.suspend()],
    [2, () => this.#client.resume()],
    [1, () => this.#retry()],
  ];

  async step(): Promise<void> {
    const total = this.#steps.reduce((sum, [weight]) => sum + weight, 0);
    // The weights add up to 42. A draw of 0.3 gives 12.6, which falls to 6.6, to 0.6 and then
    // below zero at the third entry, so a frame is read.
    let at = this.#random() * total;
    this.#steps.find(([weight]) => {
      at -= weight;
      return at < 0;
    })?.[1]();
    await this.#pass(this.#random() * (this.#breaks ? 600 : 60));
  }

  async checkAtRest(): Promise<void> {
    this.#client.resume();
    // Each round handles at most one frame and one answer, so a backlog takes several rounds. The
    // retry is there for messages that have already failed.
    while (this.#messages.messagesOf('c').some(({ id }) => this.#messages.unsentOf(id))) {
      this.#retry();
      this.#accept();
      this.#readFrame();
      this.#answer();
      await this.#pass(50);
    }
    const arrived = [...this.#history.values()].map(({ text }) => text);
    expect(arrived.toSorted()).toEqual(this.#written.toSorted());
    expect(this.#messages.messagesOf('c').map(({ text }) => text)).toEqual(arrived);
    if (!this.#breaks) expect([...this.#failed]).toEqual([]);
    // Only what the member sent again may have lost its turn.
    const inTurn = (text: string) => !this.#failed.has(text);
    // With 0, 1, 2 written and 1 failed, an arrival as 0, 2, 1 passes, but 2, 0, 1 does not.
    expect(arrived.filter(inTurn)).toEqual(this.#written.filter(inTurn));
    this.#client.close();
  }

  async #pass(ms: number): Promise<void> {
    await vi.advanceTimersByTimeAsync(ms);
    for (const { id, text } of this.#messages.messagesOf('c')) {
      // Remembered for the rest of the run: a retry changes the state, while the check of the
      // order still has to know.
      if (this.#messages.sendStateOf(id) === 'failed') this.#failed.add(text);
    }
  }

  #write(): void {
    const text = `written ${this.#written.length}`;
    this.#written.push(text);
    this.#queue.send({ channelId: 'c', text });
  }

  #retry(): void {
    const isFailed = ({ id }: { id: string }) => this.#messages.sendStateOf(id) === 'failed';
    const one = this.#messages.messagesOf('c').find(isFailed);
    if (one) this.#queue.retry('c', one.id);
  }

  #accept(): void {
    const { last } = this.#sockets;
    if (last.closed || this.#read.has(last)) return;
    this.#read.set(last, 0);
    last.accept();
  }

  #readFrame(): void {
    const { last } = this.#sockets;
    const read = this.#read.get(last) ?? 0;
    const frame = last.sent[read];
    if (last.closed || !frame) return;
    this.#read.set(last, read + 1);
    const { kind, clientMsgId = '', text } = frame as Record<string, string>;
    // The frame counts as read but is lost without an answer. A socket becomes known when its
    // identify is answered, not when it is read.
    if (kind !== 'identify' && !this.#known.has(last)) return;
    // A message sent again keeps its first place in the history, yet is answered again, since the
    // first answer may have been lost.
    if (kind === 'msg.send' && !this.#history.has(clientMsgId)) {
      const { size } = this.#history;
      // Adding the size keeps the times strictly rising even for messages read in the same
      // millisecond, so order by time is order of arrival.
      const ts = Date.now() + size;
      this.#history.set(clientMsgId, message(`m${size}`, ts, { senderId: 'me', text }));
    }
    this.#answers.push({ socket: last, clientMsgId });
  }

  #answer(): void {
    const { socket, clientMsgId } = this.#answers.shift() ?? {};
    // An answer to a closed socket is lost although the history may hold the message, which is why
    // the same message can come twice.
    if (!socket || socket.closed) return;
    if (!clientMsgId) {
      this.#known.add(socket);
      socket.hear({ kind: 'identify.ack', ok: true });
      return;
    }
    const copy = this.#history.get(clientMsgId);
    this.#messages.applyServerMessage(
      ClientMsgNewEnvelope.of({ channelId: 'c', message: copy, clientMsgId }),
    );
  }
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('whatever becomes of the link, all that was written arrives once, and in its order', async () => {
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    // The seed alone decides whether the line breaks, so a failing seed run by itself behaves as
    // before.
    const run = new Run(seed, seed % 2 === 0);
    try {
      for (let step = 0; step < 150; step++) await run.step();
      await run.checkAtRest();
    } catch (error) {
      console.error(`MESSAGES_SEED=${seed} fails`);
      throw error;
    }
  }
}, 600_000);
