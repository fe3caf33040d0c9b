import { type RefObject, useEffect } from 'react';
import { useMotionReduce } from '../../motion/motion_scope';

/** Milliseconds until a new page stands, in full motion and in reduced. */
const pageWay = [320, 60] as const;

/**
 * Gives a field of a new page the focus once the page stands: the keyboard would hold its way in up. Whoever types
 * sooner has a real keyboard, and the field at once; whoever has chosen another field keeps that.
 */
export function useLateFocus(
  field: RefObject<HTMLElement | null> | undefined,
  [way, reducedWay]: readonly [number, number] = pageWay,
): void {
  const delay = useMotionReduce() ? reducedWay : way;
  useEffect(() => {
    const ending = new AbortController();
    const focus = () => {
      ending.abort();
      if (document.activeElement?.matches('input, textarea')) return;
      field?.current?.focus({ preventScroll: true });
    };
    const timer = setTimeout(focus, delay);
    ending.signal.addEventListener('abort', () => clearTimeout(timer));
    const onKey = ({ key }: KeyboardEvent) => key.length === 1 && focus();
    document.addEventListener('keydown', onKey, { signal: ending.signal });
    return () => ending.abort();
  }, [field, delay]);
}
