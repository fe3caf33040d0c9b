/** How far from the screen a row is made. */
const reach = 1000;

/** Tells rows of a long list when they come near the screen: until then they need no content. */
export class NearScreen {
  readonly #rows = new Map<Element, () => void>();
  readonly #scroller: () => HTMLElement | undefined;
  #observer: IntersectionObserver | undefined;

  constructor(scroller: () => HTMLElement | undefined) {
    this.#scroller = scroller;
  }

  isNear(row: Element): boolean {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > -reach && top < document.documentElement.clientHeight + reach;
  }

  /** Calls `onNear` once, unless the returned function is called before. */
  watch(row: Element, onNear: () => void): () => void {
    this.#observer ??= new IntersectionObserver((entries) => this.#tell(entries), {
      root: this.#scroller(),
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
