import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isOutOfReach } from './out_of_reach';

/** Calls `onEscape` for the Escape key while the element is within reach, unless a view on it uses the key itself. */
export function useEscape(
  ref: RefObject<HTMLElement | null>,
  onEscape: () => void,
  enabled = true,
): void {
  const leave = useEffectEvent(onEscape);
  useEffect(() => {
    if (!enabled) return;
    // On the document, so that the views have had their turn.
    const onKeyDown = (event: KeyboardEvent) => {
      // Escape also ends the writing of a Chinese word.
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      if (isOutOfReach(ref.current)) return;
      event.preventDefault();
      leave();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, [ref, enabled]);
}
