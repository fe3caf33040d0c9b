/*
 * Keeps entries and addresses as two lists in step, with `at` as the index into both. Pushing and
 * replacing act at once; a move waits for a timer and only then tells the listeners, so `settle`
 * must come before looking at the result.
 */
import type { HistoryWindow } from './back_history';

/** A browser's history for tests. Like the real one, it moves in its own time. */
export class FakeHistory implements HistoryWindow {
  readonly entries: unknown[] = [null];
  readonly addresses = ['/'];
  at = 0;
  readonly history: HistoryWindow['history'];
  readonly #listeners = new Set<(event: Event) => void>();
  #moves = 0;

  constructor() {
    const state = () => this.entries[this.at];
    this.history = {
      get state() {
        return state();
      },
      pushState: (next: unknown) => {
        const address = this.addresses[this.at] ?? '/';
        // Cuts off whatever lay ahead: pushing at 1 of three entries puts the new one at 2, in
        // place of the old.
        this.entries.splice(++this.at, Number.POSITIVE_INFINITY, next);
        this.addresses.splice(this.at, Number.POSITIVE_INFINITY, address);
      },
      replaceState: (next: unknown, _: string, address?: string | URL | null) => {
        this.entries[this.at] = next;
        if (address) this.addresses[this.at] = `${address}`;
      },
      go: (delta = 0) => this.#move(delta),
    };
  }

  addEventListener(_: 'popstate', listener: (event: Event) => void): void {
    this.#listeners.add(listener);
  }

  removeEventListener(_: 'popstate', listener: (event: Event) => void): void {
    this.#listeners.delete(listener);
  }

  /** The member presses back, and what follows from it is done. */
  async back(presses = 1): Promise<void> {
    for (let press = 0; press < presses; press++) this.#move(-1);
    await this.settle();
  }

  async forward(): Promise<void> {
    this.#move(1);
    await this.settle();
  }

  async settle(): Promise<void> {
    // Waits once even with no move pending, since a queued microtask may still start one.
    do await new Promise((resolve) => setTimeout(resolve));
    while (this.#moves > 0);
  }

  #move(delta: number): void {
    this.#moves++;
    setTimeout(() => {
      this.#moves--;
      // Worked out when the timer fires, so two presses from 2 pass through 1 to 0.
      const to = this.at + delta;
      if (to < 0 || to >= this.entries.length) return;
      this.at = to;
      for (const listener of this.#listeners) listener({} as Event);
    });
  }
}
