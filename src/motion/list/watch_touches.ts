import type { Unsubscribe } from '../../core/notifier';

/** Tells, whenever a finger comes down on the list or leaves it, whether one is there. Those beside the list don't count. */
export function watchTouches(list: HTMLElement, onTouch: (touching: boolean) => void): Unsubscribe {
  const ending = new AbortController();
  const options = { passive: true, signal: ending.signal };
  const touched = new WeakSet<EventTarget>();
  const look = ({ touches }: TouchEvent) =>
    onTouch([...touches].some(({ target }) => touched.has(target)));
  list.addEventListener(
    'touchstart',
    (event) => {
      const target = event.target as HTMLElement;
      touched.add(target);
      look(event);
      // The row under the finger may go meanwhile; then only what was touched hears of the end.
      for (const type of ['touchend', 'touchcancel'] as const) {
        target.addEventListener(type, look, options);
      }
    },
    options,
  );
  return () => ending.abort();
}
