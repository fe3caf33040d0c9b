import { type RefObject, useDeferredValue, useEffect, useEffectEvent, useState } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';
import { watchFinger } from '../../../motion/list/watch_finger';

type Keys = readonly string[];

/**
 * The rows in display order. A new order is made ready in small steps, since it can bring a dozen new rows. It rests
 * while a finger is on the list: a tap opens the conversation that it was meant for, and a row that is pulled stays under
 * the finger.
 */
export function useSteadyKeys(
  keys: ValueListenable<Keys>,
  list: RefObject<HTMLElement | null>,
): Keys {
  const newest = useValue(keys);
  const ready = useDeferredValue(newest);
  const now = ready.length > 0 ? ready : newest;
  const [held, setHeld] = useState<Keys>();
  const hold = useEffectEvent(() => {
    if (now.length > 0) setHeld(held ?? now);
  });
  useEffect(() => {
    if (!list.current) return;
    const release = () => setHeld(undefined);
    return watchFinger(list.current, () => hold(), release);
  }, [list]);
  return held ?? now;
}
