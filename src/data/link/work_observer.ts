import { Emitter } from '../../core/notifier';
import { nowMs } from '../../core/time_stamp_util';
import { clientSessionCmdEnvelope } from '../../protocol/client_frames';
import { requestId } from '../../protocol/request_id';
import {
  type ClientSessionEventEnvelope,
  ClientSessionResultEnvelope,
} from '../../protocol/server_envelopes';
import type { WorkSessionEvent } from '../../protocol/work_session';
import type { SendFrame, WsConnectionState } from './kelvo_ws_client';

/** The code of a "refusal" that never reached the server. */
export const notSent = 'NOT_SENT';

export interface WorkObserverListener {
  onResult(result: ClientSessionResultEnvelope): void;
  onEvent(event: ClientSessionEventEnvelope): void;
}

/** One agent session that is watched from here, by one view or by several. */
interface Watch {
  readonly agentId: string;
  readonly channelId: string;
  /** Of the "watch" commands whose watchers are still there. */
  readonly requestIds: Set<string>;
  /** Of the newest "watch", unless the server refused it. */
  lastRequestId: string | undefined;
}

/**
 * Lists and watches the work sessions of agents, and hands what the server tells of them to
 * whoever listens. The server streams a session once, however many views here watch it.
 */
export class WorkObserver {
  /** The link is identified (again): what was watched before is to be watched anew. */
  readonly reconnected = new Emitter();

  /** What the work status panel showed last of each session, for when it opens again and the work is done. */
  readonly seen = new Map<string, WorkSessionEvent[]>();

  /** Set once there is a link. */
  sendFrame: SendFrame = () => false;

  /** The work status panel's; it hears everything before the others. */
  #attached: WorkObserverListener | undefined;
  readonly #listeners = new Set<WorkObserverListener>();
  readonly #watches = new Map<string, Watch>();
  #awaitingIdentify = true;

  /** The request id; undefined when the frame could not be sent. */
  sendCmd(
    action: 'list' | 'watch' | 'unwatch',
    agentId: string,
    channelId?: string,
  ): string | undefined {
    const ts = nowMs();
    const id = requestId('cw-', ts, Math.random);
    const frame = clientSessionCmdEnvelope({
      ts,
      requestId: id,
      action,
      agentId,
      // Sessions are listed for the agent as a whole.
      channelId: action === 'list' ? undefined : channelId,
    });
    const goingOut = this.sendFrame(frame);
    if (goingOut === false) return undefined;
    if (goingOut !== true) void goingOut.then((wentOut) => wentOut || this.#noteUnsent(id));
    return id;
  }

  /** The request id, which the events of the session will carry and `unwatch` asks for. */
  watch(agentId: string, channelId: string): string | undefined {
    const id = this.sendCmd('watch', agentId, channelId);
    if (id === undefined) return undefined;
    const key = keyOf(agentId, channelId);
    let watch = this.#watches.get(key);
    if (!watch) {
      watch = { agentId, channelId, requestIds: new Set(), lastRequestId: id };
      this.#watches.set(key, watch);
    }
    watch.requestIds.add(id);
    watch.lastRequestId = id;
    return id;
  }

  /** False when the server could not be told. */
  unwatch(agentId: string, channelId: string, requestId: string): boolean {
    const key = keyOf(agentId, channelId);
    const watch = this.#watches.get(key);
    watch?.requestIds.delete(requestId);
    if (watch && watch.requestIds.size > 0) return true;
    this.#watches.delete(key);
    return this.sendCmd('unwatch', agentId, channelId) !== undefined;
  }

  attach(listener: WorkObserverListener): void {
    this.#attached = listener;
  }

  detach(listener: WorkObserverListener): void {
    if (this.#attached === listener) this.#attached = undefined;
  }

  addListener(listener: WorkObserverListener): void {
    this.#listeners.add(listener);
  }

  removeListener(listener: WorkObserverListener): void {
    this.#listeners.delete(listener);
  }

  applyEvent(event: ClientSessionEventEnvelope): void {
    for (const listener of this.#everyone()) listener.onEvent(event);
  }

  applyResult(result: ClientSessionResultEnvelope): void {
    if (!result.ok && result.requestId !== undefined) this.#dropRefused(result.requestId);
    for (const listener of this.#everyone()) listener.onResult(result);
  }

  handleIdentified(): void {
    if (!this.#awaitingIdentify) return;
    this.#awaitingIdentify = false;
    this.reconnected.emit();
  }

  handleConnectionState(state: WsConnectionState): void {
    if (state === 'connected') return;
    this.#awaitingIdentify = true;
    // The server forgets them with the connection.
    this.#watches.clear();
  }

  clearOnLogout(): void {
    this.#attached = undefined;
    this.#listeners.clear();
    this.#watches.clear();
    this.seen.clear();
  }

  /** Whoever asked is told, as by a refusal. */
  #noteUnsent(requestId: string): void {
    const refusal = { ok: false, code: notSent, error: '连接未就绪，请稍后重试' };
    this.applyResult(ClientSessionResultEnvelope.of({ requestId, ...refusal }));
  }

  #everyone(): readonly WorkObserverListener[] {
    return this.#attached ? [this.#attached, ...this.#listeners] : [...this.#listeners];
  }

  #dropRefused(requestId: string): void {
    for (const [key, watch] of [...this.#watches]) {
      if (watch.lastRequestId === requestId) watch.lastRequestId = undefined;
      if (!watch.requestIds.delete(requestId) || watch.requestIds.size > 0) continue;
      this.#watches.delete(key);
      // The newest "watch" came from a view that has left meanwhile; on the server it still runs.
      if (watch.lastRequestId) this.sendCmd('unwatch', watch.agentId, watch.channelId);
    }
  }
}

function keyOf(agentId: string, channelId: string): string {
  return `${agentId}|${channelId}`;
}
