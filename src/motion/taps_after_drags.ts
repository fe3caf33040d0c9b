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
  let wentFar = false;
  const forget = () => {
    thrownAt = Number.NEGATIVE_INFINITY;
  };
  const onDown = (event: PointerEvent) => {
    // Two fingers do not tap.
    if (!event.isPrimary) return forget();
    down = event;
    isTap = false;
    wentFar = false;
  };
  // Also when it comes back.
  const onMove = (move: PointerEvent) => {
    if (!down || move.pointerId !== down.pointerId) return;
    wentFar ||= Math.hypot(move.clientX - down.clientX, move.clientY - down.clientY) > slop;
  };
  const onUp = (up: PointerEvent) => {
    if (!down || up.pointerId !== down.pointerId || up.pointerType === 'mouse') return;
    onMove(up);
    const isQuick = up.timeStamp - down.timeStamp < tapTime;
    isTap = !wentFar && isQuick && down.timeStamp - thrownAt < flightTime;
    thrownAt = wentFar ? up.timeStamp : Number.NEGATIVE_INFINITY;
  };
  const onTouchEnd = (end: TouchEvent) => {
    const [touch] = end.changedTouches;
    if (!isTap || !touch || !end.cancelable) return;
    isTap = false;
    const target = end.target as HTMLElement;
    if (target.matches('input, textarea')) return putCursor(target as HTMLInputElement, touch);
    end.preventDefault();
    const { clientX, clientY } = touch;
    const at = { clientX, clientY, pointerType: 'touch', detail: 1, view: window };
    target.dispatchEvent(
      new PointerEvent('click', { ...at, bubbles: true, cancelable: true, composed: true }),
    );
  };
  const ending = new AbortController();
  const { signal } = ending;
  window.addEventListener('pointerdown', onDown, { signal, capture: true });
  window.addEventListener('pointerup', onUp, { signal, capture: true });
  window.addEventListener('pointermove', onMove, { signal, capture: true });
  // A list that scrolls takes its finger over, and the next tap only stops it.
  window.addEventListener('pointercancel', forget, { signal, capture: true });
  // Some phones take a finger for a long press after 400 ms, and the menu is there before it is lifted.
  window.addEventListener('contextmenu', forget, { signal, capture: true });
  window.addEventListener('touchend', onTouchEnd, { signal, passive: false });
  return () => ending.abort();
}

/**
 * A click alone gives a field no cursor. If the browser does count the tap, it puts the cursor there once more: nothing
 * may have scrolled by then.
 */
function putCursor(field: HTMLInputElement, { clientX, clientY }: Touch): void {
  // Before Chromium 128 the app brings its own, which comes a little later than the first taps.
  const place = document.caretPositionFromPoint?.(clientX, clientY);
  field.focus({ preventScroll: true });
  // Fields for numbers and for e-mail addresses refuse a cursor.
  if (place?.offsetNode !== field || field.selectionEnd === null) return;
  field.setSelectionRange(place.offset, place.offset);
}
