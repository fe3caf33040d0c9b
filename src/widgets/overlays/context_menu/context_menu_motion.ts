import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { type CssCurve, linear } from '../../../motion/curves';
import type { MotionDriver } from '../../../motion/motion_driver';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionTokens from '../../../motion/motion_tokens';
import type { ContextMenuLift } from './context_menu_lift';

/** How a menu grows out of its corner. */
export interface MenuGrowth {
  readonly from: number;
  readonly curve: CssCurve;
}

export const openTime = 240;
export const closeTime = 150;
/** How much larger than its place the lifted item stands. */
const liftedScale = 1.02;

type Part = RefObject<HTMLElement | null>;

/** Plays the opening of a context menu, and from wherever that has come to, its end. */
export function useContextMenuMotion(
  driver: MotionDriver,
  parts: Readonly<Record<'backdrop' | 'lifted' | 'menu' | 'header' | 'pane', Part>>,
  growth: MenuGrowth,
  lift: ContextMenuLift,
): void {
  const reduce = useMotionReduce();
  const open = useEffectEvent((): Animation[] => {
    const { quint } = MotionTokens;
    const fade = { opacity: [0, 1] };
    const playing = [
      play(parts.backdrop, fade, reduce ? closeTime : 200, quint),
      play(parts.pane, fade, MotionTokens.quick, quint),
      play(parts.header, fade, MotionTokens.quick, quint),
    ];
    if (!reduce) {
      playing.push(
        play(parts.lifted, { scale: [lift.startScale, liftedScale] }, 200, quint),
        play(parts.menu, { scale: [growth.from, 1] }, openTime, growth.curve),
      );
    }
    return playing.filter((animation) => animation !== undefined);
  });
  const close = useEffectEvent(() => {
    // The menu fades away at the size that it had reached.
    for (const animation of parts.menu.current?.getAnimations() ?? []) animation.pause();
    for (const part of [parts.backdrop, parts.pane, parts.header]) {
      play(part, { opacity: 0 }, closeTime, MotionTokens.quint);
    }
    // The item lands exactly where the real one is by then.
    play(parts.lifted, { scale: 1 }, closeTime, linear);
    const from = driver.value;
    return driver.listen((value) => {
      const { x, y } = lift.drift;
      const way = 1 - value / from;
      parts.lifted.current?.style.setProperty('translate', `${x * way}px ${y * way}px`);
    });
  });
  useLayoutEffect(() => {
    const opening = open();
    let stopLanding = () => {};
    const stop = driver.run.listen((run) => {
      if (run?.to === 0) stopLanding = close();
    });
    return () => {
      stop();
      stopLanding();
      for (const animation of opening) animation.cancel();
    };
  }, [driver]);
}

function play(
  part: Part,
  frames: PropertyIndexedKeyframes,
  duration: number,
  { css: easing }: CssCurve,
): Animation | undefined {
  return part.current?.animate(frames, { duration, easing, fill: 'both' });
}
