import { Emitter } from '../../../core/notifier';

/**
 * How far a list is scrolled, read once for all that depends on it. Everything in the list grows with the text size,
 * so it is measured as if that were 1.
 */
export class ScrollOffset {
  readonly changes = new Emitter();
  offset = 0;
  viewHeight = 0;
  #textScale = 1;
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

  follow(textScale: number): void {
    this.#textScale = textScale;
    this.#update();
  }

  jumpTo(offset: number): void {
    if (this.#scroller) this.#scroller.scrollTop = offset * this.#textScale;
    this.#update();
  }

  #update(): void {
    if (!this.#scroller) return;
    this.offset = this.#scroller.scrollTop / this.#textScale;
    this.viewHeight = this.#scroller.clientHeight / this.#textScale;
    this.changes.emit();
  }
}
