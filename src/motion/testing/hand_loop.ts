import type { FrameLoop } from '../frame_loop';

/** A frame loop for tests, whose time goes on only by `go`. */
export class HandLoop implements FrameLoop {
  time = 0;
  readonly #running = new Set<(time: number) => void>();

  add(onFrame: (time: number) => void): () => void {
    this.#running.add(onFrame);
    return () => this.#running.delete(onFrame);
  }

  now(): number {
    return this.time;
  }

  go(ms: number): void {
    this.time += ms;
    for (const onFrame of [...this.#running]) onFrame(this.time);
  }

  get idle(): boolean {
    return this.#running.size === 0;
  }
}
