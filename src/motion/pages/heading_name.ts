import { type RefObject, useId, useLayoutEffect } from 'react';

/** Names an element after the first heading in it, so that screen readers say where the member is. */
export function useHeadingName(ref: RefObject<HTMLElement | null>, named: boolean): void {
  const spareId = useId();
  useLayoutEffect(() => {
    const heading = named && ref.current?.querySelector('h1, h2, [role="heading"]');
    if (!heading) return;
    heading.id ||= spareId;
    ref.current?.setAttribute('aria-labelledby', heading.id);
  }, [ref, named, spareId]);
}
