import type { Page } from 'playwright';

type Keyboard = EventTarget & { boundingRect: DOMRect };

/** For `prepare`: the page's device has an on-screen keyboard, which is down at first. */
export async function addKeyboard(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const keyboard = Object.assign(new EventTarget(), { boundingRect: new DOMRect() });
    Object.defineProperty(navigator, 'virtualKeyboard', { value: keyboard });
  });
}

/** The keyboard covers so much of the window, from the bottom. */
export async function raiseKeyboard(page: Page, height: number): Promise<void> {
  await page.evaluate((height) => {
    const { virtualKeyboard } = navigator as unknown as { virtualKeyboard: Keyboard };
    virtualKeyboard.boundingRect = new DOMRect(0, innerHeight - height, innerWidth, height);
    virtualKeyboard.dispatchEvent(new Event('geometrychange'));
  }, height);
}
