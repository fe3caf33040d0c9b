import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { useMotionReduce, useMuted } from './motion_scope';

/** How a view may move now. What its element plays ends at once when motion becomes reduced or muted. */
export function useElementMotion(element: RefObject<Element | null>) {
  const reduce = useMotionReduce();
  const muted = useMuted();
  useLayoutEffect(() => {
    const finish = () => {
      for (const animation of element.current?.getAnimations() ?? []) animation.finish();
    };
    if (reduce) finish();
    return muted.listen((mute) => mute && finish());
  }, [element, reduce, muted]);
  return { reduce, muted };
}

/**
 * Calls `onEnd` when the transitions that begin on the element as `started` turns true are over: right away
 * when there are none, and never when `started` turns false before.
 */
export function useTransitionEnd(
  element: RefObject<Element | null>,
  started: boolean,
  onEnd: () => void,
): void {
  const end = useEffectEvent(onEnd);
  useLayoutEffect(() => {
    if (!started) return;
    let waiting = true;
    const transitions = element.current?.getAnimations() ?? [];
    void Promise.allSettled(transitions.map((transition) => transition.finished)).then(() => {
      if (waiting) end();
    });
    return () => {
      waiting = false;
    };
  }, [element, started]);
}
