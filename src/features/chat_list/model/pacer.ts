/**
 * Runs work soon, but leaves a pause between one run and the next: what comes in the meantime waits, and is then done
 * at once. Not within a frame, which has the result to lay out and draw.
 */
export class Pacer {
  readonly #pause: () => number;
  #ranAt = Number.NEGATIVE_INFINITY;
  #timer?: ReturnType<typeof setTimeout>;

  /** `pause` tells the milliseconds that are needed now. */
  constructor(pause: () => number) {
    this.#pause = pause;
  }

  /** Not to be called again before `work` has run. */
  run(work: () => void): void {
    const wait = this.#ranAt + this.#pause() - performance.now();
    this.#timer = setTimeout(
      () => {
        this.#ranAt = performance.now();
        work();
      },
      Math.max(0, wait),
    );
  }

  dispose(): void {
    clearTimeout(this.#timer);
  }
}
