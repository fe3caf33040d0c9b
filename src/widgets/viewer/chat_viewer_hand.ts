import { ChangeNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { FrameLoop } from '../../motion/frame_loop';
import { MotionDriver } from '../../motion/motion_driver';
import * as MotionTokens from '../../motion/motion_tokens';
import type { ViewerTouchHandler } from './chat_viewer_touches';
import type { Offset, Stage, Stand } from './chat_viewer_transform';
import * as ChatViewerTransform from './chat_viewer_transform';

/** Moves shorter than this have no direction yet. */
const slop = 12;
/** Pulled down further than this, or faster, a picture is put away. */
const farPull = 120;
const fastPull = 500;

/**
 * Moves the picture that fills the screen as the fingers do: two zoom, one shifts what is zoomed in and pulls down
 * what is not. Let go, it settles. Tells of every step.
 */
export class ChatViewerHand extends ChangeNotifier implements ViewerTouchHandler {
  readonly #driver: MotionDriver;
  readonly #onDismiss: () => void;
  /** False makes it jump. */
  glides = true;
  #stage: Stage = { contain: { width: 0, height: 0 }, view: { width: 0, height: 0 } };
  #stand = ChatViewerTransform.atRest;
  #isPulled = false;
  #doing: 'undecided' | 'transform' | 'pull' = 'undecided';
  /** `pulled` is where a pull goes on from. */
  #start: { focus: Offset; stand: Stand; pulled: Offset } | undefined;
  #way = { from: ChatViewerTransform.atRest, to: ChatViewerTransform.atRest };

  constructor(onDismiss: () => void, loop?: FrameLoop) {
    super();
    this.#onDismiss = onDismiss;
    this.#driver = new MotionDriver({ duration: MotionTokens.page, loop });
    this.#driver.listen((way) => this.#put(between(this.#way.from, this.#way.to, way)));
  }

  get stand(): Stand {
    return this.#stand;
  }

  /** How far the picture is pulled down to be put away. */
  get pull(): number {
    return this.#isPulled ? this.#stand.offset.y : 0;
  }

  get stage(): Stage {
    return this.#stage;
  }

  /** After the device was turned, or once the picture's size is known. */
  set stage(stage: Stage) {
    if (sameValue(stage, this.#stage)) return;
    this.#stage = stage;
    this.#driver.stop();
    this.#isPulled = false;
    this.#put(this.#restOf(this.#stand));
  }

  onStart(focus: Offset): void {
    this.#driver.stop();
    const stand = this.#stand;
    this.#start = this.#isPulled
      ? { focus, stand, pulled: stand.offset }
      : {
          focus,
          stand: { ...stand, offset: ChatViewerTransform.unRubberBand(stand, this.#stage) },
          pulled: ChatViewerTransform.atRest.offset,
        };
    this.#doing = 'undecided';
  }

  onMove(focus: Offset, zoom: number, fingers: number): void {
    if (!this.#start) return;
    const { focus: from, stand, pulled } = this.#start;
    const x = focus.x - from.x;
    const y = focus.y - from.y;
    if (this.#doing === 'undecided') {
      if (fingers > 1 || stand.scale > 1.001) this.#doing = 'transform';
      // Caught again on its way back.
      else if (this.#isPulled) this.#doing = 'pull';
      else if (Math.hypot(x, y) < slop) return;
      else this.#doing = y > Math.abs(x) ? 'pull' : 'transform';
    }
    this.#isPulled = this.#doing === 'pull';
    if (this.#isPulled) {
      this.#put({ offset: { x: pulled.x + x, y: pulled.y + y }, scale: 1 });
      return;
    }
    const { view } = this.#stage;
    const next = ChatViewerTransform.scaleGesture({ from, to: focus, zoom }, stand, view);
    this.#put({ ...next, offset: ChatViewerTransform.rubberBand(next, this.#stage) });
  }

  onEnd(speed: number | undefined): void {
    const { pull } = this;
    const isFar = pull > farPull || (pull > 0 && (speed ?? 0) > fastPull);
    const isPutAway = this.#doing === 'pull' && speed !== undefined && isFar;
    this.#start = undefined;
    if (isPutAway) this.#onDismiss();
    // Also after a touch that did nothing: it may have stopped the picture on its way.
    else this.#settle(this.#isPulled ? ChatViewerTransform.atRest : this.#restOf(this.#stand));
  }

  onDoubleTap(tap: Offset): void {
    this.#isPulled = false;
    this.#settle(ChatViewerTransform.doubleTapTarget(tap, this.#stand, this.#stage));
  }

  override dispose(): void {
    this.#driver.dispose();
    super.dispose();
  }

  #restOf(stand: Stand): Stand {
    if (stand.scale <= 1.001) return ChatViewerTransform.atRest;
    return { ...stand, offset: ChatViewerTransform.clampOffset(stand, this.#stage) };
  }

  #settle(to: Stand): void {
    this.#driver.stop();
    this.#way = { from: this.#stand, to };
    this.#driver.value = 0;
    const duration = this.glides ? MotionTokens.page : 0;
    void this.#driver.animateTo(1, duration, MotionTokens.glide).then((arrived) => {
      if (arrived) this.#isPulled = false;
    });
  }

  #put(stand: Stand): void {
    this.#stand = stand;
    this.notify();
  }
}

function between(from: Stand, to: Stand, way: number): Stand {
  const mix = (a: number, b: number) => a + (b - a) * way;
  return {
    offset: { x: mix(from.offset.x, to.offset.x), y: mix(from.offset.y, to.offset.y) },
    scale: mix(from.scale, to.scale),
  };
}
