import type { Page } from 'playwright';

export const lockPage = (page: Page) => page.getByTestId('app-lock-page');

export async function enterPin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByTestId(`pin-key-${digit}`).tap();
}

export async function openLockSettings(page: Page): Promise<void> {
  await page.getByRole('navigation').getByRole('button', { name: '我' }).tap();
  await page.getByTestId('me-row-app-lock').tap();
}

/** Sets the PIN 1234. */
export async function turnLockOn(page: Page): Promise<void> {
  await openLockSettings(page);
  await page.getByTestId('app-lock-row-switch').tap();
  await page.getByText('设置解锁密码').waitFor();
  await enterPin(page, '1234');
  await page.getByText('再输一次').waitFor();
  await enterPin(page, '1234');
  await page.getByText('修改解锁密码').waitFor();
}

/** The member leaves the app for so many seconds, as the page can tell. */
export async function leaveFor(page: Page, seconds: number): Promise<void> {
  await page.evaluate((ms) => {
    const show = (state: string) => {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    };
    const { now } = Date;
    show('hidden');
    Date.now = () => now() + ms;
    show('visible');
  }, seconds * 1000);
}
