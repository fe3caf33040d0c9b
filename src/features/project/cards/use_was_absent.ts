import { useState } from 'react';

/** Whether something was missing since the view was first shown: what is there from the start does not arrive. */
export function useWasAbsent(isThere: boolean): boolean {
  const [wasAbsent, setWasAbsent] = useState(false);
  if (!isThere && !wasAbsent) setWasAbsent(true);
  return wasAbsent;
}
