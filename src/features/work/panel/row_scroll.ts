import type { Unsubscribe } from '../../../core/notifier';
import type { WorkStatusController } from '../model/work_status_controller';

/** Closer to its end than this, the list follows what is new. */
const followRange = 60;
/** So long the rows of a new watch may take to come in. */
const restartTime = 500;
/** A finger that moves the list away from its end must not be fought. */
const handPause = 150;

/**
 * Keeps the list where the member reads. The scroller is turned round (`column-reverse`): its offset counts from the
 * newest row. While it follows, or the rows begin anew, that offset stays; else the browser keeps what is on screen in
 * its place, whatever comes below or goes above.
 */
export function keepPlace(
  scroller: HTMLElement,
  list: HTMLElement,
  { rows, generation }: Pick<WorkStatusController, 'rows' | 'generation'>,
): Unsubscribe {
  let offset = -scroller.scrollTop;
  let lastMove = Number.NEGATIVE_INFINITY;
  /** Where the list stood when its rows began anew. */
  let kept: number | undefined;
  let restart: ReturnType<typeof setTimeout> | undefined;
  const update = () => {
    const keepsOffset = offset < followRange || kept !== undefined;
    scroller.toggleAttribute('data-keeps-offset', keepsOffset);
  };
  const onScroll = () => {
    offset = -scroller.scrollTop;
    lastMove = performance.now();
    update();
  };
  // With its first rows the new list is too short to stand as far from its end as the old one.
  const growth = new ResizeObserver(() => {
    if (kept !== undefined) scroller.scrollTop = -kept;
  });
  const stops = [
    rows.appended.listen(() => {
      const isMoving = performance.now() - lastMove < handPause;
      if (offset > 0 && offset < followRange && kept === undefined && !isMoving) {
        scroller.scrollTop = 0;
      }
    }),
    generation.listen(() => {
      if (offset < followRange) return;
      clearTimeout(restart);
      kept = offset;
      growth.observe(list);
      restart = setTimeout(() => {
        kept = undefined;
        growth.disconnect();
        update();
      }, restartTime);
      update();
    }),
  ];
  update();
  scroller.addEventListener('scroll', onScroll, { passive: true });
  return () => {
    scroller.removeEventListener('scroll', onScroll);
    growth.disconnect();
    clearTimeout(restart);
    for (const stop of stops) stop();
  };
}
