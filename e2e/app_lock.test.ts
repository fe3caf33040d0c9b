import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { enterPin, leaveFor, lockPage, openLockSettings, turnLockOn } from './support/app_lock';
import { journeyApp } from './support/journey_app';
import { storedLogin, storeTexts } from './support/stored_texts';

const app = journeyApp();
const groupId = 'ch_product';

const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name });

test('a locked app shows and does nothing until the PIN is right', async () => {
  const page = await app.open();
  await turnLockOn(page);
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
  await enterPin(page, '1111');
  await page.getByText('密码不对，再试一次').waitFor();
  await enterPin(page, '1234');
  await lockPage(page).waitFor({ state: 'detached' });
  await page.getByText('看到了吗？').last().waitFor();
  await expect.poll(unread).toBe(0);

  await page.reload();
  await lockPage(page).waitFor();
  // With a real keyboard.
  await page.getByTestId('pin-keypad').waitFor();
  await page.keyboard.type('1234');
  await lockPage(page).waitFor({ state: 'detached' });
});

test('who leaves the app while it opens can unlock it again', async () => {
  const page = await app.open();
  await turnLockOn(page);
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
  await enterPin(page, '1234');
  await page.getByLabel('已输入 4 位，共 4 位').waitFor({ state: 'detached' });
  await enterPin(page, '1234');
  await lockPage(page).waitFor({ state: 'detached' });
});

test('who has forgotten the PIN is signed out, but not without being asked', async () => {
  const page = await app.open();
  await turnLockOn(page);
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
  await turnLockOn(page);
  await page.reload();
  for (const words of ['再试一次', '再试一次', '还能试 2 次', '再错 1 次']) {
    await enterPin(page, '0000');
    await page.getByLabel('已输入 0 位，共 4 位').waitFor();
    await page.getByText(words).waitFor();
  }
  await enterPin(page, '0000');
  await page.getByText('解锁密码输错 5 次，已退出登录，应用锁已关闭。').waitFor();
  await page.reload();
  await page.getByPlaceholder('账号').waitFor();
  expect(await lockPage(page).count()).toBe(0);
});

test('the smallest phone has room for the keys, also in the sheet', async () => {
  const page = await app.open();
  await page.setViewportSize({ width: 320, height: 568 });
  await turnLockOn(page);
  await page.getByTestId('app-lock-row-switch').tap();
  await enterPin(page, '1234');
  await page.getByText('修改解锁密码').waitFor({ state: 'detached' });
});

test('an address that is not secure says that it can have no lock', async () => {
  const prepare = (page: Page) =>
    page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  const page = await app.open({ prepare });
  await openLockSettings(page);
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
  await turnLockOn(page);
  await page.getByRole('switch', { name: '用指纹或人脸解锁', checked: true }).waitFor();
  await leaveFor(page, 60);
  await lockPage(page).waitFor();
  await lockPage(page).waitFor({ state: 'detached' });
  await page.getByTestId('app-lock-row-bio').tap();
  await page.getByRole('switch', { name: '用指纹或人脸解锁', checked: false }).waitFor();
});
