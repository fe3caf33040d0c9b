export interface VerticalDrag {
  onStart(): void;
  /** `distance` is how far the pointer is below the place where the drag began. */
  onMove(distance: number): void;
  /** `velocity` is in pixels a second, downwards. */
  onEnd(velocity: number): void;
  /** The pointer was lost: nothing was decided. */
  onCancel(): void;
}

/** How far a pointer goes before its direction counts. */
const slop = 8;
/** The last part of a drag, in milliseconds, from which its velocity is taken. */
const velocityTime = 100;

/**
 * Follows vertical drags on `element`. A list in it that can scroll keeps its own. Returns what ends the
 * watching.
 */
export function watchVerticalDrag(element: HTMLElement, drag: VerticalDrag): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  let pointer: { id: number; x: number; y: number } | undefined;
  let origin: number | undefined;
  let trail: { y: number; time: number }[] = [];

  const onDown = (event: PointerEvent) => {
    if (pointer || event.button !== 0 || isOwnMatter(event, element)) return;
    pointer = { id: event.pointerId, x: event.clientX, y: event.clientY };
  };
  const onMove = (event: PointerEvent) => {
    if (event.pointerId !== pointer?.id) return;
    const { clientX: x, clientY: y, timeStamp: time } = event;
    if (origin === undefined) {
      const across = Math.abs(x - pointer.x);
      const down = Math.abs(y - pointer.y);
      if (Math.max(across, down) < slop) return;
      if (across > down) {
        pointer = undefined;
        return;
      }
      origin = y;
      trail = [];
      // Also keeps the button under the pointer from taking the drag for a click.
      element.setPointerCapture(pointer.id);
      drag.onStart();
    }
    trail = [...trail.filter((point) => time - point.time < velocityTime), { y, time }];
    drag.onMove(y - origin);
  };
  const onUp = (event: PointerEvent) => {
    if (event.pointerId !== pointer?.id) return;
    const dragged = origin !== undefined;
    pointer = origin = undefined;
    if (!dragged) return;
    if (event.type === 'pointerup') drag.onEnd(velocityOf(trail, event.timeStamp));
    else drag.onCancel();
  };

  element.addEventListener('pointerdown', onDown, { signal });
  // On the window, because the pointer is the element's own only once it drags.
  window.addEventListener('pointermove', onMove, { signal });
  window.addEventListener('pointerup', onUp, { signal });
  window.addEventListener('pointercancel', onUp, { signal });
  // Keeps the browser from taking the touch for a scroll of its own.
  element.addEventListener(
    'touchmove',
    (event) => {
      if (origin !== undefined && event.cancelable) event.preventDefault();
    },
    { signal, passive: false },
  );
  return () => ending.abort();
}

function velocityOf(trail: readonly { y: number; time: number }[], now: number): number {
  const recent = trail.filter((point) => now - point.time < velocityTime);
  const first = recent[0];
  const last = recent.at(-1);
  if (!first || !last || last.time === first.time) return 0;
  return ((last.y - first.y) / (last.time - first.time)) * 1000;
}

/** Whether what is under the pointer uses the drag itself: a list that scrolls, or text to select. */
function isOwnMatter({ target, pointerType }: PointerEvent, element: HTMLElement): boolean {
  if (pointerType === 'mouse' && (target as Element).closest('input, textarea')) return true;
  for (let at = target as Element | null; at && at !== element; at = at.parentElement) {
    const scrolls = at.scrollHeight > at.clientHeight + 1;
    if (scrolls && /auto|scroll/.test(getComputedStyle(at).overflowY)) return true;
  }
  return false;
}
