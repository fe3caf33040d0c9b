import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';
import { storedLogin, storeTexts } from './support/stored_texts';

const app = journeyApp();
const groupId = 'ch_product';

async function enter(page: Page, pin: string) {
  for (const digit of pin) await page.getByTestId(`pin-key-${digit}`).tap();
}

const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name });

async function openSettings(page: Page) {
  await tab(page, '我').tap();
  await page.getByTestId('me-row-app-lock').tap();
}

async function turnOn(page: Page) {
  await openSettings(page);
  await page.getByTestId('app-lock-row-switch').tap();
  await page.getByText('设置解锁密码').waitFor();
  await enter(page, '1234');
  await page.getByText('再输一次').waitFor();
  await enter(page, '1234');
  await page.getByText('修改解锁密码').waitFor();
}

/** The member leaves the app for so many seconds, as the page can tell. */
async function leaveFor(page: Page, seconds: number) {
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

const lockPage = (page: Page) => page.getByTestId('app-lock-page');

test('a locked app shows and does nothing until the PIN is right', async () => {
  const page = await app.open();
  await turnOn(page);
  await page.goBack();
  await tab(page, '消息').tap();
  await page.locator(`[data-row="${groupId}"]`).tap();
  const field = page.getByPlaceholder('发消息…');
  await field.waitFor();
  const { world } = app.server;
  const group = world.channels.get(groupId);
  if (!group) throw new Error('the world has no group');
  const unread = () => group.unreadOf('usr_demo');
  await expect.poll(unread).toBe(0);

  await leaveFor(page, 29);
  expect(await lockPage(page).count()).toBe(0);
  await leaveFor(page, 60);
  await lockPage(page).waitFor();
  // Nothing of the conversation can be reached, nor has what comes now been read.
  await field.evaluate((element) => element.focus());
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
  post(world, group, world.user('usr_shen'), { text: '看到了吗？' });
  await page.waitForTimeout(500);
  expect(unread()).toBe(1);
  await page.goBack();
  await enter(page, '1111');
  await page.getByText('密码不对，再试一次').waitFor();
  await enter(page, '1234');
  await lockPage(page).waitFor({ state: 'detached' });
  await page.getByText('看到了吗？').last().waitFor();
  await expect.poll(unread).toBe(0);

  await page.reload();
  await lockPage(page).waitFor();
  await enter(page, '1234');
  await lockPage(page).waitFor({ state: 'detached' });
});

test('who leaves the app while it opens can unlock it again', async () => {
  const page = await app.open();
  await turnOn(page);
  await leaveFor(page, 60);
  await lockPage(page).waitFor();
  await page.evaluate(() => {
    const show = (state: string) => {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    };
    const opening = new MutationObserver(() => {
      opening.disconnect();
      const { now } = Date;
      show('hidden');
      Date.now = () => now() + 60_000;
      setTimeout(() => show('visible'));
    });
    opening.observe(document, { subtree: true, attributeFilter: ['data-leaving'] });
  });
  await enter(page, '1234');
  await page.getByLabel('已输入 4 位，共 4 位').waitFor({ state: 'detached' });
  await enter(page, '1234');
  await lockPage(page).waitFor({ state: 'detached' });
});

test('who has forgotten the PIN is signed out, but not without being asked', async () => {
  const page = await app.open();
  await turnOn(page);
  await page.reload();
  await page.getByRole('button', { name: '忘记密码' }).tap();
  await page.goBack();
  await page.getByRole('alertdialog').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '忘记密码' }).tap();
  await page.getByRole('button', { name: '退出登录' }).tap();
  await page.getByText('已退出登录，应用锁已关闭。').waitFor();
});

test('five wrong PINs sign the member out, and the lock is gone', async () => {
  const page = await app.open();
  await turnOn(page);
  await page.reload();
  for (const words of ['再试一次', '再试一次', '还能试 2 次', '再错 1 次']) {
    await enter(page, '0000');
    await page.getByLabel('已输入 0 位，共 4 位').waitFor();
    await page.getByText(words).waitFor();
  }
  await enter(page, '0000');
  await page.getByText('解锁密码输错 5 次，已退出登录，应用锁已关闭。').waitFor();
  // The places that were left give their entries back, and a reload during that is dropped by the browser.
  await page.waitForFunction(() => history.state.kelvoDepth === 0);
  await page.reload();
  await page.getByPlaceholder('账号').waitFor();
  expect(await lockPage(page).count()).toBe(0);
});

test('the lock is one for all tabs', async () => {
  const first = await app.open();
  const second = await first.context().newPage();
  await second.goto('/');
  await second.locator(`[data-row="${groupId}"]`).waitFor();
  // A tab behind another one hardly moves.
  await first.bringToFront();
  await turnOn(first);
  await second.bringToFront();
  await expect
    .poll(async () => {
      await leaveFor(second, 60);
      return lockPage(second).count();
    })
    .toBe(1);
  await first.bringToFront();
  await first.getByTestId('app-lock-row-switch').tap();
  await enter(first, '1234');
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
  await turnOn(first);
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
  const newPageAsked = second.waitForRequest((request) => request.isNavigationRequest());
  letServerAnswer();
  await first.getByPlaceholder('账号').waitFor();
  await newPageAsked;
  await second.bringToFront();
  expect((await fate).text()).toBe('lock guards');
  letNewPageCome();
  await second.getByPlaceholder('账号').waitFor();
});

test('the smallest phone has room for the keys, also in the sheet', async () => {
  const page = await app.open();
  await page.setViewportSize({ width: 320, height: 568 });
  await turnOn(page);
  await page.getByTestId('app-lock-row-switch').tap();
  await enter(page, '1234');
  await page.getByText('修改解锁密码').waitFor({ state: 'detached' });
});

test('an address that is not secure says that it can have no lock', async () => {
  const prepare = (page: Page) =>
    page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  const page = await app.open({ prepare });
  await openSettings(page);
  await page.getByTestId('app-lock-row-switch').tap();
  await page.getByText('这个地址不是 https，不能打开应用锁').waitFor();
});

test('a finger unlocks, once the member has allowed it', async () => {
  const page = await app.open({ account: false });
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('WebAuthn.enable');
  await devtools.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  });
  // An address that is a number has no such keys.
  const url = app.server.url.replace('127.0.0.1', 'localhost');
  await page.goto(`${url}/manifest.webmanifest`);
  await page.evaluate(storeTexts, storedLogin(app.server, 'demo'));
  await page.goto(url);
  await turnOn(page);
  await page.getByRole('switch', { name: '用指纹或人脸解锁', checked: true }).waitFor();
  await leaveFor(page, 60);
  await lockPage(page).waitFor();
  await lockPage(page).waitFor({ state: 'detached' });
  await page.getByTestId('app-lock-row-bio').tap();
  await page.getByRole('switch', { name: '用指纹或人脸解锁', checked: false }).waitFor();
});
