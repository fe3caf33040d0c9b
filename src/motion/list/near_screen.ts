import { scrollerOf } from '../scroll_follow';

/** How far from the screen a row is made. */
const reach = 1000;
/** The same for what a page opens with. Enough for rows that turn out lower than the places that were kept for them. */
const firstReach = 300;
/** About as many rows as fit on a phone's screen. */
const firstRows = 8;

/** What the rows scroll in. */
export type NearScroller = (row: HTMLElement) => HTMLElement | null | undefined;

/** Tells rows of a long list when they come near the screen: until then they need no content. */
export class NearScreen {
  readonly #rows = new Map<Element, () => void>();
  readonly #scrollerOf: NearScroller;
  #observer: IntersectionObserver | undefined;
  #firstLeft = firstRows;

  constructor(scroller: NearScroller = scrollerOf) {
    this.#scrollerOf = scroller;
  }

  /** Whether the row is one of the first: it is made with the list, rather than in a second step. */
  takeFirst(): boolean {
    this.#firstLeft -= 1;
    return this.#firstLeft >= 0;
  }

  /** Whether the row must be there in the first frame; what is a little farther follows in the next. */
  isNeeded(row: Element): boolean {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > -firstReach && top < document.documentElement.clientHeight + firstReach;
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
