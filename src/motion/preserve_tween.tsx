import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { Curve } from './curves';
import { useMuted } from './motion_scope';
import * as MotionTokens from './motion_tokens';
import { useDriver } from './use_driver';

/**
 * Moves a number to each new `value` from where it is on screen, and lets `draw` put every step onto the
 * element. For what a CSS transition cannot do.
 */
export function PreserveTween({
  value,
  from = value,
  duration,
  curve = MotionTokens.quint,
  draw,
  onEnd,
  className,
  children,
}: {
  value: number;
  /** Where it starts when it is first shown. */
  from?: number;
  duration: number;
  curve?: Curve;
  draw: (element: HTMLElement, value: number) => void;
  onEnd?: () => void;
  className?: string;
  children?: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const muted = useMuted();
  const driver = useDriver({ duration, value: from });
  const paint = useEffectEvent(() => {
    if (element.current) draw(element.current, driver.value);
  });
  const run = useEffectEvent(async (target: number) => {
    if (driver.value === target && !driver.running) return;
    if (await driver.animateTo(target, muted.value ? 0 : duration, curve)) onEnd?.();
  });
  useLayoutEffect(() => {
    paint();
    return driver.listen(() => paint());
  }, [driver]);
  useLayoutEffect(() => {
    void run(value);
  }, [value]);
  return (
    <div ref={element} className={className}>
      {children}
    </div>
  );
}
