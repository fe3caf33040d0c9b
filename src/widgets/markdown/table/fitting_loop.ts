/**
 * Something that fits itself into its room, of this width. It yields between writing to the page and reading from it,
 * and begins with writing.
 */
type Fitting = (width: number) => Generator<void>;

/**
 * Has things fitted when the browser has laid out the room for them, which it does not do for what is out of sight.
 * They show so in the same frame. All take their steps side by side, so that the browser lays the page out once for
 * all of them.
 */
class FittingLoop {
  readonly #fittings = new Map<Element, Fitting>();
  #observer: ResizeObserver | undefined;

  /** From now on, whenever the room changes. `ruler` is as wide as the room, and has no height. */
  fit(ruler: Element, fitting: Fitting): void {
    this.#observer ??= new ResizeObserver((entries) => this.#run(entries));
    this.#fittings.set(ruler, fitting);
    this.fitAgain(ruler);
  }

  fitAgain(ruler: Element): void {
    // Watched anew, it is reported even if its size is the same.
    this.#observer?.unobserve(ruler);
    this.#observer?.observe(ruler);
  }

  stop(ruler: Element): void {
    this.#fittings.delete(ruler);
    this.#observer?.unobserve(ruler);
  }

  #run(entries: readonly ResizeObserverEntry[]): void {
    let running = entries.flatMap(({ target, contentRect: { width } }) => {
      const fitting = width > 0 && this.#fittings.get(target);
      return fitting ? fitting(width) : [];
    });
    while (running.length > 0) running = running.filter((fitting) => !fitting.next().done);
  }
}

/** The one loop of the page. */
export const fittingLoop = new FittingLoop();
