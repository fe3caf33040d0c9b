import type { Locator } from 'playwright';
import { untilStill } from './until_still';

/** Holds a finger on `target` until its menu is there, and taps the item with this name. */
export async function pickFromMenu(target: Locator, name: string): Promise<void> {
  const page = target.page();
  await target.waitFor();
  await untilStill(page);
  const box = await target.boundingBox();
  if (!box) throw new Error('what the menu is for is gone');
  const devtools = await page.context().newCDPSession(page);
  const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
  const item = page.getByRole('button', { name, exact: true });
  await item.waitFor();
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await item.tap();
}
