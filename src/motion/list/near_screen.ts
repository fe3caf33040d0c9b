import { scrollerOf } from '../scroll_follow';

/** How far from the screen a row is made. */
const reach = 1000;

/** What the rows scroll in. */
export type NearScroller = (row: HTMLElement) => HTMLElement | null | undefined;

/** Tells rows of a long list when they come near the screen: until then they need no content. */
export class NearScreen {
  readonly #rows = new Map<Element, () => void>();
  readonly #scrollerOf: NearScroller;
  #observer: IntersectionObserver | undefined;

  constructor(scroller: NearScroller = scrollerOf) {
    this.#scrollerOf = scroller;
  }

  isNear(row: Element): boolean {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > -reach && top < document.documentElement.clientHeight + reach;
  }

  /** Calls `onNear` once, unless the returned function is called before. */
  watch(row: HTMLElement, onNear: () => void): () => void {
    this.#observer ??= new IntersectionObserver((entries) => this.#tell(entries), {
      root: this.#scrollerOf(row),
      rootMargin: `${reach}px 0px`,
    });
    this.#rows.set(row, onNear);
    this.#observer.observe(row);
    return () => this.#forget(row);
  }

  dispose(): void {
    this.#observer?.disconnect();
    this.#observer = undefined;
    this.#rows.clear();
  }

  #tell(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (!isIntersecting) continue;
      this.#rows.get(target)?.();
      this.#forget(target);
    }
  }

  #forget(row: Element): void {
    this.#rows.delete(row);
    this.#observer?.unobserve(row);
  }
}
