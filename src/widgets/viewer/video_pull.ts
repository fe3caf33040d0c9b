import { type Unsubscribe, ValueNotifier } from '../../core/notifier';
import type { FrameLoop } from '../../motion/frame_loop';
import { MotionDriver } from '../../motion/motion_driver';
import * as MotionTokens from '../../motion/motion_tokens';
import type { PointerDrag } from '../../motion/pointer_drag';
import type { Stage, Stand } from './chat_viewer_transform';

/** Pulled down further than this, or faster, a video leaves the whole screen. */
const farPull = 120;
const fastPull = 500;

/** Moves the video that fills the screen down with the finger. Let go, it leaves or goes back to its place. */
export class VideoPull implements PointerDrag {
  stage: Stage;
  readonly isHeld = new ValueNotifier(false);
  readonly #driver: MotionDriver;
  readonly #onLeave: () => void;
  #distance = 0;

  constructor(stage: Stage, onLeave: () => void, loop?: FrameLoop) {
    this.stage = stage;
    this.#onLeave = onLeave;
    this.#driver = new MotionDriver({ duration: MotionTokens.page, loop });
  }

  /** In pixels, and never upwards. */
  get pull(): number {
    return this.#driver.value;
  }

  get stand(): Stand {
    return { offset: { x: 0, y: this.pull }, scale: 1 };
  }

  listen(listener: () => void): Unsubscribe {
    return this.#driver.listen(listener);
  }

  onStart(): void {
    this.#driver.stop();
    this.#distance = 0;
    this.isHeld.value = true;
  }

  onMove(distance: number): void {
    this.#driver.value = Math.max(0, this.pull + distance - this.#distance);
    this.#distance = distance;
  }

  onEnd(velocity: number): void {
    this.isHeld.value = false;
    if (this.pull > farPull || (this.pull > 0 && velocity > fastPull)) this.#onLeave();
    else this.#goBack();
  }

  onCancel(): void {
    this.isHeld.value = false;
    this.#goBack();
  }

  dispose(): void {
    this.#driver.dispose();
  }

  #goBack(): void {
    void this.#driver.animateTo(0, MotionTokens.page, MotionTokens.glide);
  }
}
