import type { Page } from 'playwright';

/** One finger on the screen, that stays there until it is lifted. */
export async function finger(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: string, touchPoints: { x: number; y: number }[], timestamp?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints,
      timestamp,
    });
  return {
    down: (x: number, y: number) => touch('touchStart', [{ x, y }]),
    move: (x: number, y: number) => touch('touchMove', [{ x, y }]),
    up: () => touch('touchEnd', []),
    /**
     * Sweeps sideways, or up and down, and is lifted in full motion. The events carry their own times, so a busy machine
     * does not slow the finger down.
     */
    async swipe(x: number, y: number, way: number, wayDown = 0) {
      const steps = 8;
      const start = Date.now() / 1000;
      await touch('touchStart', [{ x, y }], start);
      for (let step = 1; step <= steps; step++) {
        const part = step / steps;
        const at = { x: x + way * part, y: y + wayDown * part };
        await touch('touchMove', [at], start + 0.016 * step);
      }
      await touch('touchEnd', [], start + 0.016 * steps);
    },
  };
}
