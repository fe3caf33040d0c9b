import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { afterFrame } from '../../../core/after_frame';
import { useElementMotion } from '../../../motion/element_motion';
import * as MotionTokens from '../../../motion/motion_tokens';

/** Lets the element glide to its new place, instead of jumping there, when `above` changes what stands above it. */
export function useGlide(element: RefObject<HTMLElement | null>, above: unknown): void {
  const { reduce, muted, play } = useElementMotion(element);
  const last = useRef<number>(undefined);
  const glide = useEffectEvent(() => {
    const before = last.current;
    const now = element.current?.offsetTop ?? 0;
    last.current = now;
    if (before === undefined || before === now || reduce || muted.value) return;
    // Added to a way that is still under way, the element goes on from where it is.
    play([{ translate: `0 ${before - now}px` }, { translate: '0 0' }], {
      duration: MotionTokens.base,
      easing: MotionTokens.quint.css,
      composite: 'add',
    });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: its change is what moves the element.
  useLayoutEffect(() => {
    if (last.current !== undefined) return glide();
    return afterFrame(() => glide());
  }, [above]);
}
