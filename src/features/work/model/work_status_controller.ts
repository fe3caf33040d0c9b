import { type Listenable, type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { sameValue } from '../../../core/same_value';
import type { SessionGovernor } from '../../../data/link/session_governor';
import {
  notSent,
  type WorkObserver,
  type WorkObserverListener,
} from '../../../data/link/work_observer';
import type {
  ClientSessionEventEnvelope,
  ClientSessionResultEnvelope,
} from '../../../protocol/server_envelopes';
import type { WorkSessionEvent, WorkSessionSnapshot } from '../../../protocol/work_session';
import { clock } from './event_rows';
import { WorkObserveReducer } from './work_observe_reducer';
import { errorText, stopFailText } from './work_status_texts';
import * as WorkToolPresenter from './work_tool_presenter';

/** What the panel shows below the session's line. */
export type ObserveBodyVm =
  /** `loading` is a wait, `withRetry` a failure. */
  | {
      readonly mode: 'hint';
      readonly text: string;
      readonly withRetry: boolean;
      readonly loading: boolean;
    }
  /** The agent does not work in this chat. */
  | { readonly mode: 'idle' }
  | { readonly mode: 'stream' };

/** The session in a line. */
export interface ObserveInfoVm {
  readonly executing: boolean;
  readonly label: string;
  readonly metaText: string;
  readonly projectName: string | undefined;
}

/** `pending`: the agent was told to stop and has not answered. */
export type WorkStopState = 'hidden' | 'pending' | 'ready';

interface AgentStatus {
  readonly state: string;
  /** What it is at. */
  readonly detail?: string;
}

interface WorkStatusSetup {
  agentId: string;
  agentName: string;
  dmChannelId: string;
  observer: WorkObserver;
  presence: {
    readonly changes: Listenable;
    agentStatusOf(agentId: string): AgentStatus | undefined;
  };
  sessions: {
    projectNameOf(channelId: string): string | undefined;
    scopeOf(channelId: string): string | undefined;
  };
  /** Without it the work cannot be stopped from here. */
  governor?: Pick<SessionGovernor, 'stop'>;
}

/**
 * `lost`: their watch was lost, and a new one is on its way. `past`: they tell of what was done before. The next event
 * takes the place of both.
 */
type RowsAge = 'live' | 'lost' | 'past';

const refreshDelay = 400;
/** Events that are kept of a session. */
const mostSeen = 200;

const hint = (text: string, { loading = false, withRetry = false } = {}): ObserveBodyVm => ({
  mode: 'hint',
  text,
  withRetry,
  loading,
});
const querying = hint('正在查询工作会话…', { loading: true });

/**
 * Follows an agent's work in the direct chat with it: finds its session, watches that across lost connections, and
 * stops it. Begins with `open`.
 */
export class WorkStatusController {
  readonly agentName: string;
  readonly body = new ValueNotifier<ObserveBodyVm>(querying, sameValue);
  readonly info = new ValueNotifier<ObserveInfoVm | undefined>(undefined, sameValue);
  readonly offline = new ValueNotifier(false);
  readonly stopState = new ValueNotifier<WorkStopState>('hidden');
  /** The rows are those of a lost watch, and a new one is on its way. */
  readonly stale = new ValueNotifier(false);
  /** How often the rows began anew under a new watch. */
  readonly generation = new ValueNotifier(0);
  readonly rows = new WorkObserveReducer();

  readonly #setup: WorkStatusSetup;
  /** Of several sessions in the chat, the one for this project; empty for the one without. */
  readonly #projectId: string;
  /** Under this the observer keeps what was seen of the session. */
  readonly #seenKey: string;
  readonly #listener: WorkObserverListener;
  #subscriptions: Unsubscribe[] | undefined;
  #listRequestId: string | undefined;
  /** Set while a session is watched. */
  #watchRequestId: string | undefined;
  #session: WorkSessionSnapshot | undefined;
  #agent: AgentStatus = { state: 'offline' };
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  /** What the member's last 停止 has come to; nothing once another turn has begun. */
  #stop: 'pending' | 'done' | undefined;
  #rowsAre: RowsAge = 'live';
  /** The agent's host is back, and the list will tell whether the work went on. */
  #hostReturned = false;
  #disposed = false;

  constructor(setup: WorkStatusSetup) {
    this.#setup = setup;
    this.agentName = setup.agentName;
    const scope = setup.sessions.scopeOf(setup.dmChannelId) ?? 'none';
    this.#projectId = scope === 'none' ? '' : scope;
    this.#seenKey = `${setup.agentId}|${setup.dmChannelId}|${this.#projectId}`;
    this.#listener = {
      onResult: (result) => this.#onResult(result),
      onEvent: (event) => this.#onEvent(event),
    };
  }

  open(): void {
    if (this.#subscriptions) return;
    const { observer, presence } = this.#setup;
    observer.attach(this.#listener);
    this.#subscriptions = [
      presence.changes.listen(() => this.#onPresence()),
      observer.reconnected.listen(() => this.#onReconnected()),
    ];
    this.#agent = this.#readAgent();
    this.#renderOffline();
    this.#requestList();
  }

  retry(): void {
    this.#clearRows(querying);
    this.#requestList();
  }

  /** Resolves with what to tell the member when it failed. */
  async stop(): Promise<string | undefined> {
    const { governor, agentId, dmChannelId } = this.#setup;
    if (!governor || this.#disposed || this.#stop === 'pending') return undefined;
    this.#stop = 'pending';
    this.#renderStop();
    const outcome = await governor.stop(agentId, dmChannelId);
    if (this.#disposed) return undefined;
    this.#stop = undefined;
    if (outcome.kind === 'done') this.#applyStopped();
    this.#renderStop();
    return outcome.kind === 'done' ? undefined : stopFailText(outcome);
  }

  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.#unwatch();
    clearTimeout(this.#refreshTimer);
    this.#setup.observer.detach(this.#listener);
    for (const unsubscribe of this.#subscriptions ?? []) unsubscribe();
    this.rows.dispose();
    const { body, info, offline, stopState, stale, generation } = this;
    for (const notifier of [body, info, offline, stopState, stale, generation]) notifier.dispose();
  }

  get #watching(): boolean {
    return this.#watchRequestId !== undefined;
  }

  #requestList({ silent = false } = {}): void {
    const id = this.#setup.observer.sendCmd('list', this.#setup.agentId);
    if (id !== undefined) this.#listRequestId = id;
    else if (!silent) this.#clearRows(hint('连接未就绪，请稍后重试', { withRetry: true }));
  }

  #scheduleListRefresh(): void {
    clearTimeout(this.#refreshTimer);
    this.#refreshTimer = setTimeout(() => this.#requestList({ silent: true }), refreshDelay);
  }

  #onResult(result: ClientSessionResultEnvelope): void {
    if (this.#disposed || result.requestId === undefined) return;
    if (result.requestId === this.#listRequestId) {
      this.#listRequestId = undefined;
      if (result.ok) this.#onListed(result.sessions ?? []);
      else this.#onListRefused(result);
    } else if (result.requestId === this.#watchRequestId) {
      if (result.ok) this.#onWatched();
      else this.#onWatchEnded(errorText(result));
    }
  }

  #onListed(sessions: readonly WorkSessionSnapshot[]): void {
    this.#session = sessions.find(
      ({ channelId, projectId = '' }) =>
        channelId === this.#setup.dmChannelId && projectId === this.#projectId,
    );
    this.#renderInfo();
    // The host has forgotten who watched it.
    if (this.#hostReturned) this.#unwatch();
    if (!this.#session) {
      this.#unwatch();
      this.#showSeen({ mode: 'idle' });
    } else if (!this.#watching) {
      this.#watch();
    }
    if (this.#hostReturned && this.#hasRows && this.#session?.state !== 'executing') {
      this.rows.appendNotice('宿主回来了，当前没有进行中的工作');
    }
    this.#hostReturned = false;
    this.#renderStop();
  }

  #onListRefused(result: ClientSessionResultEnvelope): void {
    const reason = errorText(result);
    if (this.#watching) {
      // Without a link there is nothing to tell: the next one has the list read anew.
      if (result.code !== notSent) this.#appendNotice(`后台刷新会话列表失败：${reason}`);
      return;
    }
    this.#session = undefined;
    this.#renderInfo();
    this.#clearRows(hint(reason, { withRetry: true }));
  }

  #watch(): void {
    const { observer, agentId, dmChannelId } = this.#setup;
    if (this.#hasRows) this.#markRows('lost');
    else this.#clearRows(hint('正在订阅执行过程…', { loading: true }));
    this.#watchRequestId = observer.watch(agentId, dmChannelId);
    if (this.#watching) return;
    this.#clearRows(hint('连接未就绪，订阅失败，请稍后重试', { withRetry: true }));
  }

  #unwatch(): void {
    if (this.#watchRequestId === undefined) return;
    const { observer, agentId, dmChannelId } = this.#setup;
    observer.unwatch(agentId, dmChannelId, this.#watchRequestId);
    this.#watchRequestId = undefined;
  }

  #onWatched(): void {
    if (this.stale.value) {
      this.#markRows('past');
      // It may have ended while nobody heard of it.
      if (this.#session?.state !== 'executing') this.rows.endWork('会话已结束');
    } else if (this.rows.isEmpty) {
      // Else the first events were faster.
      const waiting = hint('已订阅，实时执行过程将显示在这里…');
      if (this.#session?.state === 'executing') this.#clearRows(waiting);
      else this.#showSeen(waiting);
    }
  }

  #onWatchEnded(reason: string): void {
    this.#watchRequestId = undefined;
    this.#markRows('live');
    this.rows.endWork('观测已终止，执行结果未知');
    this.#appendNotice(`观测已终止：${reason}`);
    this.#renderStop();
  }

  #onEvent({ requestId, event }: ClientSessionEventEnvelope): void {
    if (this.#disposed || requestId === undefined || requestId !== this.#watchRequestId) return;
    if ((event.projectId ?? '') === this.#projectId) this.#append(event);
  }

  #append(event: WorkSessionEvent): void {
    const { seen } = this.#setup.observer;
    if (this.body.value.mode !== 'stream') {
      this.#clearRows({ mode: 'stream' });
      seen.delete(this.#seenKey);
    } else if (this.#rowsAre !== 'live') {
      // The first event may be faster than the answer to the new watch.
      this.#markRows('live');
      this.generation.value++;
      this.rows.reset();
      seen.delete(this.#seenKey);
    }
    seen.set(this.#seenKey, [...(seen.get(this.#seenKey) ?? []), event].slice(-mostSeen));
    if (event.type === 'turn_start' || event.type === 'turn_end') this.#scheduleListRefresh();
    if (event.type === 'turn_start') this.#forgetStopped();
    this.rows.append(event);
  }

  #onPresence(): void {
    const before = this.#agent;
    this.#agent = this.#readAgent();
    this.#renderOffline();
    const { state, detail } = this.#agent;
    const isOther = state !== before.state;
    if (isOther) this.#forgetStopped();
    else this.#renderStop();
    // The session's line also names what the agent is at.
    const worked = [before.state, state].includes('executing');
    if (worked && (isOther || detail !== before.detail)) this.#scheduleListRefresh();
  }

  #readAgent(): AgentStatus {
    return this.#setup.presence.agentStatusOf(this.#setup.agentId) ?? { state: 'offline' };
  }

  /** The server dropped the watch with the old connection. */
  #onReconnected(): void {
    clearTimeout(this.#refreshTimer);
    if (this.#watching) {
      this.#watchRequestId = undefined;
      this.#markRows(this.#hasRows ? 'lost' : 'live');
      this.#renderStop();
    }
    this.#requestList();
  }

  #applyStopped(): void {
    this.#stop = 'done';
    this.rows.endWork('已中断', { status: 'stopped', statusText: '已停止' });
    this.#appendNotice('已发送停止：执行中轮次中断，该频道排队投递清空', { stopped: true });
    const info = this.info.value;
    if (info?.executing) this.info.value = { ...info, executing: false, label: '在岗' };
    this.#requestList({ silent: true });
  }

  /** Nothing is going on: what was done shows as far as it was seen here, and `empty` in its place if nothing was. */
  #showSeen(empty: ObserveBodyVm): void {
    const events = this.#setup.observer.seen.get(this.#seenKey);
    if (!this.#hasRows) {
      this.#clearRows(events ? { mode: 'stream' } : empty);
      for (const event of events ?? []) this.rows.append(event);
    }
    if (this.#hasRows) this.#markRows('past');
    this.rows.endWork('会话已结束');
  }

  get #hasRows(): boolean {
    return this.body.value.mode === 'stream' && !this.rows.isEmpty;
  }

  #markRows(age: RowsAge): void {
    this.#rowsAre = age;
    this.stale.value = age === 'lost';
  }

  #clearRows(body: ObserveBodyVm): void {
    this.#markRows('live');
    this.rows.reset();
    this.body.value = body;
  }

  /** Among the rows, or in their place while there are none. */
  #appendNotice(text: string, options?: { stopped: boolean }): void {
    if (this.body.value.mode === 'stream') this.rows.appendNotice(text, options);
    else this.body.value = hint(text);
  }

  #renderOffline(): void {
    const wasOffline = this.offline.value;
    this.offline.value = this.#agent.state === 'offline';
    if (!wasOffline && this.offline.value) {
      // Nobody will tell how it ended.
      this.rows.endWork('宿主已离线，执行结果未知');
    } else if (wasOffline && !this.offline.value && this.#subscriptions) {
      this.#hostReturned = true;
      this.#requestList({ silent: true });
    }
  }

  #forgetStopped(): void {
    if (this.#stop === 'done') this.#stop = undefined;
    this.#renderStop();
  }

  #renderStop(): void {
    this.stopState.value = this.#stopStateNow();
  }

  #stopStateNow(): WorkStopState {
    if (!this.#setup.governor || this.#agent.state === 'offline') return 'hidden';
    if (this.#stop === 'pending') return 'pending';
    const canStop = this.#watching && this.#stop === undefined && this.#agent.state === 'executing';
    return canStop ? 'ready' : 'hidden';
  }

  #renderInfo(): void {
    this.info.value = this.#session && this.#infoOf(this.#session);
  }

  #infoOf(session: WorkSessionSnapshot): ObserveInfoVm {
    const { sessions, dmChannelId } = this.#setup;
    const executing = session.state === 'executing';
    const turns = WorkToolPresenter.displayTurnCount(session);
    return {
      executing,
      label: executing ? (session.currentAction ?? '执行中') : '在岗',
      metaText: `${turns} 轮 · 最后活跃 ${clock(session.lastActiveTs)}`,
      projectName: session.projectName?.trim() || sessions.projectNameOf(dmChannelId),
    };
  }
}
