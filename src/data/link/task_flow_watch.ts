import { Emitter, type Listenable, type Unsubscribe } from '../../core/notifier';
import type { ClientSessionResultEnvelope } from '../../protocol/server_envelopes';
import type { WorkSessionEvent, WorkSessionSnapshot } from '../../protocol/work_session';
import { notSent, type WorkObserver, type WorkObserverListener } from './work_observer';

export type TaskFlowPhase =
  /** The agent's sessions are being asked for. */
  | 'querying'
  /** A command could not be sent. */
  | 'notReady'
  | 'listFailed'
  /** The agent does not work on the task now. */
  | 'noSession'
  | 'subscribing'
  | 'subscribed'
  /** The session that was watched is gone. */
  | 'sessionEnded'
  /** The server refused the watch, or ended it. */
  | 'watchEnded';

interface Presence {
  /** Tells of every change of presence. */
  readonly changes: Listenable;
  /** Also asks the server to keep the agent's presence up to date. */
  agentStatusOf(agentId: string): { readonly state: string } | undefined;
}

interface TaskFlowSetup {
  agentId: string;
  projectId: string;
  taskId: string;
  observer: WorkObserver;
  presence: Presence;
}

const refreshDelay = 400;

/** Follows the live session in which an agent works on one task, across its ends and new beginnings. */
export class TaskFlowWatch {
  /** Tells of every step, also when the phase stays what it was. */
  readonly changes = new Emitter();
  readonly events = new Emitter<WorkSessionEvent>();
  /** The sessions could not be listed again while one is watched: the code of the refusal. */
  readonly backgroundRefreshFailures = new Emitter<string | undefined>();

  readonly #agentId: string;
  /** Under this the server keeps sessions for tasks, as others under their channel. */
  readonly #channelId: string;
  readonly #observer: WorkObserver;
  readonly #presence: Presence;
  readonly #listener: WorkObserverListener;
  #subscriptions: Unsubscribe[] | undefined;
  #phase: TaskFlowPhase = 'querying';
  #snapshot: WorkSessionSnapshot | undefined;
  #failureCode: string | undefined;
  #listRequestId: string | undefined;
  #watchRequestId: string | undefined;
  #agentState = '';
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  #disposed = false;

  constructor({ agentId, projectId, taskId, observer, presence }: TaskFlowSetup) {
    this.#agentId = agentId;
    this.#channelId = `project:${projectId}:${taskId}`;
    this.#observer = observer;
    this.#presence = presence;
    this.#listener = {
      onResult: (result) => this.#onResult(result),
      onEvent: ({ requestId, event }) => {
        if (this.watching && requestId === this.#watchRequestId) this.events.emit(event);
      },
    };
  }

  get phase(): TaskFlowPhase {
    return this.#phase;
  }

  /** The task's session as last listed. */
  get snapshot(): WorkSessionSnapshot | undefined {
    return this.#snapshot;
  }

  /** Why the last list or watch was refused. */
  get failureCode(): string | undefined {
    return this.#failureCode;
  }

  get watching(): boolean {
    return this.#watchRequestId !== undefined;
  }

  start(): void {
    if (this.#disposed || this.#subscriptions) return;
    this.#observer.addListener(this.#listener);
    this.#subscriptions = [
      this.#presence.changes.listen(() => this.#onPresence()),
      this.#observer.reconnected.listen(() => this.#onReconnected()),
    ];
    this.#agentState = this.#readAgentState();
    this.#requestList();
  }

  retry(): void {
    if (this.#disposed) return;
    this.#enter('querying');
    this.#requestList();
  }

  scheduleListRefresh(): void {
    if (this.#disposed) return;
    clearTimeout(this.#refreshTimer);
    this.#refreshTimer = setTimeout(() => this.#sendList(), refreshDelay);
  }

  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.#unwatch();
    clearTimeout(this.#refreshTimer);
    this.#observer.removeListener(this.#listener);
    for (const unsubscribe of this.#subscriptions ?? []) unsubscribe();
    this.changes.dispose();
    this.events.dispose();
    this.backgroundRefreshFailures.dispose();
  }

  #enter(phase: TaskFlowPhase): void {
    this.#phase = phase;
    this.changes.emit();
  }

  #requestList(): void {
    if (!this.#sendList()) this.#enter('notReady');
  }

  #sendList(): boolean {
    const id = this.#observer.sendCmd('list', this.#agentId);
    if (id === undefined) return false;
    this.#listRequestId = id;
    return true;
  }

  #onResult(result: ClientSessionResultEnvelope): void {
    // An observer hands out the round that it began: a watch that has just ended may still hear it.
    if (this.#disposed || result.requestId === undefined) return;
    if (result.requestId === this.#listRequestId) {
      this.#listRequestId = undefined;
      if (result.ok) this.#onListed(result.sessions ?? []);
      else this.#onListRefused(result.code);
    } else if (result.requestId === this.#watchRequestId) {
      if (!result.ok) {
        this.#watchRequestId = undefined;
        this.#failureCode = result.code;
      }
      this.#enter(result.ok ? 'subscribed' : 'watchEnded');
    }
  }

  #onListed(sessions: readonly WorkSessionSnapshot[]): void {
    this.#snapshot = sessions.find(({ channelId }) => channelId === this.#channelId);
    if (!this.#snapshot) {
      const ended = this.watching;
      this.#unwatch();
      this.#enter(ended ? 'sessionEnded' : 'noSession');
    } else if (this.watching) {
      this.changes.emit();
    } else {
      this.#watchRequestId = this.#observer.watch(this.#agentId, this.#channelId);
      this.#enter(this.watching ? 'subscribing' : 'notReady');
    }
  }

  #onListRefused(code: string | undefined): void {
    if (this.watching) {
      this.backgroundRefreshFailures.emit(code);
      return;
    }
    this.#snapshot = undefined;
    this.#failureCode = code;
    this.#enter(code === notSent ? 'notReady' : 'listFailed');
  }

  #unwatch(): void {
    if (this.#watchRequestId === undefined) return;
    this.#observer.unwatch(this.#agentId, this.#channelId, this.#watchRequestId);
    this.#watchRequestId = undefined;
  }

  /** Only a beginning or an end of work can change which sessions there are. */
  #onPresence(): void {
    const before = this.#agentState;
    this.#agentState = this.#readAgentState();
    if (this.#agentState === before) return;
    if ([before, this.#agentState].includes('executing')) this.scheduleListRefresh();
  }

  #readAgentState(): string {
    return this.#presence.agentStatusOf(this.#agentId)?.state ?? 'offline';
  }

  #onReconnected(): void {
    clearTimeout(this.#refreshTimer);
    const wasWatching = this.watching;
    // The server dropped the watch with the old connection.
    this.#watchRequestId = undefined;
    const waiting = this.#phase === 'querying' || this.#phase === 'notReady';
    if (wasWatching || waiting) this.retry();
    else this.#requestList();
  }
}
