import { Emitter, type Unsubscribe } from '../../core/notifier';
import { PullGate } from '../../core/pull_gate';
import type { OwnReads } from '../link/steady_reads';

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
  readonly reads: OwnReads;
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
  /** Why the last fetch failed. */
  #error: unknown;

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
    this.#setup.reads.stopTrying(this);
    return this.#gate.request();
  }

  async reloadIfWatched(): Promise<void> {
    if (this.isWatched) await this.reload();
  }

  /** The server has just given the whole record, as the answer to something else. */
  put(value: T): void {
    // What is on its way may be the newer one: it is asked for again.
    if (this.#gate.isRunning) void this.#gate.request();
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
    this.#setup.reads.stopTrying(this);
    this.#events.dispose();
  }

  async #pull(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    try {
      const value = await this.#setup.fetch();
      if (generation === this.#generation) this.#take(value);
    } catch (error) {
      if (generation === this.#generation) this.#onFailure(error);
    }
    if (!this.isWatched) this.#gate.forget();
  }

  #onFailure(error: unknown): void {
    // The next fetch answers.
    if (this.#gate.isAskedAgain && this.isWatched) return;
    this.#error = error;
    const { reads } = this.#setup;
    // Nobody waits for a further try.
    if (reads.isTrying(this)) return;
    void reads.keepTrying(this, () => this.#tryAgain(), error);
    this.#events.emit({ error });
  }

  async #tryAgain(): Promise<void> {
    if (!this.isWatched) return;
    await this.#gate.request();
    if (this.#error !== undefined) throw this.#error;
  }

  /** As the server has it now: nothing is left to try. */
  #take(value: T): void {
    this.#error = undefined;
    this.#setup.reads.stopTrying(this);
    this.#show(value);
  }

  #show(value: T): void {
    this.#value = value;
    this.#events.emit({ value });
  }
}
