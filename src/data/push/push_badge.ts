import type { Listenable, Unsubscribe } from '../../core/notifier';
import type { AppLifecycle } from '../../platform/app_lifecycle';

export interface UnreadTotal {
  readonly changes: Listenable;
  /** The server has told the total. */
  readonly badgeKnown: boolean;
  readonly totalUnread: number;
}

interface PushBadgeSetup {
  unread: UnreadTotal;
  lifecycle: AppLifecycle;
  currentMemberId(): string | undefined;
  setBadge(count: number): Promise<void>;
}

const settleDelay = 250;

/** Keeps the number on the app's icon equal to the member's unread total. */
export class PushBadge {
  readonly #setup: PushBadgeSetup;
  #unsubscribe: Unsubscribe | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #written: number | undefined;

  constructor(setup: PushBadgeSetup) {
    this.#setup = setup;
  }

  attach(): void {
    this.#unsubscribe ??= this.#setup.unread.changes.listen(() => this.#onUnreadChanged());
  }

  /** Writes the total now, unless it is the one that was written last. */
  sync(): void {
    clearTimeout(this.#timer);
    const { unread, currentMemberId } = this.#setup;
    if (!currentMemberId() || !unread.badgeKnown) return;
    const count = Math.max(0, unread.totalUnread);
    if (count !== this.#written) this.#write(count);
  }

  /** The same, but always: something else may have changed the icon. */
  syncAnew(): void {
    this.#written = undefined;
    this.sync();
  }

  clearOnLogout(): void {
    clearTimeout(this.#timer);
    this.#write(0);
    this.#written = undefined;
  }

  dispose(): void {
    this.#unsubscribe?.();
    clearTimeout(this.#timer);
  }

  /** In front a burst of changes counts once; behind, timers may never fire. */
  #onUnreadChanged(): void {
    if (this.#setup.lifecycle.state.value !== 'resumed') {
      this.sync();
      return;
    }
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.sync(), settleDelay);
  }

  #write(count: number): void {
    this.#written = count;
    this.#setup.setBadge(count).catch(() => {});
  }
}
