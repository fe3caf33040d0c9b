import { type RefObject, useDeferredValue, useEffect, useEffectEvent, useState } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import { useValue } from '../../../core/use_value';

type Keys = readonly string[];

/** The browser tells of a tap a moment after the finger has gone. */
const tapDelay = 100;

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
    const ending = new AbortController();
    const { signal } = ending;
    let release: ReturnType<typeof setTimeout> | undefined;
    const onDown = () => {
      clearTimeout(release);
      hold();
    };
    const onUp = () => {
      clearTimeout(release);
      release = setTimeout(() => setHeld(undefined), tapDelay);
    };
    list.current?.addEventListener('pointerdown', onDown, { signal });
    window.addEventListener('pointerup', onUp, { signal, capture: true });
    window.addEventListener('pointercancel', onUp, { signal, capture: true });
    return () => {
      ending.abort();
      clearTimeout(release);
    };
  }, [list]);
  return held ?? now;
}
