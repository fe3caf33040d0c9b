import { Emitter } from '../core/notifier';

/** Calls every running animation once a frame, all with the same time. */
export interface FrameLoop {
  /** `onFrame` gets the frame's time in milliseconds until the returned function is called. */
  add(onFrame: (time: number) => void): () => void;
  /** The time from which an animation that starts now counts. */
  now(): number;
}

/** Runs on the browser's frames. A hidden page has none, so there every animation ends at once. */
export class AnimationFrameLoop implements FrameLoop {
  readonly #running = new Set<(time: number) => void>();
  /** The time between every two frames that follow each other, in milliseconds. */
  readonly gaps = new Emitter<number>();
  #watchesPage = false;
  #frame: number | undefined;
  #last: number | undefined;

  add(onFrame: (time: number) => void): () => void {
    this.#running.add(onFrame);
    if (!this.#watchesPage) {
      this.#watchesPage = true;
      document.addEventListener('visibilitychange', this.#endIfHidden);
    }
    if (document.hidden) queueMicrotask(this.#endIfHidden);
    else this.#frame ??= requestAnimationFrame(this.#run);
    return () => this.#running.delete(onFrame);
  }

  now(): number {
    return performance.now();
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
    this.#last = undefined;
    this.#run(Number.POSITIVE_INFINITY);
    this.#last = undefined;
  };
}

/** The one loop of the page. */
export const frameLoop = new AnimationFrameLoop();
