import type { FastifyReply, FastifyRequest } from 'fastify';
import type { WebSocket } from 'ws';

/** Milliseconds. */
const tokenLookup = 100;

interface CallFault {
  readonly call: string;
  readonly act: (reply: FastifyReply) => Promise<void>;
  timesLeft: number;
}

interface LostAnswer {
  readonly call: string;
  timesLeft: number;
}

interface HeldAnswer {
  readonly call: string;
  readonly released: Promise<void>;
  timesLeft: number;
}

/**
 * What tests use to make the server slow, failing, cut off or silent; `clear()` ends it all.
 *
 *     server.faults.fail('/api/channels', 500);            every call to this path, any method
 *     server.faults.fail('POST /api/upload', 503, {}, 1);  only the next one
 *     server.faults.delay('/api/channels/:channelId/messages', 2000);
 *     const letGo = server.faults.hold('/api/channels');   made now, delivered when `letGo()` is called
 *     const letGo = server.faults.stall('/api/channels');  not even looked at before `letGo()` is called
 *     server.faults.lose('POST /api/agents');              done here, but nobody hears of it
 *     server.faults.dropSockets();
 *
 * A call is named by its path or by its pattern, with the method in front where it matters.
 */
export class Faults {
  private callFaults: CallFault[] = [];
  private heldAnswers: HeldAnswer[] = [];
  private lostAnswers: LostAnswer[] = [];
  /** They end what somebody still waits for. */
  private readonly releases = new Set<() => void>();

  /** Every open socket, identified or not. */
  readonly sockets = new Set<WebSocket>();
  /** New sockets are turned away with a 503. */
  refuseSockets = false;
  /** Sockets open, but identify is never answered and nothing else is heard. */
  ignoreIdentify = false;
  /** Identify is refused; with "SERVER_UNAVAILABLE" a client may try again. */
  refuseIdentify: { readonly code: string; readonly error: string } | undefined;
  /** Messages are refused: `{ code: 'MESSAGE_SEND_BUSY', reason: '' }`. */
  refuseMessages: { readonly code: string; readonly reason: string } | undefined;
  /** Agents' hosts do nothing with their memories: `{ code: 'RELAY_TIMEOUT', error: '' }`. */
  refuseMemory: { readonly code: string; readonly error: string } | undefined;
  /** Kinds of envelope that never leave the server; "*" holds back all of them. */
  readonly heldKinds = new Set<string>();
  /** How long frames from clients lie around before the server looks at them. */
  frameDelayMs = 0;
  /** How far the live link is behind all other answers. */
  linkDelayMs = 0;
  /** The last frame on its way through each socket that was ever late. */
  private readonly framesOnTheWay = new WeakMap<WebSocket, Promise<void>>();

  /** Each call takes up to `late` milliseconds on its way here, and again on its way back; so do frames to clients. */
  constructor(private readonly late = 0) {}

  fail(call: string, status: number, body: object = {}, times = Number.POSITIVE_INFINITY): void {
    const error = { ok: false, error: '服务器开小差了', code: 'SERVER_ERROR', ...body };
    this.answer(call, error, times, status);
  }

  /** Answers with exactly this body in place of the real one. */
  answer(call: string, body: unknown, times = Number.POSITIVE_INFINITY, status = 200): void {
    this.add(call, times, async (reply) => {
      await reply.code(status).type('application/json').send(JSON.stringify(body));
    });
  }

  /** Answers with a page, as whoever stands before the server may do in its place. */
  answerPage(call: string, page: string, times = Number.POSITIVE_INFINITY, status = 200): void {
    this.add(call, times, async (reply) => {
      await reply.code(status).type('text/html').send(page);
    });
  }

  delay(call: string, ms: number, times = Number.POSITIVE_INFINITY): void {
    this.add(call, times, () => new Promise((resolve) => setTimeout(resolve, ms).unref()));
  }

  /** What a slow server has not even looked at. */
  stall(call: string): () => void {
    const { released, letGo } = this.barrier();
    this.add(call, Number.POSITIVE_INFINITY, () => released);
    return letGo;
  }

  /** The answer tells the world as it was when it was asked, however late it comes. */
  hold(call: string, times = Number.POSITIVE_INFINITY): () => void {
    const { released, letGo } = this.barrier();
    const held: HeldAnswer = { call, released, timesLeft: times };
    this.heldAnswers.push(held);
    return () => {
      held.timesLeft = 0;
      letGo();
    };
  }

  /** Breaks the connection without an answer, as a lost network does. */
  cut(call: string, times = Number.POSITIVE_INFINITY): void {
    this.add(call, times, async (reply) => {
      reply.hijack();
      reply.raw.destroy();
    });
  }

  /** The server does what it is asked, and its answer is lost on the way. */
  lose(call: string, times = Number.POSITIVE_INFINITY): void {
    this.lostAnswers.push({ call, timesLeft: times });
  }

  dropSockets(): void {
    for (const socket of this.sockets) socket.terminate();
  }

  clear(): void {
    this.callFaults = [];
    this.heldAnswers = [];
    this.lostAnswers = [];
    for (const letGo of this.releases) letGo();
    this.releases.clear();
    this.refuseSockets = false;
    this.ignoreIdentify = false;
    this.refuseIdentify = undefined;
    this.refuseMessages = undefined;
    this.refuseMemory = undefined;
    this.heldKinds.clear();
    this.frameDelayMs = 0;
    this.linkDelayMs = 0;
  }

  /** Runs before every call. */
  async onCall(request: FastifyRequest, reply: FastifyReply): Promise<void> {
    await this.weakLine(request);
    for (const fault of this.callFaults) {
      if (fault.timesLeft <= 0 || !names(fault.call, request)) continue;
      fault.timesLeft--;
      await fault.act(reply);
      if (reply.sent) return;
    }
  }

  /** Runs when an answer is written, before it leaves. */
  async onAnswer(request: FastifyRequest, reply: FastifyReply): Promise<void> {
    const lost = this.lostAnswers.find((one) => one.timesLeft > 0 && names(one.call, request));
    if (lost) {
      lost.timesLeft--;
      // A browser sends again by itself what got no answer at all.
      reply.raw.writeHead(200, { 'content-length': 1 }).flushHeaders();
      request.raw.socket.destroySoon();
      await new Promise(() => {});
    }
    const held = this.heldAnswers.find((one) => one.timesLeft > 0 && names(one.call, request));
    if (held) {
      held.timesLeft--;
      await held.released;
    }
    await this.weakLine(request);
  }

  /** A socket that identifies itself waits for this. */
  async lookUpToken(): Promise<void> {
    const lookup = tokenLookup + Math.random() * this.late;
    await new Promise((resolve) => setTimeout(resolve, lookup));
  }

  /** None overtakes another. */
  sendFrame(socket: WebSocket, kind: string, frame: string): void {
    if (this.heldKinds.has(kind) || this.heldKinds.has('*')) return;
    const before = this.framesOnTheWay.get(socket);
    const delay = this.linkDelayMs + Math.random() * this.late;
    if (delay === 0 && !before) {
      socket.send(frame);
      return;
    }
    const onTheWay = new Promise((resolve) => setTimeout(resolve, delay).unref());
    const sent = Promise.all([before, onTheWay]).then(() => socket.send(frame));
    this.framesOnTheWay.set(socket, sent);
  }

  private async weakLine({ url }: FastifyRequest): Promise<void> {
    if (this.late === 0 || !url.startsWith('/api')) return;
    await new Promise((resolve) => setTimeout(resolve, Math.random() * this.late));
  }

  private barrier(): { released: Promise<void>; letGo: () => void } {
    let letGo = () => {};
    const released = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    this.releases.add(letGo);
    return { released, letGo };
  }

  private add(call: string, times: number, act: CallFault['act']): void {
    this.callFaults.push({ call, act, timesLeft: times });
  }
}

function names(call: string, request: FastifyRequest): boolean {
  const [path = '', method = request.method] = call.split(' ').reverse();
  const pathname = request.url.split('?')[0];
  return method === request.method && (path === pathname || path === request.routeOptions.url);
}
