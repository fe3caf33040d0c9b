import { expect, test } from 'vitest';
import { enterPin, leaveFor, lockPage, turnLockOn } from './support/app_lock';
import { journeyApp } from './support/journey_app';

const app = journeyApp();
const groupId = 'ch_product';

test('the lock is one for all tabs', async () => {
  const first = await app.open();
  const second = await first.context().newPage();
  await second.goto('/');
  await second.locator(`[data-row="${groupId}"]`).waitFor();
  // A tab behind another one hardly moves.
  await first.bringToFront();
  await turnLockOn(first);
  await second.bringToFront();
  await expect
    .poll(async () => {
      await leaveFor(second, 60);
      return lockPage(second).count();
    })
    .toBe(1);
  await first.bringToFront();
  await first.getByTestId('app-lock-row-switch').tap();
  await enterPin(first, '1234');
  await second.bringToFront();
  await lockPage(second).waitFor({ state: 'detached' });
});

/** Runs in the page, and writes into its log what becomes of the lock. */
function watchLock() {
  const page = document.querySelector('[data-testid="app-lock-page"]');
  new MutationObserver(() => {
    const isOpen = !page?.isConnected || page.closest('[data-leaving]');
    // The tab may also hear from the server that it is signed out, and then shows nothing of the member's either.
    if (isOpen && location.pathname === '/home') console.info('lock opens');
    else if (isOpen || page.textContent?.includes('正在退出登录…')) console.info('lock guards');
  }).observe(document.body, { subtree: true, childList: true, attributes: true });
}

test('no tab opens because another one signs the member out, however slowly', async () => {
  const first = await app.open();
  await turnLockOn(first);
  const second = await first.context().newPage();
  await second.goto('/');
  await lockPage(second).waitFor();
  await first.reload();
  let letNewPageCome = () => {};
  const newPage = new Promise<void>((resolve) => {
    letNewPageCome = resolve;
  });
  await second.route('**', async (route) => {
    if (route.request().isNavigationRequest()) await newPage;
    await route.continue();
  });
  // Nobody can look into a tab that waits for its new page.
  const fate = second.waitForEvent('console', (line) => line.text().startsWith('lock '));
  await second.evaluate(watchLock);
  const letServerAnswer = app.server.faults.hold('/api/auth/logout');
  await first.getByRole('button', { name: '忘记密码' }).tap();
  await first.getByRole('button', { name: '退出登录' }).tap();
  await first.getByText('正在退出登录…').waitFor();
  expect(await first.locator('[inert]').getByTestId('pin-keypad').count()).toBe(1);
  letServerAnswer();
  await first.getByPlaceholder('账号').waitFor();
  await second.bringToFront();
  expect((await fate).text()).toBe('lock guards');
  letNewPageCome();
  await second.getByPlaceholder('账号').waitFor();
});
