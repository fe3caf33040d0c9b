import type { Unsubscribe } from '../core/notifier';

/** The browser tells of a tap a moment after the finger has gone. */
const tapDelay = 100;

/** Tells when a finger comes down on the view, and when the tap that this may have been is over. */
export function watchFinger(
  view: HTMLElement,
  onDown: () => void,
  onGone: () => void,
): Unsubscribe {
  const ending = new AbortController();
  const { signal } = ending;
  let touched = false;
  let release: ReturnType<typeof setTimeout> | undefined;
  const down = () => {
    touched = true;
    clearTimeout(release);
    onDown();
  };
  const up = () => {
    if (!touched) return;
    touched = false;
    release = setTimeout(onGone, tapDelay);
  };
  view.addEventListener('pointerdown', down, { signal });
  window.addEventListener('pointerup', up, { signal, capture: true });
  window.addEventListener('pointercancel', up, { signal, capture: true });
  return () => {
    ending.abort();
    clearTimeout(release);
  };
}
