import { type RefObject, startTransition, useLayoutEffect, useRef, useState } from 'react';

interface Built {
  /** Set on the element that stands in its place, whose `content-visibility` must be `auto`. */
  readonly place: RefObject<HTMLDivElement | null>;
  readonly built: boolean;
}

/**
 * Whether a part of a list is there: at once if it is `needed`, else when it comes near the screen. Then it stays. For
 * parts of which the list knows by itself whether they are needed at once; `NearRows` finds that out for single rows.
 */
export function useBuiltNear(needed: boolean): Built {
  const place = useRef<HTMLDivElement>(null);
  const [built, setBuilt] = useState(needed);
  if (needed && !built) setBuilt(true);
  useLayoutEffect(() => {
    const { current: element } = place;
    if (built || !element) return;
    const onChange = (event: Event) => {
      if ((event as ContentVisibilityAutoStateChangeEvent).skipped) return;
      if (isOnScreen(element)) setBuilt(true);
      // In slices between the frames, so that scrolling stays smooth.
      else startTransition(() => setBuilt(true));
    };
    element.addEventListener('contentvisibilityautostatechange', onChange);
    return () => element.removeEventListener('contentvisibilityautostatechange', onChange);
  }, [built]);
  return { place, built };
}

/** Rather than just near. */
function isOnScreen(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return bottom > 0 && top < document.documentElement.clientHeight;
}
