import { Emitter } from '../core/notifier';

/** Calls every running animation once a frame, all with the same time. */
export interface FrameLoop {
  /**
   * `onFrame` gets the time of every frame in milliseconds, until the returned function is called. It needs none
   * before the time `from`.
   */
  add(onFrame: (time: number) => void, from?: number): () => void;
  /** The time from which an animation that starts now counts. */
  now(): number;
}

/** Runs on the browser's frames. A hidden page has none, so there every animation ends at once. */
class AnimationFrameLoop implements FrameLoop {
  readonly #running = new Set<(time: number) => void>();
  readonly #waiting = new Map<(time: number) => void, ReturnType<typeof setTimeout>>();
  /** The time between every two frames that follow each other, in milliseconds. */
  readonly gaps = new Emitter<number>();
  #watchesPage = false;
  #frame: number | undefined;
  #last: number | undefined;

  add(onFrame: (time: number) => void, from = 0): () => void {
    if (!this.#watchesPage) {
      this.#watchesPage = true;
      document.addEventListener('visibilitychange', this.#endIfHidden);
    }
    const wait = from - this.now();
    if (wait > 0 && !document.hidden) {
      this.#waiting.set(
        onFrame,
        setTimeout(() => this.#join(onFrame), wait),
      );
    } else {
      this.#join(onFrame);
    }
    return () => {
      clearTimeout(this.#waiting.get(onFrame));
      this.#waiting.delete(onFrame);
      this.#running.delete(onFrame);
    };
  }

  now(): number {
    return performance.now();
  }

  #join(onFrame: (time: number) => void): void {
    clearTimeout(this.#waiting.get(onFrame));
    this.#waiting.delete(onFrame);
    this.#running.add(onFrame);
    if (document.hidden) queueMicrotask(this.#endIfHidden);
    else this.#frame ??= requestAnimationFrame(this.#run);
  }

  readonly #run = (time: number) => {
    this.#frame = undefined;
    if (this.#last !== undefined && time > this.#last) this.gaps.emit(time - this.#last);
    this.#last = time;
    for (const onFrame of [...this.#running]) if (this.#running.has(onFrame)) onFrame(time);
    if (this.#running.size > 0) this.#frame ??= requestAnimationFrame(this.#run);
    else this.#last = undefined;
  };

  readonly #endIfHidden = () => {
    if (!document.hidden) return;
    for (const onFrame of [...this.#waiting.keys()]) this.#join(onFrame);
    this.#last = undefined;
    this.#run(Number.POSITIVE_INFINITY);
    this.#last = undefined;
  };
}

/** The one loop of the page. */
export const frameLoop = new AnimationFrameLoop();
