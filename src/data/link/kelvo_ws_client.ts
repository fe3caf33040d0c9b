import { Emitter, type ValueListenable, ValueNotifier } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import { asMap } from '../../core/wire_json';
import type { KelvoEnvelope } from '../../protocol/client_envelope_decoder';
import * as ClientEnvelopeDecoder from '../../protocol/client_envelope_decoder';
import { clientIdentifyEnvelope } from '../../protocol/client_frames';
import type { ClientIdentifyAckEnvelope } from '../../protocol/server_envelopes';
import { WaitingFrames } from './waiting_frames';
import { openWsSocket, type WsSocket, type WsSocketOpener } from './ws_socket';

export type WsConnectionState = 'disconnected' | 'connecting' | 'connected';

/** Sends a frame and tells whether it went out: at once on a link that stands, else once it is known. */
export type SendFrame = (frame: object) => boolean | Promise<boolean>;

export type EnvelopeOf<K extends KelvoEnvelope['kind']> = Extract<KelvoEnvelope, { kind: K }>;

interface WsClientSetup {
  url: string;
  memberId: string;
  token: string;
  openSocket?: WsSocketOpener;
  random?: () => number;
  now?: () => number;
}

const firstDelay = 500;
const longestDelay = 10_000;
const clockInterval = 30_000;
const longestTick = 90_000;

/**
 * The live connection of one sign-in: identifies the member, tells of what the server sends, and
 * connects again by itself after every loss.
 */
export class KelvoWsClient {
  /** Every envelope, in the order of arrival. */
  readonly pushStream = new Emitter<KelvoEnvelope>();

  readonly #setup: WsClientSetup;
  readonly #openSocket: WsSocketOpener;
  readonly #random: () => number;
  readonly #now: () => number;
  readonly #state = new ValueNotifier<WsConnectionState>('disconnected');
  /** The one that counts, open or opening; whatever an earlier one still does is ignored. */
  #socket: WsSocket | undefined;
  /** The one on which the server hears the member; what comes earlier may be dropped there. */
  #heardOn: WsSocket | undefined;
  readonly #waiting = new WaitingFrames();
  #heardAt = 0;
  #attempts = 0;
  #reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  #clockTimer: ReturnType<typeof setInterval> | undefined;
  #lastTick = 0;
  #suspended = false;
  #closed = false;

  constructor(setup: WsClientSetup) {
    this.#setup = setup;
    this.#openSocket = setup.openSocket ?? openWsSocket;
    this.#random = setup.random ?? Math.random;
    this.#now = setup.now ?? nowMs;
    this.#startClock();
  }

  get state(): ValueListenable<WsConnectionState> {
    return this.#state;
  }

  /** What is sent now goes out at once, to a server that listens. */
  get isHeard(): boolean {
    return this.#socket !== undefined && this.#heardOn === this.#socket;
  }

  /** When the server was last heard, in epoch milliseconds. */
  get heardAt(): number {
    return this.#heardAt;
  }

  connect(): void {
    if (this.#socket || this.#closed) return;
    const isCurrent = () => this.#socket === socket;
    const socket: WsSocket = this.#openSocket(this.#setup.url, {
      onOpen: () => {
        if (isCurrent()) this.#identify(socket);
      },
      onFrame: (frame) => {
        if (isCurrent()) this.#dispatch(frame);
      },
      onClosed: () => {
        if (isCurrent()) this.#lose();
      },
    });
    this.#socket = socket;
    this.#state.value = 'connecting';
  }

  /** Until the server knows the member, the frame waits. A client that pauses between two tries makes the next one now. */
  readonly sendJson: SendFrame = (frame) => {
    if (this.#closed) return false;
    if (this.isHeard) {
      this.#socket?.add(JSON.stringify(frame));
      return true;
    }
    const goingOut = this.#waiting.add(frame);
    if (this.#state.value === 'disconnected') this.forceReconnect();
    return goingOut.finally(() => this.#restIfDone());
  };

  /**
   * Sends the frame and waits for the envelope of `resultKind` that carries its request id.
   * Undefined when the frame could not be sent; a failure when no answer comes in time.
   */
  async request<K extends KelvoEnvelope['kind']>(
    frame: { readonly requestId: string },
    resultKind: K,
    timeout: number,
  ): Promise<EnvelopeOf<K> | undefined> {
    if (!frame.requestId) throw new TypeError('request 帧必须带 requestId');
    let stopListening = () => {};
    const answer = new Promise<EnvelopeOf<K>>((resolve) => {
      stopListening = this.pushStream.listen((envelope) => {
        if (envelope.kind !== resultKind || envelope.requestId !== frame.requestId) return;
        resolve(envelope as EnvelopeOf<K>);
      });
    });
    let timer: ReturnType<typeof setTimeout> | undefined;
    const silence = () =>
      new Promise<never>((_, reject) => {
        const error = new DOMException(`no ${resultKind} within ${timeout} ms`, 'TimeoutError');
        timer = setTimeout(reject, timeout, error);
      });
    try {
      if (!(await this.sendJson(frame))) return undefined;
      return await Promise.race([answer, silence()]);
    } finally {
      clearTimeout(timer);
      stopListening();
    }
  }

  /** The server knows the member, or is one that never says so: what waits goes out. */
  letFramesOut(): void {
    const socket = this.#socket;
    if (!socket || this.#state.value !== 'connected') return;
    this.#heardOn = socket;
    this.#waiting.sendAll((frame) => socket.add(JSON.stringify(frame)));
  }

  dropWaitingFrames(): void {
    this.#waiting.giveUp();
  }

  /** Drops the connection and makes a new one at once. */
  forceReconnect(): void {
    if (this.#closed || this.#rests) return;
    this.#cancelReconnect();
    this.#attempts = 0;
    this.#abandonSocket();
    this.connect();
  }

  /** A sent message got no answer: the connection may only seem to be there. */
  suspectHalfOpen(): void {
    if (this.#state.value === 'connected') this.forceReconnect();
  }

  /** The server or the network is out of reach: tries again, but not at once. */
  handleOffline(): void {
    if (this.#closed) return;
    this.#abandonSocket();
    this.#state.value = 'disconnected';
    this.#scheduleReconnect();
  }

  /** The app is in the background: an open connection stays, a lost one is made anew only for what waits to go out. */
  suspend(): void {
    if (this.#closed || this.#suspended) return;
    this.#suspended = true;
    clearInterval(this.#clockTimer);
    this.#restIfDone();
  }

  resume(): void {
    if (!this.#suspended) return;
    this.#suspended = false;
    if (!this.#closed) this.#startClock();
  }

  /** For good. */
  close(): void {
    this.#closed = true;
    clearInterval(this.#clockTimer);
    this.#cancelReconnect();
    this.#abandonSocket();
    this.#waiting.giveUp();
    this.#state.value = 'disconnected';
  }

  get #rests(): boolean {
    return this.#suspended && this.#waiting.isEmpty;
  }

  #restIfDone(): void {
    if (!this.#rests) return;
    this.#cancelReconnect();
    if (this.#state.value !== 'connecting') return;
    this.#abandonSocket();
    this.#state.value = 'disconnected';
  }

  #identify(socket: WsSocket): void {
    const { memberId, token } = this.#setup;
    socket.add(JSON.stringify(clientIdentifyEnvelope({ ts: this.#now(), memberId, token })));
    this.#state.value = 'connected';
  }

  #dispatch(frame: unknown): void {
    const json = parseObject(frame);
    if (!json) return;
    this.#heardAt = this.#now();
    const envelope = ClientEnvelopeDecoder.decode(json);
    if (envelope.kind === 'identify.ack' && envelope.ok) {
      this.#attempts = 0;
      this.letFramesOut();
    }
    this.pushStream.emit(envelope);
  }

  #lose(): void {
    this.#socket = undefined;
    this.#state.value = 'disconnected';
    this.#scheduleReconnect();
  }

  #abandonSocket(): void {
    const socket = this.#socket;
    this.#socket = undefined;
    socket?.close();
  }

  #scheduleReconnect(): void {
    if (this.#closed || this.#rests || this.#reconnectTimer !== undefined) return;
    const delay = Math.min(firstDelay * 2 ** Math.min(this.#attempts, 10), longestDelay);
    this.#attempts += 1;
    this.#reconnectTimer = setTimeout(
      () => {
        this.#reconnectTimer = undefined;
        this.connect();
      },
      Math.round(delay * (this.#random() + 0.5)),
    );
  }

  #cancelReconnect(): void {
    clearTimeout(this.#reconnectTimer);
    this.#reconnectTimer = undefined;
  }

  /** A tick that comes much too late means that the device slept, and with it the connection. */
  #startClock(): void {
    this.#lastTick = this.#now();
    this.#clockTimer = setInterval(() => {
      const now = this.#now();
      const slept = now - this.#lastTick > longestTick;
      this.#lastTick = now;
      if (slept) this.forceReconnect();
    }, clockInterval);
  }
}

/** Whether a refused identify may succeed later. */
export function identifyRetryable(ack: ClientIdentifyAckEnvelope): boolean {
  return !ack.ok && ack.code === 'SERVER_UNAVAILABLE';
}

function parseObject(frame: unknown) {
  if (typeof frame !== 'string') return undefined;
  try {
    return asMap(JSON.parse(frame));
  } catch {
    return undefined;
  }
}
