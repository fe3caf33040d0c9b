import { Emitter, type Unsubscribe } from '../../core/notifier';
import { PullGate } from '../../core/pull_gate';
import type { SteadyReads } from '../link/steady_reads';

export interface FeedWatcher<T> {
  onValue(value: T): void;
  /** The last value stays what it is. */
  onError?(error: unknown): void;
}

type FeedEvent<T> = { readonly value: T } | { readonly error: unknown };

interface FeedSetup<T> {
  readonly fetch: () => Promise<T>;
  readonly onWatched: () => void;
  readonly onLeft: () => void;
  readonly reads: Pick<SteadyReads, 'readLater'>;
}

/**
 * One record of the server for everybody who shows it: fetched when the first watcher comes, again whenever it may have
 * changed, and kept for a while when the last has left. What could not be read is tried again while somebody watches.
 */
export class SharedFeed<T extends object> {
  readonly #setup: FeedSetup<T>;
  readonly #events = new Emitter<FeedEvent<T>>();
  readonly #gate = new PullGate(() => this.#pull());
  #value: T | undefined;
  /** Moves on with every fetch, every change from elsewhere and the end, which leaves earlier replies behind. */
  #generation = 0;
  /** Somebody waits for the next fetch, and hears if it fails. */
  #isAwaited = false;
  /** Why the last fetch failed. */
  #error: unknown;
  #tries = {};

  constructor(setup: FeedSetup<T>) {
    this.#setup = setup;
  }

  get value(): T | undefined {
    return this.#value;
  }

  /** The value, unless a newer one is on its way. */
  get settled(): T | undefined {
    return this.#gate.isRunning ? undefined : this.#value;
  }

  get generation(): number {
    return this.#generation;
  }

  get isWatched(): boolean {
    return this.#events.hasListeners;
  }

  watch(watcher: FeedWatcher<T>): Unsubscribe {
    const isFirst = !this.isWatched;
    const stop = this.#events.listen((event) => {
      if ('value' in event) watcher.onValue(event.value);
      else watcher.onError?.(event.error);
    });
    if (this.#value) watcher.onValue(this.#value);
    if (isFirst) {
      this.#setup.onWatched();
      void this.reload();
    }
    return () => {
      const wasWatched = this.isWatched;
      stop();
      if (wasWatched && !this.isWatched) this.#setup.onLeft();
    };
  }

  /** Ends once a fetch that began after this call has landed, whatever came of it. */
  reload(): Promise<void> {
    this.#isAwaited = true;
    return this.#gate.request();
  }

  async reloadIfWatched(): Promise<void> {
    if (this.isWatched) await this.reload();
  }

  /** The server has just given the whole record, as the answer to something else. */
  put(value: T): void {
    this.#generation += 1;
    this.#take(value);
  }

  /** Changes what is known, while a fetch may be on its way. */
  patch(change: (value: T) => T): void {
    if (this.#value) this.#show(change(this.#value));
  }

  close(): void {
    this.#generation += 1;
    this.#gate.forget();
    this.#events.dispose();
  }

  async #pull(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    const isAwaited = this.#isAwaited;
    this.#isAwaited = false;
    try {
      const value = await this.#setup.fetch();
      if (generation === this.#generation) this.#take(value);
    } catch (error) {
      if (generation === this.#generation) this.#onFailure(error, isAwaited);
    }
    if (!this.isWatched) this.#gate.forget();
  }

  #onFailure(error: unknown, isAwaited: boolean): void {
    if (this.#gate.isAskedAgain && this.isWatched) {
      // The next fetch answers, also where only a later try has asked for it.
      this.#isAwaited ||= isAwaited;
      return;
    }
    this.#error = error;
    if (!isAwaited) return;
    this.#events.emit({ error });
    this.#tryLater();
  }

  #tryLater(): void {
    const tries = {};
    this.#tries = tries;
    this.#setup.reads.readLater(async () => {
      if (tries !== this.#tries || !this.isWatched) return;
      await this.#gate.request();
      if (this.#error !== undefined) throw this.#error;
    });
  }

  /** As the server has it now: nothing is left to try. */
  #take(value: T): void {
    this.#error = undefined;
    this.#tries = {};
    this.#show(value);
  }

  #show(value: T): void {
    this.#value = value;
    this.#events.emit({ value });
  }
}
