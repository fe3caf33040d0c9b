import type { Unsubscribe } from '../../../core/notifier';
import { steadyScroll } from '../../../motion/list/steady_scroll';
import type { WorkStatusController } from '../model/work_status_controller';

/** Closer to its end than this, the list follows what is new. */
const followRange = 60;
/** So long the rows of a new watch may take to come in. */
const restartTime = 500;
/** A finger that moves the list away from its end must not be fought. */
const handPause = 150;
/** What is tapped has unfolded by then. */
const unfoldTime = 300;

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
    steadyScroll(scroller),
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
  const onClick = ({ target }: MouseEvent) => {
    const fold = (target as Element).closest('[aria-expanded]');
    if (fold) unfoldBelow(scroller, list, fold);
  };
  update();
  scroller.addEventListener('scroll', onScroll, { passive: true });
  scroller.addEventListener('click', onClick);
  return () => {
    scroller.removeEventListener('scroll', onScroll);
    scroller.removeEventListener('click', onClick);
    growth.disconnect();
    clearTimeout(restart);
    for (const stop of stops) stop();
  };
}

/** At its end the list would grow upwards: what was tapped, and the beginning of the text, would leave the screen. */
function unfoldBelow(scroller: HTMLElement, list: HTMLElement, fold: Element): void {
  const row = fold.parentElement ?? fold;
  const { top } = row.getBoundingClientRect();
  const growth = new ResizeObserver(() => {
    scroller.scrollTop += row.getBoundingClientRect().top - top;
  });
  growth.observe(list);
  setTimeout(() => growth.disconnect(), unfoldTime);
}
