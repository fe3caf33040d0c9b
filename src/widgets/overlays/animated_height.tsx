import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useElementMotion } from '../../motion/element_motion';
import * as MotionTokens from '../../motion/motion_tokens';

/** Grows and shrinks to the height of its content instead of jumping to it. */
export function AnimatedHeight({
  className,
  children,
}: {
  className?: string;
  children: ReactNode;
}) {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const { reduce, muted, play } = useElementMotion(box);
  const animate = useEffectEvent((from: number, to: number) => {
    if (reduce || muted.value) return;
    const heights = [{ height: `${from}px` }, { height: `${to}px` }];
    play(heights, { duration: MotionTokens.base, easing: MotionTokens.quint.css });
  });
  useLayoutEffect(() => {
    if (!content.current) return;
    let last: number | undefined;
    const observer = new ResizeObserver(([entry]) => {
      const height = entry?.contentRect.height ?? 0;
      if (last !== undefined && last !== height) animate(last, height);
      last = height;
    });
    observer.observe(content.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={box} className={className} style={{ overflow: 'clip' }}>
      <div ref={content}>{children}</div>
    </div>
  );
}
