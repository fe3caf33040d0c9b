export type Unsubscribe = () => void;

/** Anything that can tell listeners that it changed. */
export interface Listenable {
  listen(listener: () => void): Unsubscribe;
}

/** Events without memory: a listener hears only what comes after it subscribed. */
export class Emitter<T = void> {
  #listeners = new Set<(event: T) => void>();

  listen(listener: (event: T) => void): Unsubscribe {
    // A wrapper of its own, so that the same function can listen twice.
    const entry = (event: T) => listener(event);
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  emit(event: T): void {
    for (const entry of [...this.#listeners]) {
      // One that was removed by an earlier listener of this round hears nothing more.
      if (!this.#listeners.has(entry)) continue;
      try {
        entry(event);
      } catch (error) {
        reportLater(error);
      }
    }
  }

  get hasListeners(): boolean {
    return this.#listeners.size > 0;
  }

  dispose(): void {
    this.#listeners.clear();
  }
}

/** Base of objects with changing state: call `notify` after each change. */
export class ChangeNotifier implements Listenable {
  readonly #changes = new Emitter();

  listen(listener: () => void): Unsubscribe {
    return this.#changes.listen(listener);
  }

  protected notify(): void {
    this.#changes.emit();
  }

  get hasListeners(): boolean {
    return this.#changes.hasListeners;
  }

  dispose(): void {
    this.#changes.dispose();
  }
}

/** What views and other readers see of a `ValueNotifier`. */
export interface ValueListenable<T> extends Listenable {
  readonly value: T;
  listen(listener: (next: T, previous: T) => void): Unsubscribe;
}

/** One value that tells of real changes only. */
export class ValueNotifier<T> implements ValueListenable<T> {
  readonly #changes = new Emitter<{ next: T; previous: T }>();
  readonly #same: (a: T, b: T) => boolean;
  #value: T;

  constructor(value: T, same: (a: T, b: T) => boolean = Object.is) {
    this.#value = value;
    this.#same = same;
  }

  get value(): T {
    return this.#value;
  }

  set value(next: T) {
    const previous = this.#value;
    if (this.#same(previous, next)) return;
    this.#value = next;
    this.#changes.emit({ next, previous });
  }

  listen(listener: (next: T, previous: T) => void): Unsubscribe {
    return this.#changes.listen(({ next, previous }) => listener(next, previous));
  }

  get hasListeners(): boolean {
    return this.#changes.hasListeners;
  }

  dispose(): void {
    this.#changes.dispose();
  }
}

/** A listener's failure must not keep the others from hearing, nor be swallowed. */
function reportLater(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
