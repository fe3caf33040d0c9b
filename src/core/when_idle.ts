/**
 * Runs `work` when the browser has nothing better to do, after `atLatest` milliseconds in any case. Returns a
 * cancel.
 */
export function whenIdle(work: () => void, atLatest: number): () => void {
  const request = requestIdleCallback(work, { timeout: atLatest });
  return () => cancelIdleCallback(request);
}
