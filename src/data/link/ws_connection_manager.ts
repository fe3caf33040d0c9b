import { type Unsubscribe, type ValueListenable, ValueNotifier } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import {
  type AppLifecycle,
  type AppLifecycleState,
  inBackground,
} from '../../platform/app_lifecycle';
import type { Connectivity } from '../../platform/connectivity';
import type { KelvoEnvelope } from '../../protocol/client_envelope_decoder';
import { clientStateEnvelope } from '../../protocol/client_frames';
import type { ClientIdentifyAckEnvelope } from '../../protocol/server_envelopes';
import { type EnvelopeReceivers, EnvelopeRouter } from './envelope_router';
import {
  type EnvelopeOf,
  identifyRetryable,
  KelvoWsClient,
  type SendFrame,
  type WsConnectionState,
} from './kelvo_ws_client';

interface LinkReceivers extends EnvelopeReceivers {
  resync: {
    runFirstConnect(): Promise<void>;
    runReconnect(): Promise<void>;
    abandonRound(): void;
  };
  presence: EnvelopeReceivers['presence'] & {
    onDisconnected(): void;
    setBackground(background: boolean): void;
  };
  contacts: EnvelopeReceivers['contacts'] & { setBackground(background: boolean): void };
  decisions: EnvelopeReceivers['decisions'] & {
    /** Sends what the member dismissed and could still take back. */
    flushDismisses(): void;
  };
  projects: EnvelopeReceivers['projects'] & { deferMergeWindow(): void };
  workObserver: EnvelopeReceivers['workObserver'] & { handleIdentified(): void };
}

interface ManagerSetup {
  /** The origin of the API server. */
  server: string;
  lifecycle: AppLifecycle;
  connectivity: Connectivity;
  receivers: LinkReceivers;
  /** The server no longer accepts the sign-in. */
  onIdentifyRejected: () => void;
  createClient?: (login: { url: string; memberId: string; token: string }) => KelvoWsClient;
}

const identifyTimeout = 8000;

/**
 * Keeps the live link while a member is signed in: through background and foreground, with and
 * without a network. Everything that the app sends or hears over the link passes here.
 */
export class WsConnectionManager {
  readonly #setup: ManagerSetup;
  readonly #to: LinkReceivers;
  readonly #router: EnvelopeRouter;
  readonly #state = new ValueNotifier<WsConnectionState>('disconnected');
  #client: KelvoWsClient | undefined;
  #subscriptions: Unsubscribe[] = [];
  #background = false;

  /** The first resync since `start` has run. */
  #resynced = false;
  #identifyTimer: ReturnType<typeof setTimeout> | undefined;
  /** The server let the wait pass: until it answers, no connection waits for it again. */
  #identifyOverdue = false;

  #identified = false;
  #registrationId: string | undefined;
  /** What the server was last told on this connection. */
  #told: { foreground: boolean; registrationId: string | undefined } | undefined;

  constructor(setup: ManagerSetup) {
    this.#setup = setup;
    this.#to = setup.receivers;
    this.#router = new EnvelopeRouter(setup.receivers);
  }

  get state(): ValueListenable<WsConnectionState> {
    return this.#state;
  }

  start(memberId: string, token: string): void {
    if (this.#client) return;
    const { server, lifecycle, connectivity } = this.#setup;
    this.#resynced = false;
    this.#background = inBackground(lifecycle.state.value);
    // The last sign-in may have ended in the background, where nobody told of the return.
    this.#setDemand(this.#background);
    const create = this.#setup.createClient ?? ((login) => new KelvoWsClient(login));
    const client = create({ url: wsUrl(server), memberId, token });
    this.#client = client;
    this.#subscriptions = [
      client.state.listen((state) => this.#onState(state)),
      client.pushStream.listen((envelope) => this.#onEnvelope(envelope)),
      connectivity.online.listen((online) => this.#onConnectivity(online)),
      lifecycle.state.listen((state) => this.#onLifecycle(state)),
    ];
    if (this.#background) client.suspend();
    else client.connect();
  }

  stop(): void {
    const client = this.#client;
    if (!client) return;
    this.#client = undefined;
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#cancelIdentifyWait();
    this.#identifyOverdue = false;
    this.#forgetIdentified();
    this.#to.resync.abandonRound();
    client.close();
    this.#state.value = 'disconnected';
  }

  dispose(): void {
    this.stop();
    this.#state.dispose();
  }

  get isHeard(): boolean {
    return this.#client?.isHeard ?? false;
  }

  get heardAt(): number {
    return this.#client?.heardAt ?? 0;
  }

  readonly sendJson: SendFrame = (frame) => this.#client?.sendJson(frame) ?? false;

  /** The answer to a frame; undefined when it could not be sent, a failure when none comes. */
  async request<K extends KelvoEnvelope['kind']>(
    frame: { readonly requestId: string },
    resultKind: K,
    timeout: number,
  ): Promise<EnvelopeOf<K> | undefined> {
    return this.#client?.request(frame, resultKind, timeout);
  }

  /** A sent message got no answer in time. */
  suspectHalfOpen(): void {
    this.#client?.suspectHalfOpen();
  }

  /** The push service's name for this device; the server hears of it over the link. */
  updateRegistrationId(id: string): void {
    if (!id) return;
    this.#registrationId = id;
    this.#tellClientState();
  }

  #onState(state: WsConnectionState): void {
    this.#state.value = state;
    if (state !== 'connected') {
      this.#to.presence.onDisconnected();
      this.#forgetIdentified();
      // Without a network, no further try is worth waiting for.
      const isHopeless = state === 'disconnected' && !this.#setup.connectivity.online.value;
      if (isHopeless) this.#client?.dropWaitingFrames();
    } else if (this.#identifyOverdue) {
      this.#client?.letFramesOut();
    } else if (!this.#background) {
      this.#identifyTimer ??= setTimeout(() => {
        this.#identifyTimer = undefined;
        this.#identifyOverdue = true;
        this.#client?.letFramesOut();
        this.#resync();
      }, identifyTimeout);
    }
  }

  #onEnvelope(envelope: KelvoEnvelope): void {
    if (envelope.kind === 'identify.ack') this.#onIdentifyAck(envelope);
    else this.#router.route(envelope, this.#background);
  }

  #onIdentifyAck(ack: ClientIdentifyAckEnvelope): void {
    if (ack.ok) {
      this.#to.workObserver.handleIdentified();
      this.#cancelIdentifyWait();
      this.#identifyOverdue = false;
      this.#identified = true;
      this.#tellClientState();
      if (!this.#background) this.#resync();
      return;
    }
    console.warn(`[ws] identify 失败 code=${ack.code ?? null}：${ack.error ?? '未知原因'}`);
    if (identifyRetryable(ack)) {
      this.#client?.handleOffline();
    } else {
      this.stop();
      this.#setup.onIdentifyRejected();
    }
  }

  /** Runs on its own; a newer round takes over from an older one. */
  #resync(): void {
    const { resync } = this.#to;
    void (this.#resynced ? resync.runReconnect() : resync.runFirstConnect());
    this.#resynced = true;
  }

  #onLifecycle(state: AppLifecycleState): void {
    this.#tellClientState();
    if (inBackground(state)) {
      this.#enterBackground();
    } else if (this.#background) {
      // As soon as it can be seen: a window beside the one in use may never get the focus.
      this.#enterForeground();
    } else if (state === 'resumed' && this.#state.value === 'disconnected') {
      // A connection that lived through a mere loss of focus stays: the tap that brings the focus
      // back may be the one that sends a message.
      this.#client?.forceReconnect();
    }
  }

  #enterBackground(): void {
    this.#to.decisions.flushDismisses();
    this.#background = true;
    this.#cancelIdentifyWait();
    this.#client?.suspend();
    this.#to.projects.deferMergeWindow();
    this.#setDemand(true);
  }

  #enterForeground(): void {
    this.#background = false;
    this.#setDemand(false);
    this.#client?.resume();
    this.#client?.forceReconnect();
  }

  #setDemand(background: boolean): void {
    this.#to.presence.setBackground(background);
    this.#to.contacts.setBackground(background);
  }

  #onConnectivity(online: boolean): void {
    if (!online) this.#client?.handleOffline();
    else if (!this.#background) this.#client?.forceReconnect();
  }

  /** Tells the server what it does not know yet of the app's state; it decides about pushes. */
  #tellClientState(): void {
    if (!this.#identified) return;
    const foreground = this.#setup.lifecycle.state.value === 'resumed';
    const registrationId = this.#registrationId;
    const told = this.#told;
    if (told?.foreground === foreground && told.registrationId === registrationId) return;
    this.#told = { foreground, registrationId };
    void this.sendJson(clientStateEnvelope({ ts: nowMs(), foreground, registrationId }));
  }

  #forgetIdentified(): void {
    this.#identified = false;
    this.#told = undefined;
  }

  #cancelIdentifyWait(): void {
    clearTimeout(this.#identifyTimer);
    this.#identifyTimer = undefined;
  }
}

/** The live endpoint beside the REST API, with or without encryption like that. */
export function wsUrl(server: string): string {
  return `${server.replace('http', 'ws')}/ws/client`;
}
