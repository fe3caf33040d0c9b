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
  #value: number;
  #target: number;
  #status: DriverStatus;
  #leaveLoop: (() => void) | undefined;
  /** Set while nobody hears of the steps, so that none need be taken. */
  #unheard: { valueAt(time: number): number; onFrame(time: number): void } | undefined;
  #settle: ((finished: boolean) => void) | undefined;

  constructor({ duration, reverseDuration, value = 0, loop = frameLoop }: DriverOptions) {
    this.duration = duration;
    this.reverseDuration = reverseDuration ?? duration;
    this.#loop = loop;
    this.#value = value;
    this.#target = value;
    this.#status = value <= 0 ? 'dismissed' : 'completed';
  }

  get value(): number {
    return this.#unheard?.valueAt(this.#loop.now()) ?? this.#value;
  }

  /** Ends a running animation and stands at `next`. */
  set value(next: number) {
    this.#halt();
    this.#step(next);
    this.#setStatus(next <= 0 ? 'dismissed' : 'completed');
  }

  get status(): DriverStatus {
    return this.#status;
  }

  get running(): boolean {
    return this.#leaveLoop !== undefined;
  }

  /** Runs to 1; a full way takes `duration`, a rest of it its share. True when it arrived. */
  forward(): Promise<boolean> {
    return this.animateTo(1, this.duration * Math.abs(1 - this.#value));
  }

  /** Runs to 0; see `forward`. */
  reverse(): Promise<boolean> {
    return this.animateTo(0, this.reverseDuration * Math.abs(this.#value));
  }

  /** Runs from the value on screen to `target`, over the whole `duration`. */
  animateTo(target: number, duration = this.duration, curve: Curve = linear): Promise<boolean> {
    this.#halt();
    this.#target = target;
    const begin = this.#value;
    const resting = target <= 0 ? 'dismissed' : 'completed';
    if (duration <= 0 || begin === target) {
      this.#step(target);
      this.#setStatus(resting);
      return Promise.resolve(true);
    }
    const startedAt = this.#loop.now();
    this.#setStatus(target < begin ? 'reverse' : 'forward');
    return new Promise((settle) => {
      this.#settle = settle;
      const valueAt = (time: number) => {
        // A frame can carry a time from before the start; and it has not arrived before the last frame.
        const progress = Math.min(0.999, Math.max(0, (time - startedAt) / duration));
        return begin + (target - begin) * curve(progress);
      };
      const onFrame = (time: number) => {
        if (time - startedAt < duration) return this.#step(valueAt(time));
        const finish = this.#settle;
        this.#settle = undefined;
        this.#halt();
        this.#step(target);
        this.#setStatus(resting);
        finish?.(true);
      };
      this.#unheard = { valueAt, onFrame };
      this.#leaveLoop = this.#loop.add(onFrame, startedAt + duration);
      this.run.value = { from: begin, to: target, duration, curve, startedAt };
      if (this.#steps.hasListeners) this.#takeSteps();
    });
  }

  /** Stays where it is. */
  stop(): void {
    this.#halt();
  }

  /** Jumps to the end that a running animation is heading for. */
  finish(): void {
    if (this.running) this.value = this.#target;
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

  #takeSteps(): void {
    const unheard = this.#unheard;
    if (!unheard) return;
    this.#value = this.value;
    this.#unheard = undefined;
    this.#leaveLoop?.();
    this.#leaveLoop = this.#loop.add(unheard.onFrame);
  }

  #halt(): void {
    this.#value = this.value;
    this.#unheard = undefined;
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
