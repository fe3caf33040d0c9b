import { gzipSync } from 'node:zlib';
import type { Locator, Page, Request } from 'playwright';
import { expect, test } from 'vitest';
import { listedChannels } from '../server/world/channel_summary';
import { post } from '../server/world/posting';
import { devices, journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();
const me = 'usr_demo';

const tab = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const list = (page: Page) => page.locator('[data-row]').first();

/** The newest chat of the member, and a message from somebody else in it. */
function newestChat() {
  const { world } = app.server;
  const [chat] = listedChannels(world, me);
  if (!chat) throw new Error('the member has no chats');
  const writer = [...chat.members.keys()].find((id) => id !== me) ?? me;
  return { chat, write: (text: string) => post(world, chat, world.user(writer), { text }) };
}

/** How far the list of conversations is scrolled. */
const offset = (page: Page) =>
  list(page).evaluate((row) => {
    let scroller: Element | null = row;
    while (scroller && getComputedStyle(scroller).overflowY !== 'auto') {
      scroller = scroller.parentElement;
    }
    return scroller?.scrollTop;
  });

test('four tabs: their counts are live, they stay as they were left, and a second tap leads to the top', async () => {
  const page = await app.open();
  const messages = tab(page, '消息');
  await expect.poll(() => messages.innerText()).toMatch(/\d/);
  const unread = async () => Number((await messages.innerText()).match(/\d+/)?.[0]);
  const before = await unread();
  newestChat().write('新消息');
  await expect.poll(unread).toBe(before + 1);

  await list(page).hover();
  await page.mouse.wheel(0, 900);
  await expect.poll(() => offset(page)).toBe(900);
  for (const [name, seen] of [
    ['通讯录', page.getByRole('heading', { name: '通讯录' })],
    ['我', page.getByRole('heading', { name: '林见' })],
  ] as const) {
    await tab(page, name).click();
    await seen.waitFor();
    await list(page).waitFor({ state: 'hidden' });
  }
  await messages.click();
  expect(await offset(page)).toBe(900);
  await messages.click();
  await expect.poll(() => offset(page)).toBe(0);
});

test('back closes one thing at a time, and at the root leaves the app to the host', async () => {
  const page = await app.open({
    prepare: (page) =>
      page.addInitScript(() => {
        const calls: string[] = [];
        const call = async (channel: string, method: string) =>
          void calls.push(`${channel} ${method}`);
        Object.assign(window, { kelvoHost: { call }, hostCalls: calls });
      }),
  });
  const sentBack = () =>
    page.evaluate(() => {
      const { hostCalls } = window as unknown as { hostCalls: string[] };
      return hostCalls.filter((call) => call === 'kelvo_mobile/root_back moveTaskToBack').length;
    });
  await tab(page, '我').click();
  await tab(page, '退出登录').click();
  const question = page.getByRole('alertdialog');
  await question.waitFor();
  await page.goBack();
  await question.waitFor({ state: 'detached' });

  await tab(page, '消息').click();
  await list(page).click();
  await list(page).waitFor({ state: 'hidden' });
  await page.goBack();
  await list(page).waitFor();
  expect(await sentBack()).toBe(0);

  await page.goBack();
  await expect.poll(sentBack).toBe(1);
  await list(page).waitFor();
  expect(page.url()).toContain('/home');
});

test('when the whole app fails, it says so, and a tap starts it anew', async () => {
  const page = await app.open();
  await tab(page, '我').click();
  await tab(page, '退出登录').click();
  await page.getByRole('alertdialog').waitFor();
  await page.evaluate(() => {
    // Else the test would count the error.
    addEventListener('error', (event) => event.preventDefault());
    const { removeChild } = Node.prototype;
    Node.prototype.removeChild = () => {
      Node.prototype.removeChild = removeChild;
      throw new Error('somebody else took it away');
    };
  });
  await page.goBack();
  await page.getByText('加载失败').waitFor();
  await page.getByRole('link', { name: '重试' }).tap();
  await list(page).waitFor();
});

test('a sign-in that the server ends leaves nothing behind but the login page', async () => {
  const page = await app.open();
  await list(page).click();
  await list(page).waitFor({ state: 'hidden' });
  app.server.signIn.closeAllOf(me);
  app.server.faults.dropSockets();

  const password = page.locator('input[type="password"]');
  await password.waitFor();
  await list(page).waitFor({ state: 'detached' });
  await expect.poll(() => page.getByRole('region').count()).toBe(1);
  await expect.poll(() => new URL(page.url()).pathname).toBe('/login');
  await page.goto('/home');
  await password.waitFor();
  expect(new URL(page.url()).pathname).toBe('/login');
});

test('an open chat moves with the window between a page of its own and the pane of a tablet', async () => {
  const page = await app.open();
  const emptyPane = page.getByText('选择一个会话');
  await list(page).click();
  await list(page).waitFor({ state: 'hidden' });

  await page.setViewportSize(devices.pad);
  await list(page).waitFor();
  expect(await emptyPane.count()).toBe(0);

  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('dialog').waitFor();
  await page.setViewportSize(devices.phone);
  await list(page).waitFor({ state: 'hidden' });
  await page.goBack();
  await list(page).waitFor();
  // It was handed over, not copied.
  await page.setViewportSize(devices.pad);
  await emptyPane.waitFor();
});

test('what a page beside the tabs has asked goes with it when a tablet is folded', async () => {
  const page = await app.open({ device: 'pad' });
  const foldAway = async (question: Locator) => {
    await question.waitFor();
    await page.setViewportSize(devices.phone);
    await question.waitFor({ state: 'detached' });
    await page.setViewportSize(devices.pad);
  };
  await tab(page, '我').tap();
  await page.getByTestId('me-row-devices').tap();
  await page.getByRole('button', { name: '旧办公室的电脑' }).tap();
  await page.getByRole('button', { name: '删除设备…' }).tap();
  await foldAway(page.getByRole('alertdialog'));

  await page.getByRole('button', { name: /^项目/ }).tap();
  const name = page.getByTestId('pf-name');
  await page.getByTestId('project-nav-edit').tap();
  await foldAway(name);

  // What is being sent tells how that ended.
  await page.getByTestId('project-nav-edit').tap();
  await name.fill('折起来也存');
  const { faults } = app.server;
  const letServerAnswer = faults.stall('PATCH /api/projects/:projectId');
  await page.getByRole('button', { name: '保存' }).tap();
  await page.setViewportSize(devices.phone);
  await list(page).waitFor({ state: 'hidden' });
  faults.fail('PATCH /api/projects/:projectId', 500, {}, 1);
  letServerAnswer();
  await page.getByText('没能保存修改').waitFor();
});

test('a link that stays away is told until it is back, over no title, and no row moves', async () => {
  const page = await app.open();
  const banner = page.getByText('连接已断开，正在重连…');
  await list(page).waitFor();
  expect(await banner.count()).toBe(0);
  const place = await list(page).boundingBox();
  app.server.faults.refuseSockets = true;
  app.server.faults.dropSockets();
  await banner.waitFor();
  for (const name of ['消息', '通讯录', '项目']) {
    await page.getByRole('button', { name: new RegExp(`^${name}`) }).tap();
    const title = page.getByRole('heading', { name, exact: true }).getByText(name).last();
    const isFree = async () => {
      const { y = 0, height = 0 } = (await title.boundingBox()) ?? {};
      return y >= 0 && y + height <= ((await banner.boundingBox())?.y ?? 0);
    };
    await expect.poll(isFree).toBe(true);
    if (name === '消息') expect(await list(page).boundingBox()).toEqual(place);
  }
  app.server.faults.refuseSockets = false;
  await banner.waitFor({ state: 'detached' });
});

test('the mark stands before anything else has been loaded, and gives way to the app', async () => {
  const page = await app.open();
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route('**/assets/**', (route) => held.then(() => route.continue()));
  await page.goto('/', { waitUntil: 'commit' });
  const mark = page.locator('#app > svg');
  await expect
    .poll(() => page.evaluate(() => performance.getEntriesByType('paint').length))
    .toBe(2);
  expect(await mark.isVisible()).toBe(true);
  letGo();
  await list(page).waitFor();
  expect(await mark.count()).toBe(0);
});

test('what the first screen needs of our code stays small', async () => {
  const sizes: Promise<number>[] = [];
  const sizeOf = async (request: Request) => {
    const response = await request.response();
    return response ? gzipSync(await response.body()).length : 0;
  };
  let counts = true;
  const page = await app.open({
    prepare: async (page) => {
      page.on('request', (request) => {
        // What comes right after the first screen begins with these, on a busy machine before the rows are there.
        counts &&= !/\/(share_in_host|live_part)-/.test(request.url());
        if (counts && request.url().endsWith('.js')) sizes.push(sizeOf(request));
      });
    },
  });
  await list(page).waitFor();
  counts = false;
  const loaded = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  expect(loaded).toBeGreaterThan(50_000);
  expect(loaded).toBeLessThan(167_000);
});

test('what comes onto a page, or leaves it, does not restyle the rest', async () => {
  const page = await app.open();
  await list(page).click();
  const message = page.locator('[data-key^="msg-"]');
  await message.last().waitFor();
  await untilStill(page);
  const devtools = await page.context().newCDPSession(page);
  let restyled: number[] = [];
  devtools.on('Tracing.dataCollected', ({ value }) => {
    for (const { name, args } of value) {
      if (name === 'UpdateLayoutTree') restyled.push(Number(Object(args).elementCount));
    }
  });
  const mostRestyled = async () => {
    restyled = [];
    const traceConfig = { includedCategories: ['devtools.timeline'], excludedCategories: ['*'] };
    await devtools.send('Tracing.start', { traceConfig });
    await message.first().evaluate((row) => {
      const guest = document.createElement('div');
      row.before(guest);
      guest.getBoundingClientRect();
      guest.remove();
      row.getBoundingClientRect();
    });
    const complete = new Promise((resolve) => devtools.once('Tracing.tracingComplete', resolve));
    await devtools.send('Tracing.end');
    await complete;
    expect(restyled.length).toBeGreaterThan(0);
    return Math.max(...restyled);
  };
  // Once, something else may change at the same time. The page has more than a thousand elements.
  await expect.poll(mostRestyled).toBeLessThan(50);
});
