/**
 * Calls whenever the app goes out of sight or comes back. Meanwhile timers stood still, and the clock and its zone may
 * have changed.
 */
export function onVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}
