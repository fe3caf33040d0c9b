import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { ElementAnimation } from './keyframes';
import { useMotionReduce, useMuted } from './motion_scope';

/** How a view may move now. What it plays ends at once when motion becomes reduced or muted. */
export function useElementMotion(element: RefObject<Element | null>) {
  const reduce = useMotionReduce();
  const muted = useMuted();
  // Kept, because asking the element for it would have the browser work out the whole page first.
  const playing = useRef<Animation>(undefined);
  useLayoutEffect(() => {
    const finish = () => playing.current?.finish();
    if (reduce) finish();
    return muted.listen((mute) => mute && finish());
  }, [reduce, muted]);
  const play = (...animation: ElementAnimation) => {
    playing.current = element.current?.animate(...animation);
    return playing.current;
  };
  const isPlaying = () => playing.current?.playState === 'running';
  return { reduce, muted, play, isPlaying };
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
  const muted = useMuted();
  useLayoutEffect(() => {
    if (!started) return;
    let waiting = true;
    // Where nothing moves there are none, and to ask would have the browser work out the whole page first.
    const transitions = muted.value ? [] : (element.current?.getAnimations() ?? []);
    void Promise.allSettled(transitions.map((transition) => transition.finished)).then(() => {
      if (waiting) end();
    });
    return () => {
      waiting = false;
    };
  }, [element, started, muted]);
}
