/*
 * Plays a client over HTTP and a WebSocket, so that tests can wait for pushed envelopes in any
 * order. Incoming envelopes collect in `received`, and `next` takes out the first that fits or
 * waits for it. Sign-in goes straight to the server object, while `connect` has to run before
 * `send` or `next` can do anything useful.
 */
import { WebSocket } from 'ws';
import type { RunningServer } from './start_server';

type Json = Record<string, unknown>;

/** A member as tests play it: calls with the own token and a socket whose envelopes are kept. */
export class TestMember {
  /**
   * One look for each pending `next`, run again whenever an envelope arrives.
   */
  private readonly waiting = new Set<() => void>();
  readonly received: Json[] = [];
  private socket: WebSocket | undefined;

  private constructor(
    private readonly url: string,
    readonly id: string,
    readonly token: string,
  ) {}

  static async signIn(server: RunningServer, account: string): Promise<TestMember> {
    // Skips the login call. The password is fixed, so other accounts have to be registered with
    // the same one.
    const { token, user } = server.signIn.open(account, 'demo1234');
    const member = new TestMember(server.url, user.id, token);
    return member;
  }

  /** The status and the body of a call, as they came. */
  async call(method: string, path: string, body?: Json) {
    const response = await fetch(this.url + path, {
      method,
      headers: {
        authorization: `Bearer ${this.token}`,
        ...(body && { 'content-type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
    });
    return { status: response.status, body: (await response.json()) as Json };
  }

  async get<T>(path: string): Promise<T> {
    const { status, body } = await this.call('GET', path);
    // Throws on anything but 200, so tests of refusals use `call`.
    if (status !== 200) throw new Error(`${path} answered ${status} ${JSON.stringify(body)}`);
    return body.data as T;
  }

  /** Opens the live link and identifies on it. */
  async connect(token = this.token): Promise<Json> {
    // Replaces the first `http` only, so `https` becomes `wss`.
    const socket = new WebSocket(`${this.url.replace('http', 'ws')}/ws/client`);
    this.socket = socket;
    socket.on('message', (data) => {
      this.received.push(JSON.parse(data.toString()));
      // A look that succeeds removes itself from the set meanwhile, which a Set allows during
      // iteration.
      for (const look of this.waiting) look();
    });
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
    this.send('identify', {
      memberId: this.id,
      token,
      pushFeatures: ['cardPatch', 'channelPatch'],
    });
    return this.next('identify.ack');
  }

  send(kind: string, fields: Json): void {
    // Without a socket the envelope is dropped silently, and the test fails only later, in `next`.
    this.socket?.send(JSON.stringify({ kind, ts: Date.now(), ...fields }));
  }

  /** The first envelope of a kind that fits, taken out of what was received. */
  async next(kind: string, fits: (envelope: Json) => boolean = () => true): Promise<Json> {
    return new Promise((resolve, reject) => {
      const look = () => {
        const index = this.received.findIndex((one) => one.kind === kind && fits(one));
        if (index < 0) return;
        clearTimeout(timer);
        this.waiting.delete(look);
        // Taking the envelope out means that a second `next` for the same kind needs another one.
        resolve(this.received.splice(index, 1)[0] as Json);
      };
      const timer = setTimeout(() => {
        this.waiting.delete(look);
        reject(new Error(`No ${kind} came`));
      }, 3000);
      this.waiting.add(look);
      // Checks what came earlier. It must follow `timer`, which `look` reads as soon as something
      // fits.
      look();
    });
  }
}
