import type { Page } from 'playwright';

/** Resolves when nothing on the page has moved, grown or faded for a few frames. */
export function untilStill(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const moves = () =>
      document.getAnimations().some(({ playState, effect }) => {
        const { endTime } = effect?.getComputedTiming() ?? {};
        return playState === 'running' && Number.isFinite(endTime);
      });
    const measures = () =>
      Array.from(document.querySelectorAll('[data-testid]'), (element) => {
        const { top, height } = element.getBoundingClientRect();
        return `${top} ${height}`;
      }).join();
    let last = '';
    for (let same = 0; same < 5; ) {
      await new Promise(requestAnimationFrame);
      const now = measures();
      same = now === last && !moves() ? same + 1 : 0;
      last = now;
    }
  });
}
