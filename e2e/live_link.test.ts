import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { leaveFor } from './support/app_lock';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();

/** The direct chat of the two demo accounts. */
function sharedChat(): Channel {
  const chat = [...app.server.world.channels.values()].find(
    ({ channelType, members }) =>
      channelType === 'dm' && members.has('usr_demo') && members.has('usr_demo2'),
  );
  if (!chat) throw new Error('the demo accounts have no chat with each other');
  return chat;
}

async function openSharedChat(account: 'demo' | 'demo2'): Promise<Page> {
  const page = await app.open({ account, reducedMotion: true });
  await page.locator(`[data-row="${sharedChat().id}"]`).tap();
  await page.getByPlaceholder('发消息…').waitFor();
  return page;
}

const shown = (page: Page, text: string) =>
  page.getByTestId('chat-list').getByText(text, { exact: true });

async function say(page: Page, text: string): Promise<void> {
  await page.getByPlaceholder('发消息…').fill(text);
  await page.getByRole('button', { name: '发送' }).tap();
}

test('two members talk to each other', async () => {
  const [one, other] = await Promise.all([openSharedChat('demo'), openSharedChat('demo2')]);
  await say(one, '下午三点的会还开吗？');
  await shown(other, '下午三点的会还开吗？').waitFor();
  await say(other, '开的，改到小会议室了');
  await shown(one, '开的，改到小会议室了').waitFor();
});

test('what is written right after coming back arrives in its order, though the app is put away again', async () => {
  const page = await openSharedChat('demo');
  const { faults } = app.server;
  faults.frameDelayMs = 700;
  await leaveFor(page, 2);
  const texts = ['刚回来', '马上就说', '然后又走了'];
  for (const text of texts) await say(page, text);
  await leaveFor(page, 2);
  const arrived = () => sharedChat().messages.map(({ text }) => text);
  await expect.poll(() => arrived().slice(-3)).toEqual(texts);
  await page.getByRole('button', { name: '重新发送' }).waitFor({ state: 'detached' });
});

test('what was seen on a weak line or without any is read everywhere, and what was not seen is not', async () => {
  const page = await openSharedChat('demo');
  const { faults, world } = app.server;
  const row = page.locator(`[data-row="${sharedChat().id}"]`);
  const write = async (text: string) => {
    post(world, sharedChat(), world.user('usr_demo2'), { text });
    await row.getByText(text).waitFor({ timeout: 20_000 });
  };
  const unread = () => sharedChat().unreadOf('usr_demo');
  const goBack = async () => {
    const back = page.getByRole('button', { name: '返回' });
    await back.tap();
    await back.waitFor({ state: 'detached' });
  };
  await goBack();

  // After each return the newest messages are read again, which takes its time.
  await leaveFor(page, 2);
  await page.waitForResponse(/api.channels.badge/);
  const letGo = faults.stall('GET /api/channels/:channelId/messages');
  await write('只看了一眼');
  await row.tap();
  await shown(page, '只看了一眼').waitFor();
  await goBack();
  await expect.poll(unread).toBe(0);
  letGo();

  await write('没有网时读的');
  await page.context().setOffline(true);
  faults.dropSockets();
  await row.tap();
  await shown(page, '没有网时读的').waitFor();
  await goBack();
  const missed = write('没有网时来的');
  await page.context().setOffline(false);
  await missed;
  await expect.poll(unread).toBe(1);
});

test('two hundred messages that came while the line was cut are all there afterwards', async () => {
  const page = await openSharedChat('demo');
  const { faults, world } = app.server;
  faults.refuseSockets = true;
  faults.dropSockets();
  const writer = world.user('usr_demo2');
  for (let n = 1; n <= 200; n++) post(world, sharedChat(), writer, { text: `第 ${n} 条` });
  faults.refuseSockets = false;

  await shown(page, '第 200 条').waitFor({ timeout: 20_000 });
  const list = page.getByTestId('chat-list');
  await list.hover();
  // Rows far from the screen are not kept, so each is noted when it passes.
  const seen = new Set<string>();
  const scrollBack = async () => {
    await page.mouse.wheel(0, -500);
    await untilStill(page);
    for (const text of await list.getByText(/^第 \d+ 条$/).allTextContents()) seen.add(text);
    return seen.has('第 1 条');
  };
  await expect.poll(scrollBack, { timeout: 20_000, interval: 0 }).toBe(true);
  expect(seen.size).toBe(200);
});

test('what came while the line was cut is there, though the first requests after it fail', async () => {
  const page = await app.open({ device: 'pad', reducedMotion: true });
  const rowOf = (chat: Channel) => page.locator(`[data-row="${chat.id}"]`);
  await rowOf(sharedChat()).tap();
  await page.getByPlaceholder('发消息…').waitFor();
  const { faults, world } = app.server;
  const other = [...world.channels.values()].find(
    ({ id, channelType, members }) =>
      id !== sharedChat().id && channelType === 'group' && members.has('usr_demo'),
  );
  if (!other) throw new Error('the demo account is in no group');

  faults.refuseSockets = true;
  faults.dropSockets();
  const writer = world.user('usr_demo2');
  post(world, sharedChat(), writer, { text: '断线时写给你的' });
  post(world, other, writer, { text: '断线时写在群里的' });
  faults.fail('GET /api/channels/:channelId/messages', 503, {}, 2);
  faults.fail('GET /api/channels', 503, {}, 2);
  faults.refuseSockets = false;

  await shown(page, '断线时写给你的').waitFor({ timeout: 20_000 });
  await rowOf(other).getByText('断线时写在群里的').waitFor({ timeout: 20_000 });
});

test('a picture whose upload fails waits, and goes out once when it is sent again', async () => {
  const page = await openSharedChat('demo');
  app.server.faults.fail('POST /api/upload', 503, {}, 1);
  const picking = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '附件' }).tap();
  await page.getByRole('button', { name: '相册' }).tap();
  await (await picking).setFiles('public/icons/icon-192.png');
  await page.getByRole('button', { name: '移除' }).waitFor();
  await page.getByRole('button', { name: '发送' }).tap();

  await page.getByRole('button', { name: '重新发送' }).tap();
  const pictures = () =>
    sharedChat().messages.filter(({ media }) => media?.name === 'icon-192.png');
  await expect.poll(() => pictures().length).toBe(1);
  await page.getByRole('button', { name: '重新发送' }).waitFor({ state: 'detached' });
});
