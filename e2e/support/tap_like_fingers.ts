import type { Locator, Page } from 'playwright';

declare global {
  interface Window {
    /** What the test tapped last. */
    lastTap?: MouseEvent;
  }
}

/**
 * Fingers are slower than a test. They tap what has come to rest; what still moves can be somewhere else by the time the
 * tap arrives. And they need a moment between two taps at one place: the app takes quick ones for a double tap, and
 * ignores the second.
 */
export async function tapLikeFingers(page: Page): Promise<void> {
  await page.addInitScript(() => {
    window.addEventListener('click', (click) => Object.assign(window, { lastTap: click }), true);
  });
  const locators: Locator = Object.getPrototypeOf(page.locator('html'));
  if (locators.tap.name === tapInTime.name) return;
  const { tap } = locators;
  locators.tap = tapInTime;

  async function tapInTime(this: Locator, ...options: Parameters<Locator['tap']>) {
    const [{ timeout } = {}] = options;
    await this.evaluate(untilTapped, undefined, { timeout });
    await tap.apply(this, options);
  }
}

/** Resolves when a tap hits the element, and counts by itself. */
async function untilTapped(element: Element): Promise<void> {
  const moves = (part: Element | null): boolean =>
    part !== null &&
    (part.getAnimations().some(({ playState, effect }) => {
      const { endTime } = effect?.getComputedTiming() ?? {};
      return playState === 'running' && Number.isFinite(endTime);
    }) ||
      moves(part.parentElement));
  while (moves(element)) await new Promise(requestAnimationFrame);
  const { lastTap } = window;
  if (!lastTap) return;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const way = Math.hypot(lastTap.x - (left + right) / 2, lastTap.y - (top + bottom) / 2);
  const rest = lastTap.timeStamp + 300 - performance.now();
  if (way < 50 && rest > 0) await new Promise((resolve) => setTimeout(resolve, rest));
}
