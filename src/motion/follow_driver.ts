import type { CssCurve } from './curves';
import type { DriverRun, MotionDriver } from './motion_driver';

/** The styles that a driver moves; each must change evenly with the driver's value. */
interface MovingStyle {
  readonly transform?: string;
  readonly translate?: string;
  readonly opacity?: string;
}

export type ElementLook = readonly [element: HTMLElement, style: MovingStyle];

/**
 * Keeps elements looking as `look` says for the driver's value. While the driver runs, the browser plays the
 * way by itself, so that it stays smooth while this thread is busy. Returns what ends it.
 */
export function followDriver(
  driver: MotionDriver,
  look: (value: number) => readonly ElementLook[],
): () => void {
  let playing: Animation[] = [];
  let stopSteps = () => {};
  const show = () => {
    for (const [element, style] of look(driver.value)) Object.assign(element.style, style);
    for (const animation of playing) animation.cancel();
    playing = [];
  };
  const play = (run: DriverRun, easing: string) => {
    const end = look(run.to);
    playing = look(run.from).flatMap(([element, from], index) => {
      const frames = changes(from, end[index]?.[1] ?? {});
      if (!frames) return [];
      const animation = element.animate(frames, {
        duration: run.duration,
        easing,
        // The browser may be done a moment before the driver says so.
        fill: 'both',
      });
      animation.startTime = run.startedAt;
      return animation;
    });
  };
  const restart = (run: DriverRun | undefined) => {
    stopSteps();
    show();
    const { css } = (run?.curve ?? {}) as Partial<CssCurve>;
    if (run && css !== undefined) play(run, css);
    else stopSteps = driver.listen(show);
  };

  restart(driver.run.value);
  const stopRuns = driver.run.listen(restart);
  return () => {
    stopRuns();
    stopSteps();
    show();
  };
}

/** Only what differs: an animated opacity, even from 1 to 1, would cut off the blur of the panes within. */
function changes(from: MovingStyle, to: MovingStyle): Keyframe[] | undefined {
  const names = (Object.keys(from) as (keyof MovingStyle)[]).filter(
    (name) => from[name] !== to[name],
  );
  if (names.length === 0) return undefined;
  const pick = (style: MovingStyle) => Object.fromEntries(names.map((name) => [name, style[name]]));
  return [pick(from), pick(to)];
}
