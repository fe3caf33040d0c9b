/*
 * Sorts a touch into turning the row or moving the shown picture, and sticks to that choice until
 * the next touch. `onStart` notes where finger and row stand, `onMove` decides once the direction
 * is clear and `onEnd` picks the page. `index` is the chosen page, while `place` follows the
 * finger between pages and is then animated to `index`. Moves before `onStart` or without a
 * picture are ignored.
 */
import { ValueNotifier } from '../../../../core/notifier';
import type { FrameLoop } from '../../../../motion/frame_loop';
import { MotionDriver } from '../../../../motion/motion_driver';
import * as MotionTokens from '../../../../motion/motion_tokens';
import type { ChatViewerHand } from '../../../../widgets/viewer/chat_viewer_hand';
import type { ViewerTouchHandler } from '../../../../widgets/viewer/chat_viewer_touches';

type Offset = Parameters<ViewerTouchHandler['onStart']>[0];
type Picture = Pick<
  ChatViewerHand,
  'stand' | 'stage' | 'pull' | 'onStart' | 'onMove' | 'onEnd' | 'onDoubleTap'
>;

/** Moves shorter than this have no direction yet. */
const slop = 12;
/** In pixels: shorter drags don't turn the page. */
const turnDistance = 60;
const settleTime = 250;
/** How far the row gives way where it ends. */
const resistance = 0.3;

/** Turns over a row of pictures: one finger drags it sideways, everything else moves the picture itself. */
export class ArtifactPager implements ViewerTouchHandler {
  /**
   * Stays within the row and changes only in `onEnd`, by one page at a time.
   */
  readonly index = new ValueNotifier(0);
  /** Where the row stands, in pictures. */
  readonly place: MotionDriver;
  /** False makes it jump. */
  glides = true;
  /** The one that is shown. */
  picture: Picture | undefined;
  readonly #count: number;
  #start: { readonly focus: Offset; readonly place: number } | undefined;
  #doing: 'undecided' | 'turn' | 'picture' = 'undecided';

  constructor(count: number, loop?: FrameLoop) {
    this.#count = count;
    this.place = new MotionDriver({ duration: settleTime, loop });
  }

  onStart(focus: Offset): void {
    // Stopped before its value is read, so a row caught in mid-glide is dragged on from where it
    // stands.
    this.place.stop();
    this.#start = { focus, place: this.place.value };
    this.#doing = 'undecided';
    this.picture?.onStart(focus);
  }

  onMove(focus: Offset, zoom: number, fingers: number): void {
    if (!this.#start || !this.picture) return;
    const x = focus.x - this.#start.focus.x;
    if (this.#doing === 'undecided') {
      this.#doing = this.#decide(x, focus.y - this.#start.focus.y, fingers);
      // The row may have been caught between two pages, and later moves of this touch won't bring
      // it home.
      if (this.#doing === 'picture') this.#settle();
    }
    if (this.#doing === 'picture') this.picture.onMove(focus, zoom, fingers);
    if (this.#doing !== 'turn') return;
    // Dragging left moves on: -60 at a width of 400 adds 0.15.
    const to = this.#start.place - x / this.#width;
    const end = Math.min(Math.max(to, 0), this.#count - 1);
    // Within the row `to` equals `end` and the finger is followed exactly; beyond it -0.5 becomes
    // -0.15.
    this.place.value = end + (to - end) * resistance;
  }

  /**
   * Without a speed the touch was taken away, so the page stays whatever the distance.
   */
  onEnd(speed: number | undefined): void {
    const isTurn = this.#doing === 'turn';
    this.#start = undefined;
    this.picture?.onEnd(isTurn ? undefined : speed);
    // Measured from the page, not from where the drag began, since the row may have been caught in
    // mid-glide.
    const moved = (this.place.value - this.index.value) * this.#width;
    if (isTurn && speed !== undefined && Math.abs(moved) >= turnDistance) {
      const next = this.index.value + Math.sign(moved);
      this.index.value = Math.min(Math.max(next, 0), this.#count - 1);
    }
    this.#settle();
  }

  onDoubleTap(at: Offset): void {
    this.picture?.onDoubleTap(at);
  }

  dispose(): void {
    this.place.dispose();
    this.index.dispose();
  }

  get #width(): number {
    // Keeps the division in `onMove` from being by zero.
    return this.picture?.stage.view.width || 1;
  }

  #decide(x: number, y: number, fingers: number): 'undecided' | 'turn' | 'picture' {
    const isZoomed = (this.picture?.stand.scale ?? 1) > 1.001;
    if (this.#count < 2 || fingers > 1 || isZoomed || this.picture?.pull) return 'picture';
    if (Math.hypot(x, y) < slop) return 'undecided';
    return Math.abs(x) > Math.abs(y) ? 'turn' : 'picture';
  }

  #settle(): void {
    const { value: index } = this.index;
    if (this.place.value === index) return;
    void this.place.animateTo(index, this.glides ? settleTime : 0, MotionTokens.glide);
  }
}
