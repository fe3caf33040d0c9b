export interface HorizontalDrag {
  onStart(): void;
  /** `distance` is how far the pointer is to the right of the place where the drag began. */
  onMove(distance: number): void;
  /** `velocity` is in pixels a second, to the right. */
  onEnd(velocity: number): void;
  /** The pointer was lost: nothing was decided. */
  onCancel(): void;
}

/** How far a pointer goes before its direction counts. */
const slop = 8;
/** The last part of a drag, in milliseconds, from which its velocity is taken. */
const velocityTime = 100;

/**
 * Follows horizontal drags on `element`, whose `touch-action` leaves vertical ones to the scroller. Returns what
 * ends the watching.
 */
export function watchHorizontalDrag(element: HTMLElement, drag: HorizontalDrag): () => void {
  const watching = new AbortController();
  let following: AbortController | undefined;
  element.addEventListener(
    'pointerdown',
    (down) => {
      if (!down.isPrimary || down.button !== 0) return;
      following?.abort();
      following = followPointer(element, down, drag);
    },
    { signal: watching.signal },
  );
  return () => {
    following?.abort();
    watching.abort();
  };
}

function followPointer(element: HTMLElement, down: PointerEvent, drag: HorizontalDrag) {
  const ending = new AbortController();
  const { signal } = ending;
  let origin: number | undefined;
  let trail: { x: number; time: number }[] = [];

  const onMove = ({ pointerId, clientX: x, clientY: y, timeStamp: time }: PointerEvent) => {
    if (pointerId !== down.pointerId) return;
    if (origin === undefined) {
      const across = Math.abs(x - down.clientX);
      const along = Math.abs(y - down.clientY);
      if (Math.max(across, along) < slop) return;
      if (along >= across) return ending.abort();
      origin = x;
      // Also keeps the row under the pointer from taking the drag for a tap.
      element.setPointerCapture(pointerId);
      drag.onStart();
    }
    trail = [...trail.filter((point) => time - point.time < velocityTime), { x, time }];
    drag.onMove(x - origin);
  };
  const onEnd = ({ type, pointerId, timeStamp }: PointerEvent) => {
    if (pointerId !== down.pointerId) return;
    ending.abort();
    if (origin === undefined) return;
    if (type === 'pointerup') drag.onEnd(velocityOf(trail, timeStamp));
    else drag.onCancel();
  };
  // On the window, because a mouse may leave the element before it drags.
  window.addEventListener('pointermove', onMove, { signal });
  window.addEventListener('pointerup', onEnd, { signal });
  window.addEventListener('pointercancel', onEnd, { signal });
  return ending;
}

function velocityOf(trail: readonly { x: number; time: number }[], now: number): number {
  const recent = trail.filter((point) => now - point.time < velocityTime);
  const first = recent[0];
  const last = recent.at(-1);
  if (!first || !last || last.time === first.time) return 0;
  return ((last.x - first.x) / (last.time - first.time)) * 1000;
}
