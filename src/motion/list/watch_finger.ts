import type { Unsubscribe } from '../../core/notifier';

/** The browser tells of a tap a moment after the finger has gone. */
const tapDelay = 100;

/** Tells when a finger comes down on the list, and when the tap that this may have been is over. */
export function watchFinger(
  list: HTMLElement,
  onDown: () => void,
  onGone: () => void,
): Unsubscribe {
  const ending = new AbortController();
  const { signal } = ending;
  let release: ReturnType<typeof setTimeout> | undefined;
  const down = () => {
    clearTimeout(release);
    onDown();
  };
  const up = () => {
    clearTimeout(release);
    release = setTimeout(onGone, tapDelay);
  };
  list.addEventListener('pointerdown', down, { signal });
  window.addEventListener('pointerup', up, { signal, capture: true });
  window.addEventListener('pointercancel', up, { signal, capture: true });
  return () => {
    ending.abort();
    clearTimeout(release);
  };
}
