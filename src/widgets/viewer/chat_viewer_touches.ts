import type { Offset } from './chat_viewer_transform';

/** Points are in the element that is touched, speeds in pixels a second. */
export interface ViewerTouchHandler {
  /** Fingers are down. Comes again whenever there is one more or one less. */
  onStart(focus: Offset): void;
  /** `focus` is the middle between the fingers; `zoom` tells how far they went apart since the start. */
  onMove(focus: Offset, zoom: number, fingers: number): void;
  /** The last finger is up, going down the screen at this speed; undefined when it was lost, which decides nothing. */
  onEnd(speed: number | undefined): void;
  onDoubleTap(at: Offset): void;
}

/** A finger that goes further than this is not tapping. */
const slop = 12;
/** A second tap counts with the first one when it comes this soon, in milliseconds, and this near. */
const doubleTapTime = 300;
const doubleTapReach = 100;
/** The last part of a movement, in milliseconds, from which its speed is taken. */
const speedTime = 100;

/** Follows all fingers on an element whose `touch-action` is none. Returns what ends it. */
export function watchViewerTouches(
  element: HTMLElement,
  handler: ViewerTouchHandler,
  onTap: () => void,
): () => void {
  const touches = new ViewerTouches(element, handler, onTap);
  return () => touches.dispose();
}

interface Grip {
  readonly focus: Offset;
  /** From the middle to the fingers. */
  readonly reach: number;
}

class ViewerTouches {
  readonly #element: HTMLElement;
  readonly #handler: ViewerTouchHandler;
  readonly #onTap: () => void;
  readonly #ending = new AbortController();
  readonly #fingers = new Map<number, Offset>();
  #start: Grip = { focus: { x: 0, y: 0 }, reach: 0 };
  #trail: { y: number; time: number }[] = [];
  /** Where a finger came down that may still be tapping. */
  #tap: Offset | undefined;
  #lastTap: { at: Offset; timer: ReturnType<typeof setTimeout> } | undefined;

  constructor(element: HTMLElement, handler: ViewerTouchHandler, onTap: () => void) {
    this.#element = element;
    this.#handler = handler;
    this.#onTap = onTap;
    const { signal } = this.#ending;
    element.addEventListener('pointerdown', (event) => this.#onDown(event), { signal });
    element.addEventListener('pointermove', (event) => this.#onMove(event), { signal });
    element.addEventListener('pointerup', (event) => this.#onUp(event), { signal });
    element.addEventListener('pointercancel', (event) => this.#onUp(event), { signal });
    const seen = window.visualViewport;
    // Over a page that was enlarged, two fingers make that small again first.
    const yieldToPage = () => {
      element.style.touchAction = seen && seen.scale > 1 ? 'manipulation' : '';
    };
    yieldToPage();
    seen?.addEventListener('resize', yieldToPage, { signal });
  }

  dispose(): void {
    clearTimeout(this.#lastTap?.timer);
    this.#ending.abort();
  }

  #onDown(event: PointerEvent): void {
    if (event.button !== 0) return;
    this.#element.setPointerCapture(event.pointerId);
    const at = this.#placeOf(event);
    this.#tap = this.#fingers.size === 0 ? at : undefined;
    clearTimeout(this.#lastTap?.timer);
    this.#fingers.set(event.pointerId, at);
    this.#begin();
  }

  #onMove(event: PointerEvent): void {
    if (!this.#fingers.has(event.pointerId)) return;
    this.#fingers.set(event.pointerId, this.#placeOf(event));
    const { focus, reach } = this.#grip();
    if (this.#tap && distance(this.#tap, focus) > slop) this.#tap = undefined;
    this.#trail = [...recent(this.#trail, event.timeStamp), { y: focus.y, time: event.timeStamp }];
    const zoom = this.#start.reach > 0 ? reach / this.#start.reach : 1;
    this.#handler.onMove(focus, zoom, this.#fingers.size);
  }

  #onUp(event: PointerEvent): void {
    if (!this.#fingers.delete(event.pointerId)) return;
    if (this.#fingers.size > 0) {
      this.#begin();
      return;
    }
    const isLost = event.type === 'pointercancel';
    this.#handler.onEnd(isLost ? undefined : speedOf(recent(this.#trail, event.timeStamp)));
    if (this.#tap && !isLost) this.#onTapped(this.#tap);
    else this.#lastTap = undefined;
  }

  #begin(): void {
    this.#trail = [];
    this.#start = this.#grip();
    this.#handler.onStart(this.#start.focus);
  }

  #onTapped(at: Offset): void {
    const last = this.#lastTap;
    this.#lastTap = undefined;
    if (last && distance(last.at, at) < doubleTapReach) {
      this.#handler.onDoubleTap(at);
      return;
    }
    this.#lastTap = {
      at,
      timer: setTimeout(() => {
        this.#lastTap = undefined;
        this.#onTap();
      }, doubleTapTime),
    };
  }

  #grip(): Grip {
    const fingers = [...this.#fingers.values()];
    const mean = (of: (finger: Offset) => number) =>
      fingers.reduce((sum, finger) => sum + of(finger), 0) / fingers.length;
    const focus = { x: mean(({ x }) => x), y: mean(({ y }) => y) };
    return { focus, reach: mean((finger) => distance(finger, focus)) };
  }

  #placeOf({ clientX, clientY }: PointerEvent): Offset {
    const { left, top } = this.#element.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }
}

function distance(a: Offset, b: Offset): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

function recent<T extends { time: number }>(trail: readonly T[], now: number): T[] {
  return trail.filter(({ time }) => now - time < speedTime);
}

function speedOf(trail: readonly { y: number; time: number }[]): number {
  const first = trail[0];
  const last = trail.at(-1);
  if (!first || !last || last.time === first.time) return 0;
  return ((last.y - first.y) / (last.time - first.time)) * 1000;
}
