import { type RefObject, useId, useLayoutEffect } from 'react';

/**
 * Names an element after the first heading in it, so that screen readers say where the member is. A page whose code is
 * still loading has none yet.
 */
export function useHeadingName(ref: RefObject<HTMLElement | null>, named: boolean): void {
  const spareId = useId();
  useLayoutEffect(() => {
    const element = ref.current;
    if (!named || !element) return;
    const name = () => {
      const heading = element.querySelector('h1, h2, [role="heading"]');
      if (!heading) return;
      heading.id ||= spareId;
      element.setAttribute('aria-labelledby', heading.id);
      waiting.disconnect();
    };
    const waiting = new MutationObserver(name);
    waiting.observe(element, { childList: true, subtree: true });
    name();
    return () => waiting.disconnect();
  }, [ref, named, spareId]);
}
