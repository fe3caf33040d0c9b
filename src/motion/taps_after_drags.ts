import type { Unsubscribe } from '../core/notifier';

/** A finger that goes further than this, in pixels, is not tapping; nor is one that stays longer, in milliseconds. */
const slop = 8;
const tapTime = 500;
/** What a finger has thrown flies no longer than this. */
const flightTime = 5000;

/**
 * The browser takes each quick drag for a fling, also where nothing scrolls and the app follows the finger itself. The
 * next tap then only stops the flight, and no click comes: so it is clicked here. Preventing the flight takes a
 * `touchmove` listener that is not passive, and every scroll that begins on a row would wait for it.
 */
export function clickAfterDrags(): Unsubscribe {
  let down: PointerEvent | undefined;
  let thrownAt = Number.NEGATIVE_INFINITY;
  let isTap = false;
  const onDown = (event: PointerEvent) => {
    if (!event.isPrimary) return;
    down = event;
    isTap = false;
  };
  const onUp = (up: PointerEvent) => {
    if (!down || up.pointerId !== down.pointerId || up.pointerType === 'mouse') return;
    const isDrag = Math.hypot(up.clientX - down.clientX, up.clientY - down.clientY) > slop;
    const isQuick = up.timeStamp - down.timeStamp < tapTime;
    isTap = !isDrag && isQuick && down.timeStamp - thrownAt < flightTime;
    thrownAt = isDrag ? up.timeStamp : Number.NEGATIVE_INFINITY;
  };
  const onTouchEnd = (end: TouchEvent) => {
    const [touch] = end.changedTouches;
    if (!isTap || !touch || !end.cancelable) return;
    isTap = false;
    const target = end.target as HTMLElement;
    // A click alone gives it no cursor. If the browser does count the tap, that puts the cursor in its place.
    if (target.matches('input, textarea')) return target.focus();
    end.preventDefault();
    const { clientX, clientY } = touch;
    const at = { clientX, clientY, pointerType: 'touch', detail: 1, view: window };
    target.dispatchEvent(
      new PointerEvent('click', { ...at, bubbles: true, cancelable: true, composed: true }),
    );
  };
  const ending = new AbortController();
  const { signal } = ending;
  // A list that scrolls takes its finger over, and the next tap only stops it.
  const onCancel = () => {
    thrownAt = Number.NEGATIVE_INFINITY;
  };
  window.addEventListener('pointerdown', onDown, { signal, capture: true });
  window.addEventListener('pointerup', onUp, { signal, capture: true });
  window.addEventListener('pointercancel', onCancel, { signal, capture: true });
  window.addEventListener('touchend', onTouchEnd, { signal, passive: false });
  return () => ending.abort();
}
