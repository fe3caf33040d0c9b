/*
 * Follows shared words and pictures from the browser's form post to the chat that receives them.
 * `share` posts to the app, the sheet offers the chats, a dialog confirms, and `sentToGroup` reads
 * from the server what arrived, while `storedShares` reads what the browser still keeps. Since the
 * post loads a new page, faults and memberships have to be set up before the step that should meet
 * them. Each test that shares opens the app with `serviceWorker: true`. The last test uses the
 * same sheet to forward a message.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { enterPin, turnLockOn } from './support/app_lock';
import { journeyApp } from './support/journey_app';
import { pickFromMenu } from './support/pick_from_menu';

const app = journeyApp();
const groupId = 'ch_product';

/**
 * Both parts may be left out: `share` then posts an empty text or no files.
 */
interface Shared {
  readonly text?: string;
  /** Names of pictures. */
  readonly pictures?: readonly string[];
}

/** Another app shares something with the installed one: the browser posts it to the share target. */
async function share(page: Page, shared: Shared) {
  // The callback runs inside the page and receives only plain data, so pictures are passed as
  // names and drawn there. One 60 by 40 image serves for all the names.
  await page.evaluate(async ({ text = '', pictures = [] }) => {
    const canvas = new OffscreenCanvas(60, 40);
    canvas.getContext('2d')?.fillRect(0, 0, 60, 40);
    const picture = await canvas.convertToBlob({ type: 'image/png' });
    // A file input takes only a `FileList`, which a script can't construct directly; filling a
    // `DataTransfer` yields one.
    const data = new DataTransfer();
    for (const name of pictures) data.items.add(new File([picture], name, { type: picture.type }));
    const form = document.createElement('form');
    // Without the multipart encoding the form would post the names of the files but not their
    // contents.
    Object.assign(form, { method: 'POST', action: '/share', enctype: 'multipart/form-data' });
    const words = Object.assign(document.createElement('input'), { name: 'text', value: text });
    const files = Object.assign(document.createElement('input'), {
      type: 'file',
      name: 'files',
      multiple: true,
      files: data.files,
    });
    form.append(words, files);
    // A form that isn't part of the document can't be submitted. Submitting leaves the page, so
    // nothing held in its memory survives.
    document.body.append(form);
    form.submit();
  }, shared);
}

const sheet = (page: Page) => page.getByTestId('share-sheet');
const group = (page: Page) => sheet(page).getByRole('button', { name: /^产品研发大群/ });
const send = (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: '发送' });

/** What would be offered again at the next start. */
function storedShares(page: Page) {
  // This storage belongs to the page's origin, so it must be read from within the page. The folder
  // isn't created here: if it is missing the call rejects, so an empty list means that the folder
  // exists with nothing in it.
  return page.evaluate(async () => {
    const names: string[] = [];
    const files = await navigator.storage.getDirectory();
    const inbox = await files.getDirectoryHandle('share_inbox');
    for await (const { name } of inbox.values()) names.push(name);
    return names;
  });
}

/** A group of somebody else, which the member is in. */
function joinGroup(id: string): Channel {
  // Changes the server's world only. A page learns of the group when it next reads its chats,
  // which is why the tests call this before `app.open` or `share`.
  const channel = new Channel(id, 'group', '别人的群', 'usr_demo2', Date.now());
  channel.join('usr_demo');
  app.server.world.channels.set(id, channel);
  return channel;
}

const joinedGroup = (page: Page) => sheet(page).getByRole('button', { name: /^别人的群/ });

/**
 * Sends the news and nothing else. Callers delete the member from `channel.members` first, so that
 * the server refuses messages as well.
 */
function tellRemoved({ id: channelId }: Channel): void {
  const removal = { channelId, action: 'removed', userIds: ['usr_demo'], memberCount: 1 };
  app.server.world.push(['usr_demo'], 'channel.member.updated', removal);
}

/**
 * Gives one line for each message of the member: type, file name, text. Missing parts leave their
 * spaces behind, so plain words read `text  hello` with two spaces and a picture without words
 * ends in a space.
 */
function sentToGroup() {
  const channel = app.server.world.channels.get(groupId);
  return (channel?.messages ?? [])
    .filter(({ senderId }) => senderId === 'usr_demo')
    .map(({ msgType, text, media }) => `${msgType} ${media?.name ?? ''} ${text}`);
}

test.each(['phone', 'pad'] as const)('pictures go to the chosen chat, on a %s', async (device) => {
  const page = await app.open({ device, serviceWorker: true });
  await share(page, { text: `看看 ${device}`, pictures: ['a.png', 'b.png'] });
  await group(page).tap();
  await page.getByText('2 张图片、1 段文字').last().waitFor();
  await send(page).tap();
  await sheet(page).waitFor({ state: 'detached' });
  await page.getByText(`看看 ${device}`).last().waitFor();
  // The words travel with the first picture and the second goes without any, so two pictures and
  // one text make two messages, in the order in which they were shared.
  await expect
    .poll(() => sentToGroup().slice(-2))
    .toEqual([`image a.png 看看 ${device}`, 'image b.png ']);
  // What has been sent must not be offered again at the next start.
  await expect.poll(() => storedShares(page)).toEqual([]);
});

test('words shared without a network are still there after the app was closed', async () => {
  const page = await app.open({ serviceWorker: true });
  app.server.faults.refuseSockets = true;
  await share(page, { text: '地铁里分享的' });
  await group(page).tap();
  await send(page).tap();
  await page.getByRole('button', { name: '重新发送' }).waitFor();
  // Loading the app anew drops everything in memory, so the failed message in the list can only
  // come from what was stored.
  await page.goto('/');
  app.server.faults.clear();
  await page.locator(`[data-row="${groupId}"]`).getByText('地铁里分享的').tap();
  await page.getByRole('button', { name: '重新发送' }).tap();
  await expect.poll(() => sentToGroup().at(-1)).toBe('text  地铁里分享的');
});

test('any chat can be chosen, however far down, once the chats can be read', async () => {
  const { world, faults } = app.server;
  for (let i = 0; i < 40; i++) {
    // Each group is a little older than the one before, from 1000 for 旧群 0 down to 961 for 旧群 39,
    // which puts the last one at the far end of the list.
    const old = new Channel(`ch_old_${i}`, 'group', `旧群 ${i}`, 'usr_demo', 1000 - i);
    old.join('usr_demo');
    world.channels.set(old.id, old);
  }
  const page = await app.open({ serviceWorker: true });
  // Set after the app has opened, so it is the load caused by sharing that fails. Once the fault
  // is cleared, the groups must appear without a tap on anything.
  faults.fail('GET /api/channels', 500);
  await share(page, { text: '给旧群' });
  await sheet(page).getByText('会话加载失败').waitFor();
  faults.clear();
  await group(page).waitFor();
  const last = sheet(page).getByText('旧群 39');
  await expect
    .poll(async () => {
      // Scrolls again at each poll, because rows may join the page only when the list gets near
      // them, and its height can grow meanwhile.
      await page.getByTestId('share-list').evaluate((list) => list.scrollTo(0, list.scrollHeight));
      return last.count();
    })
    .toBe(1);
  await last.tap();
  await page.getByTestId('share-confirm-name').getByText('旧群 39').waitFor();
});

test.each([
  ['', false],
  [', though the news of it got lost', true],
])(
  'nothing is sent to a group that the member is out of by then%s; another one can be chosen',
  async (_, isLost) => {
    const channel = joinGroup(`ch_left_${isLost}`);
    const page = await app.open({ serviceWorker: true });
    await share(page, { text: '别丢了这句' });
    await joinedGroup(page).tap();
    // The group is chosen while the member still belongs to it; the removal must find the
    // confirmation already open.
    await send(page).waitFor();
    channel.members.delete('usr_demo');
    // Each new connection has the list read anew.
    if (isLost) app.server.faults.dropSockets();
    else tellRemoved(channel);
    // The group leaves the list behind the dialog, but the dialog stays. Sending from it must be
    // refused, and the words must still be there for the next choice.
    await expect.poll(() => sheet(page).getByText('别人的群').count()).toBe(0);
    await send(page).tap();
    await page.getByText('你已不在该群聊，无法发送消息').waitFor();
    await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).tap();
    await group(page).tap();
    await send(page).tap();
    await expect.poll(() => sentToGroup().at(-1)).toBe('text  别丢了这句');
  },
);

test('what was written or shared to a group that the member is out of by then can be copied', async () => {
  const first = joinGroup('ch_typed');
  const page = await app.open({ serviceWorker: true });
  const unsent = page.getByRole('textbox', { name: '你写的还在，可以复制留着' });
  await page.locator(`[data-row="${first.id}"]`).tap();
  await page.getByPlaceholder('发消息…').fill('写到一半');
  first.members.delete('usr_demo');
  tellRemoved(first);
  await expect.poll(() => unsent.inputValue()).toBe('写到一半');
  // Closes the first notice, so that the text read at the end can only be that of the second one.
  await page.getByRole('button', { name: '知道了' }).tap();
  await unsent.waitFor({ state: 'hidden' });

  const second = joinGroup('ch_shared');
  // Sharing loads the app again, which is how the page comes to list the group that was added just
  // before.
  await share(page, { text: '别丢了这句' });
  await joinedGroup(page).tap();
  await send(page).waitFor();
  // Only the refusal tells of it.
  second.members.delete('usr_demo');
  await send(page).tap();
  await expect.poll(() => unsent.inputValue()).toBe('别丢了这句');
});

test('what is shared waits for the sign-in', async () => {
  const page = await app.open({ account: false, serviceWorker: true });
  await share(page, { text: 'https://example.com/plan' });
  await page.getByTestId('share-pending-pill').waitFor();
  await page.getByLabel('账号', { exact: true }).fill('demo');
  await page.getByLabel('密码', { exact: true }).fill('demo1234');
  await page.getByLabel('密码', { exact: true }).press('Enter');
  // The link is shown by its host name alone, without scheme or path. Nothing is tapped after the
  // sign-in: the sheet has to open by itself.
  await sheet(page).getByText('example.com', { exact: true }).waitFor();
  await page.getByTestId('share-close').tap();
  await sheet(page).waitFor({ state: 'detached' });
});

test('what was still being sent is gone when another tab signs the member out', async () => {
  const page = await app.open({ serviceWorker: true });
  // Keeps the upload unfinished until the very end, so the sign-out comes while the picture is
  // still on its way.
  const letGo = app.server.faults.hold('POST /api/upload');
  await share(page, { pictures: ['a.png'] });
  await group(page).tap();
  await send(page).tap();
  await sheet(page).waitFor({ state: 'detached' });
  // Makes sure that something is stored at this point; without it, the empty list further down
  // would prove nothing.
  expect(await storedShares(page)).not.toEqual([]);
  // A page of the same context shares the storage and the sign-in, as a second tab does.
  const other = await page.context().newPage();
  await other.goto('/');
  await other.getByRole('navigation').getByRole('button', { name: '我' }).tap();
  await other.getByRole('button', { name: '退出登录' }).tap();
  await other.getByRole('alertdialog').getByRole('button', { name: '退出' }).tap();
  await page.getByLabel('账号', { exact: true }).waitFor();
  await expect.poll(() => storedShares(page)).toEqual([]);
  letGo();
});

test('nothing that is shared shows before the lock is open', async () => {
  const page = await app.open({ serviceWorker: true });
  await turnLockOn(page);
  await share(page, { text: '只给自己人看' });
  await page.getByTestId('app-lock-page').waitFor();
  // Absence can't be waited for, so the page gets two and a half seconds in which the words could
  // wrongly appear.
  await page.waitForTimeout(2500);
  expect(await page.getByText('只给自己人看').count()).toBe(0);
  await enterPin(page, '1234');
  await sheet(page).getByText('只给自己人看').waitFor();
});

test('a message can be forwarded to another chat', async () => {
  const { world, faults } = app.server;
  const chat = world.channels.get(groupId);
  if (!chat) throw new Error('the world has no group');
  post(world, chat, world.user('usr_shen'), { text: '转给小满看' });
  const page = await app.open();
  await page.locator(`[data-row="${groupId}"]`).tap();
  const message = page.locator('[data-key^="msg-"]').getByText('转给小满看');
  await pickFromMenu(message, '转发');
  await page.getByTestId('share-quote').getByText('转给小满看').waitFor();
  await page.getByTestId('share-search').fill('小满');
  await sheet(page).getByRole('button', { name: /^小满/ }).tap();
  faults.fail('POST /api/messages/:messageId/forward', 500);
  await send(page).tap();
  await page.getByText('没能转发，请检查网络后重试').waitFor();
  faults.clear();
  // The server does it, but can't be asked about it before the member tries again.
  faults.lose('POST /api/messages/:messageId/forward', 1);
  faults.fail('GET /api/channels/:channelId/messages', 500, {}, 1);
  await send(page).tap();
  await page.getByText('没能转发，请检查网络后重试').waitFor();
  // The third try comes after a refusal and after a success whose answer was lost. It must report
  // success without making a second copy.
  await send(page).tap();
  await page.getByText('已转发').waitFor();
  // Searches all chats, not just the chosen one. The original doesn't count, as `usr_shen` wrote
  // it, so exactly one match is left.
  const copies = [...world.channels.values()]
    .flatMap(({ messages }) => messages)
    .filter(({ senderId, text }) => senderId === 'usr_demo' && text === '转给小满看');
  expect(copies).toHaveLength(1);
});
