import { useDeferredValue, useEffect, useState } from 'react';

/** Longer than a slow phone takes for a large page: what is begun anew costs it twice. */
const longestWait = 1000;

/**
 * The value, once the view for it is made: in small steps, between which the app goes on answering. `initial` is there
 * until the first one. Every urgent change elsewhere has React begin anew; where they don't end, the rest is made at
 * once.
 */
export function useUnhurried<T>(value: T, initial?: T): T {
  const made = useDeferredValue(value, initial);
  const isMade = Object.is(made, value);
  const [isDue, setDue] = useState(false);
  if (isDue && isMade) setDue(false);
  useEffect(() => {
    if (isMade) return;
    const timer = setTimeout(() => setDue(true), longestWait);
    return () => clearTimeout(timer);
  }, [isMade]);
  return isDue ? value : made;
}
