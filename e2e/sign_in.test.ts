/*
 * Takes a browser through signing in, registering and signing out, including refusals, stalled
 * requests, blocked storage and several tabs. The helpers at the top find fields, buttons and
 * alerts by their visible labels, and a row in the chat list is the usual sign that a member is
 * in. `signIn` only submits the form, so each test waits for the outcome it expects. Faults are
 * set before the tap that should meet them and cleared before the retry that should succeed.
 */
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

/**
 * Exact, since 密码 would otherwise match 确认密码 too.
 */
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });
/**
 * Exact for the same reason: 退出 is also part of 退出登录, and 登录 of 注册并登录.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const alert = (page: Page, text: string) => page.getByRole('alert').getByText(text);
const chats = (page: Page) => page.locator('[data-row]');

const openLogin = () => app.open({ account: false, reducedMotion: true });

async function signIn(page: Page, account: string, password = 'demo1234') {
  await field(page, '账号').fill(account);
  await field(page, '密码').fill(password);
  await field(page, '密码').press('Enter');
}

/**
 * Tells which input has the focus and which part of its text is selected. A bare caret gives an
 * empty `selected`, and the result is undefined when the focus is on anything but an input.
 */
const focused = (page: Page) =>
  page.evaluate(() => {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLInputElement)) return undefined;
    const { name, value, selectionStart, selectionEnd } = activeElement;
    return { name, selected: value.slice(selectionStart ?? 0, selectionEnd ?? 0) };
  });

test('a touch ends the intro, and Enter leads through the form into the app, also after a reload', async () => {
  const page = await app.open({ account: false });
  // The page's own: the mark that stands before it looks the same.
  await page.getByRole('main').getByRole('img', { name: '启屿' }).waitFor();
  await page.touchscreen.tap(200, 700);
  // Read once and without waiting: right after the touch, no part of the form may still be inert.
  expect(await page.locator('form').locator('xpath=.//*[@inert]').count()).toBe(0);
  await field(page, '账号').tap();
  // The keys go to whatever has the focus, so the first Enter must move on to the password. The
  // spaces around the account must not spoil the sign-in.
  await page.keyboard.type(' demo ');
  await page.keyboard.press('Enter');
  await page.keyboard.type('demo1234');
  await page.keyboard.press('Enter');
  await chats(page).first().waitFor();
  expect(page.url()).toContain('/home');
  await page.reload();
  await chats(page).first().waitFor();
});

test('a refused sign-in says why and loses nothing; an unreachable server is told apart', async () => {
  const page = await openLogin();
  await signIn(page, 'demo', 'wrong');
  await alert(page, '账号或密码错误').waitFor();
  expect(await field(page, '账号').inputValue()).toBe('demo');
  // The refused password is selected as a whole, so the typing that follows replaces it instead of
  // adding to it.
  expect(await focused(page)).toEqual({ name: 'password', selected: 'wrong' });

  app.server.faults.cut('/api/auth/login');
  await page.keyboard.type('demo1234');
  await button(page, '登录').tap();
  await alert(page, '网络连接失败，请检查网络后重试').waitFor();
  app.server.faults.clear();
  // Nothing is typed again: the form must have kept both values through the failed connection.
  await button(page, '登录').tap();
  await chats(page).first().waitFor();
});

test.each([
  [
    'refuses to store anything',
    () => {
      const refuse = () => {
        throw new DOMException('denied', 'SecurityError');
      };
      for (const name of ['localStorage', 'sessionStorage']) {
        // The mere access to the property throws, before any method of the storage can be called.
        Object.defineProperty(window, name, { get: refuse });
      }
      IDBFactory.prototype.open = refuse;
      // Being async, it rejects as a failed lock request does and doesn't throw at the call.
      LockManager.prototype.request = async () => refuse();
    },
  ],
  [
    'never opens its database',
    () => {
      // The returned object never fires success or error, so whoever waits for the database
      // without a limit waits forever.
      IDBFactory.prototype.open = () => new EventTarget() as IDBOpenDBRequest;
    },
  ],
])('a browser that %s lets members in all the same', async (_, spoil) => {
  // Runs before the page's own scripts. The function is sent to the browser as source text, so it
  // can use nothing from this module.
  const prepare = (page: Page) => page.addInitScript(spoil);
  const page = await app.open({ account: false, reducedMotion: true, prepare });
  await signIn(page, 'demo');
  await chats(page).first().waitFor();
});

test('two quick taps sign in once, and a slow server is shown', async () => {
  const page = await openLogin();
  const letGo = app.server.faults.stall('/api/auth/login');
  let calls = 0;
  // Listens before the taps and is compared only after the chats have appeared, so a second
  // request would have been counted.
  page.on('request', (request) => {
    if (request.url().endsWith('/api/auth/login')) calls++;
  });
  await field(page, '账号').fill('demo');
  await field(page, '密码').fill('demo1234');
  await button(page, '登录').dblclick();
  await page.getByText('登录中…').waitFor();
  letGo();
  await chats(page).first().waitFor();
  expect(calls).toBe(1);
});

test('registration leads through its errors to a new account with a gift', async () => {
  const page = await openLogin();
  await page.getByTestId('login-to-register').tap();
  await expect.poll(async () => (await focused(page))?.name).toBe('name');
  await page.keyboard.type('小王');
  // The login form stays in the document with the same labels, and `last()` picks the field of the
  // registration.
  await field(page, '账号').last().fill('demo');
  await field(page, '密码').last().fill('secret');
  await field(page, '确认密码').fill('secrets');
  await button(page, '注册并登录').tap();
  await alert(page, '两次输入的密码不一致').waitFor();
  expect((await focused(page))?.name).toBe('password');

  await field(page, '确认密码').fill('secret');
  // Correcting the field must take the error away without another submit.
  await alert(page, '两次输入的密码不一致').waitFor({ state: 'hidden' });
  await field(page, '推广码').fill('oldcode');
  // Who comes back finds all but the passwords.
  await page.goBack();
  // The form has to be gone before it is opened again, or the checks below might read the old
  // fields.
  await field(page, '推广码').waitFor({ state: 'detached' });
  await page.getByTestId('login-to-register').tap();
  expect(await field(page, '姓名').inputValue()).toBe('小王');
  expect(await field(page, '确认密码').inputValue()).toBe('');
  await field(page, '密码').last().fill('secret');
  await field(page, '确认密码').fill('secret');
  await button(page, '注册并登录').tap();
  // The account is taken as well, but the code is reported first. Every round shows one error and
  // puts the focus on the field to correct.
  await alert(page, '推广码已停用，请找推广人要新码，或留空。').waitFor();
  await expect.poll(async () => (await focused(page))?.name).toBe('promoCode');

  await field(page, '推广码').fill('welcome');
  await page.keyboard.press('Enter');
  await alert(page, '该账号已被占用，请换一个').waitFor();
  await page.getByRole('img', { name: '推广码有效' }).waitFor();
  expect((await focused(page))?.name).toBe('account');

  await field(page, '账号').last().fill('xiaowang');
  await button(page, '注册并登录').tap();
  await page.getByText('注册赠 50 积分已到账').waitFor();
  expect(page.url()).toContain('/home');
  // Signs in on the server directly, which proves that the account exists with the typed name and
  // password.
  expect(app.server.signIn.open('xiaowang', 'secret').user.name).toBe('小王');
});

test('a registration that is on its way cannot be left', async () => {
  const page = await openLogin();
  await page.getByTestId('login-to-register').tap();
  await field(page, '姓名').fill('小李');
  await field(page, '账号').last().fill('xiaoli');
  await field(page, '密码').last().fill('secret');
  await field(page, '确认密码').fill('secret');
  const letGo = app.server.faults.stall('/api/auth/register');
  await button(page, '注册并登录').tap();
  // Tries both ways out, the form's button and the browser's history; neither may interrupt the
  // registration.
  await button(page, '返回').tap();
  await page.goBack();
  await page.getByText('正在注册…').waitFor();
  letGo();
  await expect.poll(() => page.url()).toContain('/home');
});

test('the next member sees nothing of the one before', async () => {
  const page = await openLogin();
  await signIn(page, 'demo');
  await chats(page).first().waitFor();
  // Those further down are made ready later.
  const shown = async (page: Page) => (await chats(page).allInnerTexts()).slice(0, 8);
  // Kept for the last check: if both members had the same chats, the comparison with a fresh page
  // would prove nothing.
  const before = await shown(page);
  await button(page, '我').tap();
  await button(page, '退出登录').tap();
  await button(page, '退出').tap();
  await field(page, '账号').waitFor();
  expect(await field(page, '账号').inputValue()).toBe('');

  await signIn(page, 'demo2');
  const fresh = await app.open({ account: 'demo2' });
  await chats(fresh).first().waitFor();
  // Both lists are read anew at each try, for up to ten seconds, because either may still be
  // loading.
  await vi.waitFor(async () => expect(await shown(page)).toEqual(await shown(fresh)), 10_000);
  expect(await shown(page)).not.toEqual(before);
});

test('a sign-out counts in every tab, and none of them ends the sign-in that follows', async () => {
  const page = await app.open({ reducedMotion: true });
  const other = await page.context().newPage();
  await other.goto('/');
  await chats(other).first().waitFor();
  await page.bringToFront();
  await button(page, '我').tap();
  await button(page, '退出登录').tap();
  await button(page, '退出').tap();
  // Nothing was tapped in this tab; the sign-out reaches it from the other one.
  await field(other, '账号').waitFor();

  await signIn(page, 'demo2');
  await chats(other).first().waitFor();
  // The reload shows that the new sign-in is still stored and wasn't removed by the second tab's
  // reaction to the sign-out.
  await page.reload();
  await chats(page).first().waitFor();
});

test.each(['phone', 'pad'] as const)(
  'on a %s, who is signed out by an answer to a switch finds no failure on the login page',
  async (device) => {
    const page = await app.open({ device });
    await page.locator('[data-row="ch_product"]').tap();
    await button(page, '聊天信息').tap();
    const refusal = { code: 'AUTH_TOKEN_INVALID' };
    // This one answer both refuses the switch and ends the sign-in. Only the login page may
    // result, without the switch's own failure message.
    app.server.faults.fail('/api/channels/:channelId/mute', 401, refusal, 1);
    await page.getByRole('switch', { name: '消息免打扰' }).tap();
    await field(page, '账号').waitFor();
    expect(await page.getByText('操作失败，请稍后重试').count()).toBe(0);
  },
);

test('an address that is not secure says what it cannot do', async () => {
  // The property is replaced before the app's scripts run, so they find an insecure page from the
  // start.
  const prepare = (page: Page) =>
    page.addInitScript(() => Object.defineProperty(window, 'isSecureContext', { value: false }));
  const page = await app.open({ account: false, reducedMotion: true, prepare });
  await page.getByText(/^这个地址不是 https/).waitFor();
});
