export interface PointerDrag {
  onStart(): void;
  /** `distance` is how far the pointer is from where the drag began, to the right or downwards. */
  onMove(distance: number): void;
  /** `velocity` is in pixels a second, in the same direction. */
  onEnd(velocity: number): void;
  /** The pointer was lost: nothing was decided. */
  onCancel(): void;
}

interface DragOptions {
  axis: 'x' | 'y';
  /** Leaves a touch alone that what lies under it uses itself. */
  ignores?: (down: PointerEvent) => boolean;
}

interface Point {
  readonly at: number;
  readonly time: number;
}

/** How far a pointer goes before its direction counts. */
const slop = 8;
/** The last part of a drag, in milliseconds, from which its velocity is taken. */
const velocityTime = 100;

/**
 * Follows drags along one axis on `element`; movement along the other one belongs to somebody else. What is
 * dragged sideways needs the `touch-action` pan-y. Returns what ends the watching.
 */
export function watchDrag(
  element: HTMLElement,
  { axis, ignores }: DragOptions,
  drag: PointerDrag,
): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  let following: Following | undefined;
  element.addEventListener(
    'pointerdown',
    (down) => {
      if (!down.isPrimary || down.button !== 0 || ignores?.(down)) return;
      following?.end();
      following = new Following(element, axis, down, drag);
    },
    { signal },
  );
  if (axis === 'y') {
    // Keeps the browser from scrolling instead. Sideways `touch-action` does it, without slowing the scroller.
    element.addEventListener(
      'touchmove',
      (event) => {
        if (following?.dragging && event.cancelable) event.preventDefault();
      },
      { signal, passive: false },
    );
  }
  return () => {
    following?.end();
    // A reason spares the browser an error with its stack; there may be hundreds of rows.
    watching.abort('ended');
  };
}

/** One pointer from its touch to its release. */
class Following {
  readonly #element: HTMLElement;
  readonly #axis: 'x' | 'y';
  readonly #down: PointerEvent;
  readonly #drag: PointerDrag;
  readonly #ending = new AbortController();
  #origin: number | undefined;
  #trail: Point[] = [];

  constructor(element: HTMLElement, axis: 'x' | 'y', down: PointerEvent, drag: PointerDrag) {
    this.#element = element;
    this.#axis = axis;
    this.#down = down;
    this.#drag = drag;
    const { signal } = this.#ending;
    // On the window, because the pointer is the element's own only once it drags.
    window.addEventListener('pointermove', (event) => this.#onMove(event), { signal });
    window.addEventListener('pointerup', (event) => this.#onUp(event), { signal });
    window.addEventListener('pointercancel', (event) => this.#onUp(event), { signal });
  }

  get dragging(): boolean {
    return this.#origin !== undefined && !this.#ending.signal.aborted;
  }

  end(): void {
    this.#ending.abort();
  }

  #onMove(event: PointerEvent): void {
    if (event.pointerId !== this.#down.pointerId) return;
    const at = this.#axis === 'x' ? event.clientX : event.clientY;
    if (this.#origin === undefined) {
      const x = Math.abs(event.clientX - this.#down.clientX);
      const y = Math.abs(event.clientY - this.#down.clientY);
      if (Math.max(x, y) < slop) return;
      if (this.#axis === 'x' ? y >= x : x > y) {
        this.end();
        return;
      }
      this.#origin = at;
      // Also keeps what is under the pointer from taking the drag for a tap.
      this.#element.setPointerCapture(event.pointerId);
      this.#drag.onStart();
    }
    this.#trail = [...recent(this.#trail, event.timeStamp), { at, time: event.timeStamp }];
    this.#drag.onMove(at - this.#origin);
  }

  #onUp(event: PointerEvent): void {
    if (event.pointerId !== this.#down.pointerId) return;
    this.end();
    if (this.#origin === undefined) return;
    if (event.type === 'pointerup') {
      this.#drag.onEnd(velocityOf(recent(this.#trail, event.timeStamp)));
    } else {
      this.#drag.onCancel();
    }
  }
}

function recent(trail: readonly Point[], now: number): Point[] {
  return trail.filter((point) => now - point.time < velocityTime);
}

function velocityOf(trail: readonly Point[]): number {
  const first = trail[0];
  const last = trail.at(-1);
  if (!first || !last || last.time === first.time) return 0;
  return ((last.at - first.at) / (last.time - first.time)) * 1000;
}
