import type { Locator, Page } from 'playwright';

declare global {
  interface Window {
    /** What the test tapped last. */
    lastTap?: MouseEvent;
  }
}

/**
 * The app takes two quick taps at one place for a double tap and ignores the second. A fast machine opens a page
 * and taps on it within that time; a finger needs a moment in between.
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
    await this.evaluate(untilTapped);
    await tap.apply(this, options);
  }
}

/** Resolves when a tap on the element counts by itself. */
async function untilTapped(element: Element): Promise<void> {
  const { lastTap } = window;
  if (!lastTap) return;
  const { left, right, top, bottom } = element.getBoundingClientRect();
  const way = Math.hypot(lastTap.x - (left + right) / 2, lastTap.y - (top + bottom) / 2);
  const rest = lastTap.timeStamp + 300 - performance.now();
  if (way < 50 && rest > 0) await new Promise((resolve) => setTimeout(resolve, rest));
}
