import { Emitter } from '../../../core/notifier';

/** How far a list is scrolled, read once for all that depends on it. */
export class ScrollOffset {
  readonly changes = new Emitter();
  offset = 0;
  viewHeight = 0;
  #scroller?: HTMLElement;

  /** Returns what ends the watching. */
  attach(scroller: HTMLElement): () => void {
    this.#scroller = scroller;
    const update = () => this.#update();
    const size = new ResizeObserver(update);
    size.observe(scroller);
    scroller.addEventListener('scroll', update, { passive: true });
    return () => {
      size.disconnect();
      scroller.removeEventListener('scroll', update);
    };
  }

  jumpTo(offset: number): void {
    if (this.#scroller) this.#scroller.scrollTop = offset;
    this.#update();
  }

  #update(): void {
    if (!this.#scroller) return;
    this.offset = this.#scroller.scrollTop;
    this.viewHeight = this.#scroller.clientHeight;
    this.changes.emit();
  }
}
