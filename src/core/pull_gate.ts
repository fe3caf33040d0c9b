/** Runs a job once at a time. Whoever asks while it runs waits for one more run, which all of them share. */
export class PullGate {
  readonly #job: () => Promise<void>;
  #running: Promise<void> | undefined;
  #again = false;

  constructor(job: () => Promise<void>) {
    this.#job = job;
  }

  get isRunning(): boolean {
    return this.#running !== undefined;
  }

  /** One more run is wanted after the one that goes on. */
  get isAskedAgain(): boolean {
    return this.#again;
  }

  /** Ends with a run that began after this call. */
  request(): Promise<void> {
    if (this.#running) this.#again = true;
    else this.#running = this.#runWhileAsked();
    return this.#running;
  }

  /** Takes back what was asked for beyond the present run. */
  forget(): void {
    this.#again = false;
  }

  async #runWhileAsked(): Promise<void> {
    try {
      do {
        this.#again = false;
        await this.#job();
      } while (this.#again);
    } finally {
      this.#running = undefined;
    }
  }
}
