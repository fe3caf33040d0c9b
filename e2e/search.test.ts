/*
 * Searches for messages from the list and from within a chat, and checks that a hit leads to the
 * place where it was written. The tests plant known words in the world or post new messages, type
 * part of them into the search, and let seeIn decide whether the row really stands in view. On a
 * tablet the chat remains behind the search, so those tests also look at what is given back on
 * cancelling and at what counts as read. Messages have to be planted before the search that should
 * find them.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Message } from '../server/world/message';
import { post } from '../server/world/posting';
import { openLockSettings } from './support/app_lock';
import { devices, journeyApp } from './support/journey_app';

const app = journeyApp();
const groupId = 'ch_product';
const words = '仓库的钥匙在蓝色抽屉里';

/** Far up in the history of the group. */
function oldMessage(): Message {
  const chat = app.server.world.channels.get(groupId);
  // find stops at the first match from the beginning of the history, which is what makes the
  // message an old one.
  const old = chat?.messages.find(({ msgType, senderType }) => {
    return msgType === 'text' && senderType === 'human';
  });
  if (!old) throw new Error('nobody has ever written to the group');
  // Changes the message in place, so the caller must do this before the page loads the chat, or
  // the page would still have the former text.
  old.text = words;
  return old;
}

const fieldOf = (page: Page) => page.getByRole('search').getByRole('textbox');
/**
 * Filters by the whole sentence, although the tests type just a part of it.
 */
const hitsOf = (page: Page) => page.getByRole('button').filter({ hasText: words });

/** The message is in the middle of things, where the member sees it. */
async function seeIn(page: Page, { id }: Message): Promise<void> {
  const row = page.locator(`[data-key="msg-${id}"]`);
  await expect
    .poll(async () => {
      // A row that is not rendered has no box and does not count. Neither does one pushed out to
      // the left, or one within 40 pixels of the top or bottom: in a window 800 high, a row from
      // 700 to 770 fails, as 770 is not below 760.
      const box = await row.boundingBox();
      const height = page.viewportSize()?.height ?? 0;
      return box !== null && box.x >= 0 && box.y > 40 && box.y + box.height < height - 40;
    })
    .toBe(true);
}

test('an old message is found from the list, and read where it was written', async () => {
  const old = oldMessage();
  const page = await app.open();
  await page.getByRole('button', { name: '搜索' }).tap();
  await fieldOf(page).pressSequentially('蓝色抽屉');
  await hitsOf(page).tap();
  await seeIn(page, old);
  // The search has gone: the way back leads to the list.
  await page.goBack();
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page.getByPlaceholder('发消息…').waitFor();
});

test('what is open tells its times in the zone to which the member has travelled', async () => {
  const { world } = app.server;
  const chat = world.channels.get(groupId) ?? expect.unreachable();
  post(world, chat, world.user('usr_demo'), { text: '刚刚落地' });
  const page = await app.open();
  const devtools = await page.context().newCDPSession(page);
  const travelTo = async (timezoneId: string) => {
    // The override changes the zone without a word to the page. The visibilitychange event after
    // it stands for the member coming back to the app, which is when it should look at the zone
    // again.
    await devtools.send('Emulation.setTimezoneOverride', { timezoneId });
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  };
  const follows = async (time: Locator) => {
    // Starts from Shanghai each time, because the previous use has left the page in Tokyo. The two
    // zones are one hour apart, so 10:05 turns into 11:05 and the text has to differ.
    await travelTo('Asia/Shanghai');
    const before = await time.innerText();
    await travelTo('Asia/Tokyo');
    await expect.poll(() => time.innerText()).not.toBe(before);
  };
  await page.getByRole('button', { name: '搜索' }).tap();
  await fieldOf(page).pressSequentially('刚刚落地');
  await follows(page.getByRole('button').filter({ hasText: '刚刚落地' }).locator('time'));
  await page.goBack();
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page
    .getByTestId(/^project-row-/)
    .first()
    .tap();
  await follows(page.getByText(/^创建于/));
});

test('a found message is shown as soon as its chat, which failed to load, has come', async () => {
  const old = oldMessage();
  const page = await app.open();
  await page.getByRole('button', { name: '搜索' }).tap();
  await fieldOf(page).pressSequentially('蓝色抽屉');
  // Set after the hit could be typed for, so that the search works and just the opening of the
  // chat fails.
  app.server.faults.fail('GET /api/channels/:channelId/messages', 503);
  await hitsOf(page).tap();
  await page.getByText('加载失败').waitFor();
  // Nobody taps a retry. The chat has to load by itself once it can, and must still know which
  // message it was opened for.
  app.server.faults.clear();
  await seeIn(page, old);
});

test('a message found in another session of an agent is read there', async () => {
  const { world } = app.server;
  const chat = world.channel('ch_usr_demo_agent_aqi', 'usr_demo');
  const project = world.projects.get('proj_member');
  // This message carries a project's key and the next one does not, so they belong to different
  // sessions and the one searched for is not the newest in the chat.
  const found = post(world, chat, world.user('agent_aqi'), {
    text: '会员日的海报在三楼打印',
    projectKey: project?.id,
  });
  post(world, chat, world.user('agent_aqi'), { text: '别的事也办好了' });
  const page = await app.open();
  await page.getByRole('button', { name: '搜索' }).tap();
  await fieldOf(page).pressSequentially('三楼打印');
  await page.getByRole('button').filter({ hasText: found.text }).tap();
  await seeIn(page, found);
  // The name on the session switch proves that the chat was opened in the project's session.
  await page
    .getByRole('button', { name: /^切换会话，当前/ })
    .getByText(project?.name ?? '')
    .waitFor();
});

test('pictures of a group are found page by page, also after a failure, and lead to their place', async () => {
  const { faults, world } = app.server;
  const page = await app.open();
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page.getByRole('button', { name: '查找聊天记录' }).tap();
  faults.cut('/api/channels/:channelId/messages/search');
  await page.getByRole('button', { name: '图片' }).tap();
  await page.getByText('搜索失败').waitFor();
  faults.clear();
  await page.getByRole('button', { name: '重试' }).tap();

  const hits = page.getByRole('button').filter({ has: page.locator('time') });
  // Hits come in pages of 20, and bringing the last one into view fetches the next page.
  await expect.poll(() => hits.count()).toBe(20);
  await hits.last().scrollIntoViewIfNeeded();
  await expect.poll(() => hits.count()).toBe(40);
  const pictures = world.channels.get(groupId)?.messages.filter((m) => m.msgType === 'image');
  // Number 24 counts from 0, so it is the 25th hit and comes from the second page. Hits start with
  // the newest while the world keeps the oldest first, hence at(-25) for the same picture.
  await hits.nth(24).tap();
  await seeIn(page, pictures?.at(-25) as Message);
});

test('a day that narrows the search can be cleared at once, also on a narrow phone', async () => {
  const page = await app.open();
  await page.setViewportSize({ width: 360, height: 780 });
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page.getByRole('button', { name: '查找聊天记录' }).tap();
  await page.getByRole('button', { name: '日期' }).tap();
  await page.getByRole('dialog').getByRole('button', { name: /月1日/ }).first().tap();
  const clear = page.getByTestId('chat-search-date-clear');
  // Gives the right edge of the button, left plus width: one that starts at 320 and is 40 wide
  // ends at 360 and just fits the window.
  const end = async () => {
    const { x = 0, width = 0 } = (await clear.boundingBox()) ?? {};
    return x + width;
  };
  await expect.poll(end).toBeLessThanOrEqual(360);
});

test('on a tablet the search takes the place of the chat, and gives it back', async () => {
  const old = oldMessage();
  const page = await app.open({ device: 'pad' });
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page.getByPlaceholder('发消息…').waitFor();
  await page.getByRole('button', { name: '查找聊天记录' }).tap();
  await fieldOf(page).pressSequentially('抽屉');
  // The field over the list tells what is searched for.
  await page.getByRole('button', { name: '搜索', exact: true }).getByText('抽屉').waitFor();
  await hitsOf(page).tap();
  await seeIn(page, old);

  await page.getByRole('button', { name: '搜索', exact: true }).tap();
  await fieldOf(page).waitFor();
  await page.getByRole('button', { name: '取消' }).tap();
  // Cancelling must return to the place that was being read, not to the end of the chat.
  await seeIn(page, old);
});

test('a tablet leads to a found message once, and reads nothing in the chat that others cover', async () => {
  const old = oldMessage();
  const page = await app.open({ device: 'pad' });
  const search = page.getByRole('button', { name: '搜索' }).first();
  await search.tap();
  await fieldOf(page).pressSequentially('蓝色抽屉');
  await hitsOf(page).tap();
  await seeIn(page, old);
  const toNewest = page.getByRole('button', { name: '回到最新' });
  // Leaves the found message for the end of the chat. If the chat led to its hit a second time
  // when it comes back, the last checks would not find the news in view.
  await toNewest.tap();
  await openLockSettings(page);
  await page.getByTestId('app-lock-row-switch').waitFor();
  const { world } = app.server;
  const chat = world.channels.get(groupId) ?? expect.unreachable();
  // Posted while the settings cover the chat, so the member cannot have seen it there.
  const news = post(world, chat, world.user('usr_demo2'), { text: '有人在吗？' });
  await page.getByRole('navigation').getByRole('button', { name: '消息' }).tap();
  await page.locator(`[data-row="${groupId}"]`).getByText(news.text).waitFor();
  await search.tap();
  // The chat stands behind the search again.
  await page.locator(`[data-key="msg-${news.id}"]`).waitFor({ state: 'attached' });
  // The row is in the document but lies behind the search, so the world must still count it as
  // unread.
  expect(chat.members.get('usr_demo')?.lastReadSeq).toBeLessThan(news.orderSeq);
  await page.getByRole('button', { name: '取消' }).tap();
  await seeIn(page, news);
  // Once the search has gone, the message is in view and the read mark has to reach exactly its
  // number. It is polled because the page reports it to the server after showing it.
  await expect.poll(() => chat.members.get('usr_demo')?.lastReadSeq).toBe(news.orderSeq);
});

test('who reads far back on a tablet goes on there when its window becomes that of a phone', async () => {
  const old = oldMessage();
  const page = await app.open({ device: 'pad' });
  await page.getByRole('button', { name: '搜索' }).tap();
  await fieldOf(page).pressSequentially('蓝色抽屉');
  await hitsOf(page).tap();
  await seeIn(page, old);
  await page.setViewportSize(devices.phone);
  await page.getByRole('button', { name: '返回' }).waitFor();
  // The message is only required to be in the document, since the narrower window may lay the rows
  // out differently. The button to the newest message shows that the chat has not jumped to its
  // end.
  await page.locator(`[data-key="msg-${old.id}"]`).waitFor({ state: 'attached' });
  await page.getByRole('button', { name: '回到最新' }).waitFor();
});
