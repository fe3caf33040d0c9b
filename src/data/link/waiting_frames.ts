interface WaitingFrame {
  readonly frame: object;
  readonly settle: (wentOut: boolean) => void;
}

const patience = 10_000;

/** What the member sends while a link is being made, in its order. */
export class WaitingFrames {
  readonly #all = new Set<WaitingFrame>();

  get isEmpty(): boolean {
    return this.#all.size === 0;
  }

  /** Whether it went out in the end; false when no link came in time. */
  add(frame: object): Promise<boolean> {
    return new Promise((resolve) => {
      const settle = (wentOut: boolean) => {
        clearTimeout(timer);
        this.#all.delete(waiting);
        resolve(wentOut);
      };
      const timer = setTimeout(settle, patience, false);
      const waiting = { frame, settle };
      this.#all.add(waiting);
    });
  }

  sendAll(send: (frame: object) => void): void {
    for (const { frame, settle } of [...this.#all]) {
      send(frame);
      settle(true);
    }
  }

  giveUp(): void {
    for (const { settle } of [...this.#all]) settle(false);
  }
}
