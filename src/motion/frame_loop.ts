/** Calls every running animation once a frame, all with the same time. */
export interface FrameLoop {
  /** `onFrame` gets the frame's time in milliseconds until the returned function is called. */
  add(onFrame: (time: number) => void): () => void;
  /** The time from which an animation that starts now counts. */
  now(): number;
}

export class AnimationFrameLoop implements FrameLoop {
  readonly #running = new Set<(time: number) => void>();
  #frame: number | undefined;

  add(onFrame: (time: number) => void): () => void {
    this.#running.add(onFrame);
    this.#frame ??= requestAnimationFrame(this.#run);
    return () => this.#running.delete(onFrame);
  }

  now(): number {
    return performance.now();
  }

  readonly #run = (time: number) => {
    this.#frame = undefined;
    for (const onFrame of [...this.#running]) if (this.#running.has(onFrame)) onFrame(time);
    if (this.#running.size > 0) this.#frame ??= requestAnimationFrame(this.#run);
  };
}

/** The one loop of the page. */
export const frameLoop: FrameLoop = new AnimationFrameLoop();
