import { useCallback, useSyncExternalStore } from 'react';
import type { Listenable, ValueListenable } from './notifier';

/** The notifier's value; the view renders again when it changes. */
export function useValue<T>(notifier: ValueListenable<T>): T {
  return useRead(notifier, () => currentOf(notifier));
}

/**
 * Not read in place: the compiler would keep the function above for as long as the value is equal, and so go on reading
 * the old notifier when another one with the same value takes its place.
 */
function currentOf<T>(notifier: ValueListenable<T>): T {
  return notifier.value;
}

/**
 * What `read` returns, read again whenever `source` tells of a change. The view renders again only
 * when the result is another one, so `read` must return the same object for the same state.
 */
export function useRead<T>(source: Listenable, read: () => T): T {
  const subscribe = useCallback((onChange: () => void) => source.listen(onChange), [source]);
  return useSyncExternalStore(subscribe, read);
}
