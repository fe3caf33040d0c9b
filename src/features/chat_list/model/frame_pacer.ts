/**
 * Runs work with the next frame, but leaves `pause` milliseconds between one run and the next: what comes in the
 * meantime waits, and is then done at once.
 */
export class FramePacer {
  readonly #pause: number;
  #readyAt = 0;
  #timer?: ReturnType<typeof setTimeout>;
  #frame?: number;

  constructor(pause: number) {
    this.#pause = pause;
  }

  /** Not to be called again before `work` has run. */
  run(work: () => void): void {
    const onFrame = () => {
      this.#readyAt = performance.now() + this.#pause;
      work();
    };
    const request = () => {
      this.#frame = requestAnimationFrame(onFrame);
    };
    const wait = this.#readyAt - performance.now();
    if (wait > 0) this.#timer = setTimeout(request, wait);
    else request();
  }

  dispose(): void {
    clearTimeout(this.#timer);
    if (this.#frame !== undefined) cancelAnimationFrame(this.#frame);
  }
}
