/*
 * Keeps where a picture stands under the crop square and changes it as fingers, a slider or a new
 * frame ask. Each change goes through `#put`, which stores the placement and then notifies, so
 * listeners read the new state. A gesture runs `onStart`, `onMove`, `onEnd`, and its moves are
 * reckoned from the placement kept at the start, so steps do not add up errors. A new touch, zoom
 * or frame first stops a glide that is under way.
 */
import { ChangeNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { FrameLoop } from '../../motion/frame_loop';
import { MotionDriver } from '../../motion/motion_driver';
import * as MotionTokens from '../../motion/motion_tokens';
import type { CropFrame, Placement, Point } from './crop_geometry';
import * as CropGeometry from './crop_geometry';

/** Moves and zooms the picture as the fingers do. Tells of every step. */
export class CropHand extends ChangeNotifier {
  /** False makes it jump. */
  glides = true;
  readonly #holds: boolean;
  readonly #driver: MotionDriver;
  #frame: CropFrame;
  #placement: Placement;
  #start: { focus: Point; placement: Placement };
  /**
   * The two ends of a glide; the driver's value is the share of the way between them.
   */
  #way: { from: Placement; to: Placement };

  /** With `holds` the picture never leaves the square; else it comes back to it once it is let go. */
  constructor(frame: CropFrame, { holds, loop }: { holds: boolean; loop?: FrameLoop }) {
    super();
    this.#holds = holds;
    this.#frame = frame;
    const placement = CropGeometry.centred(frame, CropGeometry.baseScaleOf(frame));
    this.#placement = placement;
    this.#start = { focus: { x: 0, y: 0 }, placement };
    this.#way = { from: placement, to: placement };
    this.#driver = new MotionDriver({ duration: MotionTokens.page, loop });
    this.#driver.listen((way) => this.#put(between(this.#way.from, this.#way.to, way)));
  }

  get frame(): CropFrame {
    return this.#frame;
  }

  /** After the device was turned: the zoom stays, and the picture stands in the middle again. */
  set frame(frame: CropFrame) {
    // The stage sets a frame at every measuring. Without this check an unchanged one would put the
    // picture back in the middle and undo the member's drag.
    if (sameValue(frame, this.#frame)) return;
    // Must be taken before `#frame` is replaced, since it is relative to the old base scale.
    const zoom = this.#placement.scale / CropGeometry.baseScaleOf(this.#frame);
    this.#driver.stop();
    this.#frame = frame;
    this.#put(CropGeometry.centred(frame, CropGeometry.baseScaleOf(frame) * zoom));
  }

  get placement(): Placement {
    return this.#placement;
  }

  onStart(focus: Point): void {
    this.#driver.stop();
    this.#start = { focus, placement: this.#placement };
  }

  onMove(focus: Point, zoom: number): void {
    const { focus: from, placement } = this.#start;
    // `zoom` counts from the start of the gesture: a start scale of 0.6 and a zoom of 2 ask for
    // 1.2. `zoomed` limits the scale, so without `holds` only the position can stray.
    const scale = placement.scale * zoom;
    const moved = CropGeometry.zoomed(this.#frame, placement, { from, to: focus, scale });
    this.#put(this.#holds ? CropGeometry.covering(this.#frame, moved) : moved);
  }

  onEnd(): void {
    const from = this.#placement;
    const to = CropGeometry.covering(this.#frame, from);
    // Comparing positions is enough, as the scale is already within its limits.
    if (Math.hypot(to.x - from.x, to.y - from.y) < 0.5) return;
    // Set before the driver's value, because the driver's listener reads `#way` to work out the
    // placement.
    this.#way = { from, to };
    this.#driver.value = 0;
    const duration = this.glides ? MotionTokens.page : 0;
    void this.#driver.animateTo(1, duration, MotionTokens.quint);
  }

  /** Zooms about the middle of the stage. */
  zoomTo(scale: number): void {
    this.#driver.stop();
    const { width, height } = this.#frame.stage;
    const middle = { x: width / 2, y: height / 2 };
    const zoomed = CropGeometry.zoomed(this.#frame, this.#placement, {
      from: middle,
      to: middle,
      scale,
    });
    // Covers at once even without `holds`, since no `onEnd` follows a slider to bring the picture
    // back.
    this.#put(CropGeometry.covering(this.#frame, zoomed));
  }

  override dispose(): void {
    this.#driver.dispose();
    super.dispose();
  }

  #put(placement: Placement): void {
    this.#placement = placement;
    this.notify();
  }
}

function between(from: Placement, to: Placement, way: number): Placement {
  const mix = (a: number, b: number) => a + (b - a) * way;
  return { x: mix(from.x, to.x), y: mix(from.y, to.y), scale: mix(from.scale, to.scale) };
}
