import { Emitter, type Unsubscribe, type ValueListenable, ValueNotifier } from '../core/notifier';
import { type Curve, linear } from './curves';
import { type FrameLoop, frameLoop } from './frame_loop';

/** At rest at 0 or at 1, or on the way to one of them. */
export type DriverStatus = 'dismissed' | 'forward' | 'reverse' | 'completed';

export interface DriverOptions {
  /** Milliseconds from 0 to 1. */
  duration: number;
  /** Milliseconds from 1 to 0; the same as `duration` unless given. */
  reverseDuration?: number;
  value?: number;
  loop?: FrameLoop;
}

/** One way from the value on screen to a target. */
export interface DriverRun {
  readonly from: number;
  readonly to: number;
  readonly duration: number;
  readonly curve: Curve;
  /** In the time of the frame loop. */
  readonly startedAt: number;
}

/**
 * Moves one number, as a rule between 0 and 1, and tells of every step. It always starts from the value on
 * screen, so turning round half-way never jumps. Listeners write transforms and opacity to elements
 * directly; nothing that changes every frame goes through React. Without listeners it asks for no frames.
 */
export class MotionDriver implements ValueListenable<number> {
  duration: number;
  reverseDuration: number;
  /** What is running now, for those who leave the frames to the browser; see `followDriver`. */
  readonly run = new ValueNotifier<DriverRun | undefined>(undefined);
  readonly #steps = new Emitter<{ next: number; previous: number }>();
  readonly #statusChanges = new Emitter<DriverStatus>();
  readonly #loop: FrameLoop;
  /** As of the last step. */
  #value: number;
  #status: DriverStatus;
  #leaveLoop: (() => void) | undefined;
  /** False while nobody hears of the steps, so that none need be taken. */
  #takesSteps = false;
  #settle: ((finished: boolean) => void) | undefined;

  constructor({ duration, reverseDuration, value = 0, loop = frameLoop }: DriverOptions) {
    this.duration = duration;
    this.reverseDuration = reverseDuration ?? duration;
    this.#loop = loop;
    this.#value = value;
    this.#status = restAt(value);
  }

  get value(): number {
    const run = this.run.value;
    return run && !this.#takesSteps ? valueAt(run, this.#loop.now()) : this.#value;
  }

  /** Ends a running animation and stands at `next`. */
  set value(next: number) {
    this.#halt();
    this.#step(next);
    this.#setStatus(restAt(next));
  }

  get status(): DriverStatus {
    return this.#status;
  }

  get running(): boolean {
    return this.#leaveLoop !== undefined;
  }

  /** Runs to 1; a full way takes `duration`, a rest of it its share. True when it arrived. */
  forward(): Promise<boolean> {
    return this.animateTo(1, this.duration * Math.abs(1 - this.value));
  }

  /** Runs to 0; see `forward`. */
  reverse(): Promise<boolean> {
    return this.animateTo(0, this.reverseDuration * Math.abs(this.value));
  }

  /** Runs from the value on screen to `target`, over the whole `duration`. */
  animateTo(target: number, duration = this.duration, curve: Curve = linear): Promise<boolean> {
    this.#halt();
    const from = this.#value;
    if (duration <= 0 || from === target) {
      this.value = target;
      return Promise.resolve(true);
    }
    const startedAt = this.#loop.now();
    this.#setStatus(target < from ? 'reverse' : 'forward');
    return new Promise((settle) => {
      this.#settle = settle;
      this.#leaveLoop = this.#loop.add(this.#onFrame, startedAt + duration);
      this.run.value = { from, to: target, duration, curve, startedAt };
      if (this.#steps.hasListeners) this.#takeSteps();
    });
  }

  /** Stays where it is. */
  stop(): void {
    this.#halt();
  }

  /** Jumps to the end that a running animation is heading for. */
  finish(): void {
    const run = this.run.value;
    if (run) this.value = run.to;
  }

  listen(listener: (next: number, previous: number) => void): Unsubscribe {
    this.#takeSteps();
    return this.#steps.listen(({ next, previous }) => listener(next, previous));
  }

  onStatus(listener: (status: DriverStatus) => void): Unsubscribe {
    return this.#statusChanges.listen(listener);
  }

  dispose(): void {
    this.#halt();
    this.run.dispose();
    this.#steps.dispose();
    this.#statusChanges.dispose();
  }

  readonly #onFrame = (time: number) => {
    const run = this.run.value;
    if (!run) return;
    if (time - run.startedAt < run.duration) return this.#step(valueAt(run, time));
    const finish = this.#settle;
    this.#settle = undefined;
    this.value = run.to;
    finish?.(true);
  };

  #takeSteps(): void {
    if (this.#takesSteps || !this.run.value) return;
    this.#value = this.value;
    this.#takesSteps = true;
    this.#leaveLoop?.();
    this.#leaveLoop = this.#loop.add(this.#onFrame);
  }

  #halt(): void {
    this.#value = this.value;
    this.#takesSteps = false;
    this.#leaveLoop?.();
    this.#leaveLoop = undefined;
    this.run.value = undefined;
    const settle = this.#settle;
    this.#settle = undefined;
    settle?.(false);
  }

  #step(next: number): void {
    const previous = this.#value;
    if (next === previous) return;
    this.#value = next;
    this.#steps.emit({ next, previous });
  }

  #setStatus(status: DriverStatus): void {
    if (status === this.#status) return;
    this.#status = status;
    this.#statusChanges.emit(status);
  }
}

function restAt(value: number): DriverStatus {
  return value <= 0 ? 'dismissed' : 'completed';
}

function valueAt({ from, to, duration, curve, startedAt }: DriverRun, time: number): number {
  // A frame can carry a time from before the start; and it has not arrived before the last frame.
  const progress = Math.min(0.999, Math.max(0, (time - startedAt) / duration));
  return from + (to - from) * curve(progress);
}
