import { useCallback, useSyncExternalStore } from 'react';
import type { Listenable, ValueListenable } from './notifier';

/** The notifier's value; the view renders again when it changes. */
export function useValue<T>(notifier: ValueListenable<T>): T {
  return useRead(notifier, ({ value }) => value);
}

/**
 * What `read` returns, read again whenever `source` tells of a change. The view renders again only when the result is
 * another one, so `read` must return the same object for the same state. It should read from the source that it is
 * given: a function that holds on to one goes on reading it when another, equal one has taken its place, since the
 * compiler keeps functions for as long as what they read is equal.
 */
export function useRead<S extends Listenable, T>(source: S, read: (source: S) => T): T {
  const subscribe = useCallback((onChange: () => void) => source.listen(onChange), [source]);
  return useSyncExternalStore(subscribe, () => read(source));
}
