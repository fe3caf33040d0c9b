import type { Listenable } from '../../core/notifier';
import { useRead } from '../../core/use_value';
import { useUnderShift } from '../pages/under_shift';

const nothingAbove: Listenable = { listen: () => () => undefined };

/** Whether another page lies over the view's own, so that nobody would see a row leave. */
export function useCovered(): boolean {
  const above = useUnderShift();
  return useRead(above ?? nothingAbove, () => above !== undefined && above.value > 0);
}
