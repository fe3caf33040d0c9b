import { useEffect, useState } from 'react';
import { onVisibility } from './on_visibility';
import { untilTomorrow } from './time_stamp_util';

/**
 * A moment of today. Texts that name the date only of other days take it, to change at midnight, and when the member
 * has travelled to another time zone.
 */
export function useToday(): number {
  const [today, setToday] = useState(() => Date.now());
  useEffect(() => {
    const day = dayHere(today);
    const check = () => {
      const now = Date.now();
      if (dayHere(now) !== day) setToday(now);
    };
    const timer = setTimeout(() => setToday(Date.now()), untilTomorrow(new Date(today)));
    // Timers stand still while the device sleeps.
    const stop = onVisibility(check);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [today]);
  return today;
}

function dayHere(ms: number): string {
  const at = new Date(ms);
  return `${at.toDateString()} ${at.getTimezoneOffset()}`;
}
