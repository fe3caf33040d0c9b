import { type RefObject, useEffect, useLayoutEffect } from 'react';
import { useMotionReduce } from '../../motion/motion_scope';
import { usePage } from '../../motion/pages/page_context';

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
      if (!isTyping()) field?.current?.focus({ preventScroll: true });
    };
    const timer = setTimeout(focus, delay);
    ending.signal.addEventListener('abort', () => clearTimeout(timer));
    const onKey = ({ key }: KeyboardEvent) => key.length === 1 && focus();
    document.addEventListener('keydown', onKey, { signal: ending.signal });
    return () => ending.abort();
  }, [field, delay]);
}

/** The same for a text to go on with: the member writes where it ends. */
export function useLateFocusAtEnd(field: RefObject<HTMLTextAreaElement | null>): void {
  const driver = usePage()?.driver;
  useLayoutEffect(() => {
    const begin = () => {
      const { current: input } = field;
      if (!input || isTyping()) return;
      input.focus({ preventScroll: true });
      input.setSelectionRange(input.value.length, input.value.length);
    };
    if (!driver || driver.status === 'completed') return begin();
    return driver.onStatus((status) => {
      if (status === 'completed') begin();
    });
  }, [field, driver]);
}

/** On a slow phone the member may have tapped into a field before the page stands. */
function isTyping(): boolean {
  return document.activeElement?.matches('input, textarea') ?? false;
}
