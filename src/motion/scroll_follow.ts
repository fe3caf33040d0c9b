import { MotionDriver } from './motion_driver';
import * as MotionTokens from './motion_tokens';

const userPause = 150;
/** In views: farther than this, a list jumps instead of running past. */
const farAway = 1.5;

/**
 * Scrolls a list on the app's behalf without fighting the member's finger: a touch ends its move, and for
 * 150 ms after one it stays still unless forced.
 */
export class ScrollFollow {
  reduced = false;
  readonly #scroller: HTMLElement;
  readonly #axis: 'scrollTop' | 'scrollLeft';
  readonly #driver = new MotionDriver({ duration: MotionTokens.page });
  readonly #ending = new AbortController();
  #lastTouch = Number.NEGATIVE_INFINITY;

  constructor(scroller: HTMLElement, axis: 'scrollTop' | 'scrollLeft' = 'scrollTop') {
    this.#scroller = scroller;
    this.#axis = axis;
    this.#driver.listen((offset) => {
      scroller[axis] = offset;
    });
    const onUser = () => {
      this.#lastTouch = performance.now();
      this.#driver.stop();
    };
    for (const type of ['pointerdown', 'touchmove', 'wheel']) {
      scroller.addEventListener(type, onUser, { passive: true, signal: this.#ending.signal });
    }
  }

  /** Resolves when the list stands still again. */
  async toOffset(target: number, { force = false } = {}): Promise<void> {
    if (!force && performance.now() - this.#lastTouch < userPause) return;
    const { offset, view, end } = this.#measures();
    const to = Math.min(Math.max(target, 0), end);
    const distance = Math.abs(to - offset);
    if (distance < 1) return;
    if (this.reduced || distance > farAway * view) this.#jump(to);
    else await this.#glide(to);
  }

  async toBottom(): Promise<void> {
    await this.toOffset(this.#measures().end);
  }

  /** However long the list, at most half a view of it runs past. */
  async toTop(): Promise<void> {
    const { offset, view } = this.#measures();
    if (offset <= 0) return;
    if (this.reduced) return this.#jump(0);
    if (offset > farAway * view) this.#jump(view / 2);
    await this.#glide(0);
  }

  dispose(): void {
    this.#ending.abort();
    this.#driver.dispose();
  }

  #jump(offset: number): void {
    this.#driver.stop();
    this.#scroller[this.#axis] = offset;
  }

  async #glide(to: number): Promise<void> {
    this.#driver.value = this.#scroller[this.#axis];
    await this.#driver.animateTo(to, MotionTokens.page, MotionTokens.glide);
  }

  #measures() {
    const { clientHeight, clientWidth, scrollHeight, scrollWidth } = this.#scroller;
    const [view, content] =
      this.#axis === 'scrollTop' ? [clientHeight, scrollHeight] : [clientWidth, scrollWidth];
    return { offset: this.#scroller[this.#axis], view, end: content - view };
  }
}

/** The nearest ancestor that scrolls up and down. */
export function scrollerOf(element: HTMLElement): HTMLElement | null {
  const parent = element.parentElement;
  const scrolls = parent && /auto|scroll/.test(getComputedStyle(parent).overflowY);
  return !parent || scrolls ? parent : scrollerOf(parent);
}
