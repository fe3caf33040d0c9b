import { useContext } from 'react';
import type { Listenable } from '../../core/notifier';
import { useRead, useValue } from '../../core/use_value';
import { UnderShiftContext } from '../pages/under_shift';

const nothing = { value: undefined, listen: () => () => undefined };

/**
 * Whether another page lies over the view's own, so that nobody would see a row leave. Rows that stay don't ask: a
 * whole list would render whenever a page is opened.
 */
export function useCovered(leaving: boolean): boolean {
  const shift = useContext(UnderShiftContext);
  const above = useValue(leaving ? shift : nothing);
  const runs: Listenable = above?.run ?? nothing;
  return useRead(runs, () => above !== undefined && (above.running || above.value > 0));
}
