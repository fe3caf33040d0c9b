import { type RefObject, useLayoutEffect } from 'react';
import { type ElementLook, followDriver } from '../follow_driver';
import type { DriverRun, MotionDriver } from '../motion_driver';
import { useDriver } from '../use_driver';
import type { FadingPanes } from './fading_panes';
import type { RouteMotion } from './motion_route';
import type { PageEntry } from './page_stack';
import { underShift } from './under_shift';

/** Moves a layer as its own route comes and goes. */
export function useRouteMotion(
  { page, barrier }: Record<'page' | 'barrier', RefObject<HTMLElement | null>>,
  panes: FadingPanes,
  {
    entry,
    motion,
    leaving,
  }: { entry: PageEntry | undefined; motion: RouteMotion | undefined; leaving: boolean },
): void {
  useLayoutEffect(() => {
    if (!entry || !motion || !page.current) return;
    const { driver } = entry;
    const moved = page.current;
    const { fades = false, transform, keepsSize } = motion;
    const reached = driver.run.value?.from ?? driver.value;
    const transformAt = (v: number) => {
      const at = leaving && keepsSize ? reached : v;
      return (at < 1 && transform?.(at)) || 'none';
    };
    const look = (v: number): ElementLook[] => {
      const fading = fades ? panes.panes.filter((pane) => isWhole(pane, moved)) : [];
      const own = fades && fading.length === 0 ? `${v}` : '1';
      const looks: ElementLook[] = [[moved, { transform: transformAt(v), opacity: own }]];
      for (const pane of fading) looks.push([pane, { opacity: `${v}` }]);
      if (barrier.current) looks.push([barrier.current, { opacity: `${v}` }]);
      return looks;
    };
    let stop = followDriver(driver, look);
    // Of a page that slides, they only come along.
    const stopPanes = fades
      ? panes.listen(() => {
          stop();
          stop = followDriver(driver, look);
        })
      : undefined;
    return () => {
      stopPanes?.();
      stop();
    };
  }, [page, barrier, panes, entry, motion, leaving]);
}

/** Whether the pane is all that the page shows, rather than a button on it. */
function isWhole(pane: HTMLElement, page: HTMLElement): boolean {
  for (let at: HTMLElement | null = pane; at && at !== page; at = at.parentElement) {
    if (at.nextElementSibling || at.previousElementSibling) return false;
  }
  return true;
}

/**
 * Shifts and darkens a page while another one slides over it, and gives the driver of that. It is the page's own: when
 * the member goes back and opens another one at once, the page turns round where it is.
 */
export function useUnderMotion(
  { page, dim }: Record<'page' | 'dim', RefObject<HTMLElement | null>>,
  above: PageEntry | undefined,
): MotionDriver | undefined {
  const shift = useDriver({ duration: 0 });
  const gives = above !== undefined;
  useLayoutEffect(() => {
    const shifted = page.current;
    const shade = dim.current;
    if (!shifted || !shade || !gives) return;
    const stop = followDriver(shift, (v) => [
      [shifted, { translate: `${-100 * underShift * v}%` }],
      [shade, { opacity: `${0.08 * v}` }],
    ]);
    return () => {
      stop();
      shift.value = 0;
      shifted.style.translate = '';
      shade.style.opacity = '0';
    };
  }, [page, dim, shift, gives]);
  useLayoutEffect(() => above && goAlong(shift, above.driver), [shift, above]);
  return gives ? shift : undefined;
}

/** Has a driver go where `leader` goes, from wherever it is. Returns what ends it. */
function goAlong(driver: MotionDriver, leader: MotionDriver): () => void {
  let stopSteps = () => {};
  const copy = () => {
    driver.value = leader.value;
  };
  const go = (run: DriverRun | undefined) => {
    stopSteps();
    stopSteps = run ? () => {} : leader.listen(copy);
    if (run) void driver.animateTo(run.to, run.duration, run.curve);
  };
  if (leader.value === 1) copy();
  go(leader.run.value);
  const stopRuns = leader.run.listen(go);
  return () => {
    stopRuns();
    stopSteps();
  };
}
