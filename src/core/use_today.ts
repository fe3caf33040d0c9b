import { useEffect, useState } from 'react';
import { untilTomorrow } from './time_stamp_util';

/** A moment of today. Texts that name the date only of other days take it, to change at midnight. */
export function useToday(): number {
  const [today, setToday] = useState(() => Date.now());
  useEffect(() => {
    const check = () => {
      const now = Date.now();
      if (new Date(now).toDateString() !== new Date(today).toDateString()) setToday(now);
    };
    const timer = setTimeout(() => setToday(Date.now()), untilTomorrow(new Date(today)));
    // Timers stand still while the device sleeps.
    document.addEventListener('visibilitychange', check);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', check);
    };
  }, [today]);
  return today;
}
