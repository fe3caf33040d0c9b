import type { Page } from 'playwright';

/** Sets the system's text size, as the member would in its settings. */
export async function setTextSize(page: Page, scale: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setEmulatedOSTextScale', { scale });
}
