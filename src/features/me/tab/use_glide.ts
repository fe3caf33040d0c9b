import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useElementMotion } from '../../../motion/element_motion';
import * as MotionTokens from '../../../motion/motion_tokens';
import { watchFinger } from '../../../motion/watch_finger';

/**
 * Lets the element glide to its new place, instead of jumping there, when `above` changes what stands above it. It rests
 * under a finger: a tap is for what that came down on.
 */
export function useGlide(element: RefObject<HTMLElement | null>, above: unknown): void {
  const { reduce, muted, play } = useElementMotion(element);
  const last = useRef<number>(undefined);
  const rests = useRef(false);
  const glide = useEffectEvent(() => {
    const before = last.current;
    const now = element.current?.offsetTop ?? 0;
    last.current = now;
    if (before === undefined || before === now || reduce || muted.value) return;
    // Added to a way that is still under way, the element goes on from where it is.
    const way = play([{ translate: `0 ${before - now}px` }, { translate: '0 0' }], {
      duration: MotionTokens.base,
      easing: MotionTokens.quint.css,
      composite: 'add',
    });
    if (rests.current) way?.pause();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: its change is what moves the element.
  useLayoutEffect(() => {
    if (last.current !== undefined) return glide();
    return afterFrame(() => glide());
  }, [above]);
  useEffect(() => {
    const { current: view } = element;
    if (!view) return;
    const rest = () => {
      rests.current = true;
      for (const way of view.getAnimations()) way.pause();
    };
    const goOn = () => {
      rests.current = false;
      for (const way of view.getAnimations()) way.play();
    };
    return watchFinger(view, rest, goOn);
  }, [element]);
}
