import { useSyncExternalStore } from 'react';
import { onVisibility } from '../core/on_visibility';
import { formatDateTime } from '../core/time_stamp_util';

/** A moment in local time, also after the member has travelled to another zone. */
export function DateTime({ at }: { at: number }) {
  return useSyncExternalStore(onVisibility, () => formatDateTime(at));
}
