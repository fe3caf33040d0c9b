/**
 * Runs work with the next frame, but leaves a pause between one run and the next: what comes in the meantime waits,
 * and is then done at once.
 */
export class FramePacer {
  readonly #pause: () => number;
  #ranAt = Number.NEGATIVE_INFINITY;
  #timer?: ReturnType<typeof setTimeout>;
  #frame?: number;

  /** `pause` tells the milliseconds that are needed now. */
  constructor(pause: () => number) {
    this.#pause = pause;
  }

  /** Not to be called again before `work` has run. */
  run(work: () => void): void {
    const onFrame = () => {
      this.#ranAt = performance.now();
      work();
    };
    const request = () => {
      this.#frame = requestAnimationFrame(onFrame);
    };
    const wait = this.#ranAt + this.#pause() - performance.now();
    if (wait > 0) this.#timer = setTimeout(request, wait);
    else request();
  }

  dispose(): void {
    clearTimeout(this.#timer);
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
  }
}
