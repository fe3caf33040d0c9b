/**
 * Runs `work` once, after the browser has painted the next frame: for what must not delay it.
 * A hidden page paints nothing, so there a timer takes the frame's place. Returns a cancel.
 */
export function afterFrame(work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const runSoon = () => {
    timer = setTimeout(work, 0);
  };
  if (document.visibilityState === 'hidden') {
    runSoon();
    return () => clearTimeout(timer);
  }
  const frame = requestAnimationFrame(runSoon);
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
