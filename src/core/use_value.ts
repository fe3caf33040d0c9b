import { useCallback, useSyncExternalStore } from 'react';
import type { Listenable, ValueListenable } from './notifier';

/** The notifier's value; the view renders again when it changes. */
export function useValue<T>(notifier: ValueListenable<T>): T {
  return useRead(notifier, () => notifier.value);
}

/**
 * What `read` returns, read again whenever `source` tells of a change. The view renders again only
 * when the result is another one, so `read` must return the same object for the same state.
 */
export function useRead<T>(source: Listenable, read: () => T): T {
  const subscribe = useCallback((onChange: () => void) => source.listen(onChange), [source]);
  return useSyncExternalStore(subscribe, read);
}
