import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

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
    let timer: ReturnType<typeof setTimeout> | undefined;
    const onChange = (event: Event) => {
      clearTimeout(timer);
      if ((event as ContentVisibilityAutoStateChangeEvent).skipped) return;
      // A quick scroll brings many at once: each is built in a task of its own, so that touches and frames come between.
      timer = setTimeout(() => flushSync(() => setBuilt(true)));
    };
    element.addEventListener('contentvisibilityautostatechange', onChange);
    return () => {
      clearTimeout(timer);
      element.removeEventListener('contentvisibilityautostatechange', onChange);
    };
  }, [built]);
  return { place, built };
}
