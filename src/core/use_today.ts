import { useEffect, useState } from 'react';
import { untilTomorrow } from './time_stamp_util';

/** A moment of today. Texts that name the date only of other days take it, to change at midnight. */
export function useToday(): number {
  const [today, setToday] = useState(() => Date.now());
  useEffect(() => {
    const timer = setTimeout(() => setToday(Date.now()), untilTomorrow(new Date(today)));
    return () => clearTimeout(timer);
  }, [today]);
  return today;
}
