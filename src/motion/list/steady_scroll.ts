import type { Unsubscribe } from '../../core/notifier';
import { watchTouches } from './watch_touches';

/** A busy page hears late that its list still moves. */
const restTime = 1000;

/**
 * Keeps a list that is turned round (`column-reverse`) from jumping while it is scrolled. The browser then moves it by
 * itself, and counts from the upper end. Whenever it lays the page out between two frames, which it does at will, it
 * misses what has come or gone above, and the list jumps by as much. So it is told at once where the list stands.
 */
export function steadyScroll(scroller: HTMLElement): Unsubscribe {
  let touching = false;
  let lastMove = Number.NEGATIVE_INFINITY;
  let told: number | undefined;
  const rows = new MutationObserver(() => {
    if (!touching && performance.now() - lastMove > restTime) return;
    told = scroller.scrollTop;
    // It hears only of a change, hence a pixel there and back.
    scroller.scrollTop = told < 0 ? told + 1 : -1;
    scroller.scrollTop = told;
  });
  rows.observe(scroller, { childList: true, subtree: true });
  const ending = new AbortController();
  const options = { passive: true, signal: ending.signal };
  const stopTouches = watchTouches(scroller, (isTouched) => {
    touching = isTouched;
  });
  const onScroll = () => {
    // Not where it was put just now.
    if (scroller.scrollTop !== told) lastMove = performance.now();
  };
  scroller.addEventListener('scroll', onScroll, options);
  return () => {
    ending.abort();
    stopTouches();
    rows.disconnect();
  };
}
