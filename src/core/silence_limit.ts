/** Gives up a request once nothing has been heard of it for too long. */
export class SilenceLimit {
  readonly #ending = new AbortController();
  #timer?: ReturnType<typeof setTimeout>;

  /** For the request. */
  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /** The next news may take so many milliseconds from now. */
  allow(time: number): void {
    this.stop();
    this.#timer = setTimeout(() => this.#ending.abort(), time);
  }

  /** Nothing more is waited for. */
  stop(): void {
    clearTimeout(this.#timer);
  }
}
