import { type RefObject, useEffect } from 'react';
import { useMotionReduce } from '../../motion/motion_scope';

/** Gives a field of a new page the focus once the page stands: the keyboard would hold its way in up. */
export function useLateFocus(field: RefObject<HTMLElement | null>): void {
  const reduce = useMotionReduce();
  useEffect(() => {
    const focus = () => field.current?.focus({ preventScroll: true });
    const timer = setTimeout(focus, reduce ? 60 : 320);
    return () => clearTimeout(timer);
  }, [field, reduce]);
}
