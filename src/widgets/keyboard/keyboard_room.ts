import type { Unsubscribe, ValueListenable } from '../../core/notifier';
import { ScrollFollow } from '../../motion/scroll_follow';
import type { WindowMetrics } from '../../platform/window_metrics';

const gap = 8;
/** So long after the member went into a field does the keyboard count as coming up for it. */
const keyboardComes = 600;

/** Keeps what the member answers in above the keyboard, and puts the page back afterwards. */
export class KeyboardRoom {
  readonly #follow: ScrollFollow;
  readonly #scroller: HTMLElement;
  readonly #metrics: ValueListenable<Pick<WindowMetrics, 'keyboard' | 'height'>>;
  readonly #stop: Unsubscribe;
  #face: HTMLElement | undefined;
  #focusedAt = 0;
  #offsetBefore: number | undefined;
  #isUp = false;

  constructor(
    scroller: HTMLElement,
    metrics: ValueListenable<Pick<WindowMetrics, 'keyboard' | 'height'>>,
  ) {
    this.#scroller = scroller;
    this.#metrics = metrics;
    this.#follow = new ScrollFollow(scroller);
    this.#stop = metrics.listen(() => this.#onMetrics());
  }

  set reduced(reduced: boolean) {
    this.#follow.reduced = reduced;
  }

  /** The member has gone into the field of `face`. */
  enter(face: HTMLElement): void {
    this.#face = face;
    this.#focusedAt = performance.now();
    this.#offsetBefore ??= this.#scroller.scrollTop;
    this.#makeRoom();
  }

  dispose(): void {
    this.#stop();
    this.#follow.dispose();
  }

  #onMetrics(): void {
    if (this.#metrics.value.keyboard > 0) {
      this.#isUp = true;
      if (performance.now() - this.#focusedAt < keyboardComes) this.#makeRoom();
      return;
    }
    if (!this.#isUp) return;
    this.#isUp = false;
    const before = this.#offsetBefore;
    this.#offsetBefore = this.#face = undefined;
    if (before !== undefined) void this.#follow.toOffset(before, { force: true });
  }

  #makeRoom(): void {
    if (!this.#face?.isConnected) return;
    const { height, keyboard } = this.#metrics.value;
    const hidden = this.#face.getBoundingClientRect().bottom - (height - keyboard - gap);
    if (hidden <= 0) return;
    void this.#follow.toOffset(this.#scroller.scrollTop + hidden, { force: true });
  }
}
