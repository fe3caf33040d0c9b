import type { FileChooser, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { devices, journeyApp } from './support/journey_app';
import { pickFromMenu } from './support/pick_from_menu';
import { untilStill } from './support/until_still';

const app = journeyApp();

function group(): Channel {
  const chat = app.server.world.channels.get('ch_product');
  if (!chat) throw new Error('the world has no such group');
  return chat;
}

const fieldOf = (page: Page) => page.getByPlaceholder('发消息…');

async function enter(page: Page, chat: Channel): Promise<void> {
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await fieldOf(page).tap();
}

async function stagePicture(
  page: Page,
  picture: Parameters<FileChooser['setFiles']>[0] = 'public/icons/icon-192.png',
): Promise<void> {
  const picking = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '附件' }).tap();
  await page.getByRole('button', { name: '相册' }).tap();
  await (await picking).setFiles(picture);
  await page.getByRole('button', { name: '移除' }).waitFor();
}

test('what is half written survives a reload and the turn to a tablet, its mention too', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  await page.keyboard.type('明天 @周');
  await page.getByRole('group', { name: '提及' }).getByRole('button', { name: '周宁' }).tap();
  await page.keyboard.type('三点见');
  await page.reload();

  await enter(page, chat);
  const words = '明天 @周宁 三点见';
  await expect.poll(() => fieldOf(page).inputValue()).toBe(words);
  await fieldOf(page).press('End');
  await page.keyboard.type('！');
  await page.setViewportSize(devices.pad);
  // Beside the list, where a phone has no room for it.
  await page.getByText('消息', { exact: true }).first().waitFor();
  await expect.poll(() => fieldOf(page).inputValue()).toBe(`${words}！`);

  await page.getByRole('button', { name: '发送' }).tap();
  await expect.poll(() => chat.messages.at(-1)?.text).toBe(`${words}！`);
  const [zhou] = chat.messages.at(-1)?.mentions ?? [];
  expect(app.server.world.user(zhou ?? '').name).toBe('周宁');
  expect(await fieldOf(page).inputValue()).toBe('');
});

test('whoever is in a large group can be chosen for a mention', async () => {
  const page = await app.open();
  await enter(page, group());
  await page.keyboard.type('@');
  const people = page.getByRole('group', { name: '提及' });
  await people.getByRole('button', { name: '周宁' }).waitFor();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  const last = people.locator('[aria-current]');
  await expect
    .poll(async () => {
      const list = (await people.boundingBox()) ?? expect.unreachable();
      const row = (await last.boundingBox()) ?? expect.unreachable();
      return row.y >= list.y && row.y + row.height <= list.y + list.height;
    })
    .toBe(true);
});

test('a picture and a quote wait with the words until the chat is opened again, through a reload too', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  const { world } = app.server;
  const message = post(world, chat, world.user('usr_demo2'), { text: '哪一张？' });
  await pickFromMenu(page.locator(`[data-key="msg-${message.id}"]`), '引用回复');
  await stagePicture(page);
  await fieldOf(page).fill('这张');

  await page.goBack();
  await enter(page, chat);
  await page.getByRole('button', { name: '移除' }).waitFor();
  await expect.poll(() => page.evaluate(hasStoredFiles)).toBe(true);
  await page.reload();
  await enter(page, chat);
  await page.getByRole('button', { name: '移除' }).waitFor();
  await page.getByRole('button', { name: '发送' }).tap();
  await expect
    .poll(() => chat.messages.at(-1))
    .toMatchObject({ text: '这张', msgType: 'image', replyTo: { id: message.id } });
  await page.getByRole('button', { name: '移除' }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '取消引用' }).waitFor({ state: 'detached' });
});

/** As phones store what was taken upright: on its side, with a mark that tells. Its upper half is red. */
async function uprightPhoto(page: Page) {
  const stored = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(800, 600);
    const pen = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    pen.fillStyle = '#f00';
    pen.fillRect(0, 0, 400, 600);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
    return [...new Uint8Array(await jpeg.arrayBuffer())];
  });
  const mark = 'ffe100224578696600004d4d002a00000008000101120003000000010006000000000000';
  const buffer = Buffer.from([
    ...stored.slice(0, 2),
    ...Buffer.from(mark, 'hex'),
    ...stored.slice(2),
  ]);
  return { name: '竖着拍.jpg', mimeType: 'image/jpeg', buffer };
}

test('a photo taken upright stands upright, above the field and in the chat', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  await stagePicture(page, await uprightPhoto(page));
  // As it is on the screen: for a script, the canvas may hold something else.
  const preview = page.locator('canvas');
  const reds = async () =>
    page.evaluate(
      async (seen) => {
        const picture = await createImageBitmap(new Blob([new Uint8Array(seen)]));
        const { width, height } = picture;
        const pen = new OffscreenCanvas(width, height).getContext('2d');
        pen?.drawImage(picture, 0, 0);
        const redAt = (x: number, y: number) =>
          pen?.getImageData(width * x, height * y, 1, 1).data[0];
        return [redAt(0.8, 0.45), redAt(0.2, 0.55)].map((red = 0) => red > 128);
      },
      [...(await preview.screenshot())],
    );
  await expect.poll(reds).toEqual([true, false]);

  const letGo = app.server.faults.stall('POST /api/upload');
  await page.getByRole('button', { name: '发送' }).tap();
  const photo = page.getByRole('button', { name: '竖着拍.jpg' });
  const shape = async () => {
    const { width = 0, height = 1 } = (await photo.boundingBox()) ?? {};
    return width / height;
  };
  await expect.poll(shape).toBeCloseTo(3 / 4);
  letGo();
  await expect.poll(() => chat.messages.at(-1)?.media).toMatchObject({ w: 600, h: 800 });
  expect(await shape()).toBeCloseTo(3 / 4);
});

test('a picture whose upload a reload cut off can be sent again, with its words', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  const letGo = app.server.faults.stall('POST /api/upload');
  await stagePicture(page);
  await fieldOf(page).fill('新的图标');
  await page.getByRole('button', { name: '发送' }).tap();
  await page.getByTestId('chat-list').getByText('新的图标').waitFor();
  await expect.poll(() => page.evaluate(hasStoredFiles)).toBe(true);
  await page.reload();
  letGo();
  await enter(page, chat);
  await page.getByRole('button', { name: '重新发送' }).tap();
  await expect
    .poll(() => chat.messages.at(-1))
    .toMatchObject({ text: '新的图标', msgType: 'image' });
});

/** In the page: the file of a message is stored as a whole. */
async function hasStoredFiles(): Promise<boolean> {
  const files = await navigator.storage.getDirectory();
  const folder = await files.getDirectoryHandle('unsent_files').catch(() => undefined);
  for await (const entry of folder?.values() ?? []) {
    if (entry instanceof FileSystemFileHandle && (await entry.getFile()).size > 0) return true;
  }
  return false;
}

test('what did not go out says so in the list, through a reconnect and a reload, until it is sent', async () => {
  const page = await app.open();
  const { faults } = app.server;
  const chat = group();
  const row = page.locator(`[data-row="${chat.id}"]`);
  const resend = page.getByRole('button', { name: '重新发送' });
  await enter(page, chat);
  const letGo = faults.stall('POST /api/upload');
  await stagePicture(page);
  await page.getByRole('button', { name: '发送' }).tap();
  await page.goBack();
  faults.fail('POST /api/upload', 500);
  letGo();
  await row.getByText('[发送失败]').waitFor();
  faults.dropSockets();
  faults.refuseSockets = true;
  await enter(page, chat);
  for (const text of ['好', '好']) {
    await fieldOf(page).fill(text);
    await fieldOf(page).press('Enter');
  }
  await expect.poll(() => resend.count(), { timeout: 20_000 }).toBe(3);
  faults.clear();
  await page.reload();

  await row.getByText('[发送失败]').waitFor();
  await enter(page, chat);
  await expect.poll(() => resend.count()).toBe(3);
  expect(await fieldOf(page).inputValue()).toBe('');
  await pickFromMenu(page.getByTestId('chat-list').getByText('好', { exact: true }).last(), '删除');
  for (const left of [2, 1, 0]) {
    await expect.poll(() => resend.count()).toBe(left);
    if (left > 0) await resend.first().tap();
  }
  await expect
    .poll(() => chat.messages.slice(-2).map(({ msgType, text }) => text || msgType))
    .toEqual(['image', '好']);
  await page.goBack();
  await expect.poll(() => row.getByText('[发送失败]').count()).toBe(0);
});

test('the list leads to what did not go out, however much others have written since', async () => {
  const page = await app.open();
  const { faults, world } = app.server;
  const chat = group();
  await enter(page, chat);
  faults.refuseSockets = true;
  faults.dropSockets();
  await fieldOf(page).fill('谁带伞？');
  await fieldOf(page).press('Enter');
  const resend = page.getByRole('button', { name: '重新发送' });
  await resend.waitFor();
  for (let i = 0; i < 120; i++) post(world, chat, world.user('usr_demo2'), { text: `第 ${i} 句` });
  faults.clear();
  await page.reload();
  await page.locator(`[data-row="${chat.id}"]`).getByText('[发送失败]').tap();
  await resend.waitFor();
  await untilStill(page);
  expect((await resend.boundingBox())?.y).toBeGreaterThan(0);
  await resend.tap();
  await expect.poll(() => chat.messages.at(-1)?.text).toBe('谁带伞？');
});

test('what arrived is sent, though its answer was lost with the page', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  app.server.faults.heldKinds.add('msg.new');
  await fieldOf(page).fill('已经到了');
  await page.getByRole('button', { name: '发送' }).tap();
  await expect.poll(() => chat.messages.at(-1)?.text).toBe('已经到了');
  await page.reload();
  app.server.faults.clear();
  await enter(page, chat);
  const copies = page.getByTestId('chat-list').getByText('已经到了');
  await page.locator(`[data-key="msg-${chat.messages.at(-1)?.id}"]`).waitFor();
  expect(await copies.count()).toBe(1);
  expect(await page.getByRole('button', { name: '重新发送' }).count()).toBe(0);
  expect(await fieldOf(page).inputValue()).toBe('');
});

test('a file that the server refuses says why, and is not uploaded again', async () => {
  const page = await app.open();
  await enter(page, group());
  const reason = page.getByText('文件超过 200 MB，没有发出');
  app.server.faults.fail('POST /api/upload', 413, { error: '文件超过 200 MB，没有发出' }, 1);
  await stagePicture(page);
  await page.getByRole('button', { name: '发送' }).tap();
  await reason.waitFor();
  await reason.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '重新发送' }).tap();
  await reason.waitFor();
  expect(await page.getByRole('button', { name: '重新发送' }).count()).toBe(1);
});

test('words about a picture follow it, and go first only when it takes too long', async () => {
  const page = await app.open();
  const chat = group();
  const sent = () => chat.messages.slice(-2).map(({ msgType, text }) => text || msgType);
  const shown = async () => {
    const rows = await page.locator('[data-key^="msg-"]').all();
    const texts = await Promise.all(rows.slice(-2).map((row) => row.innerText()));
    return texts.map((text) => text.match(/看上面|还没到/)?.[0] ?? 'image');
  };
  const sendPictureAnd = async (words: string) => {
    await stagePicture(page);
    await page.getByRole('button', { name: '发送' }).tap();
    await fieldOf(page).fill(words);
    await page.getByRole('button', { name: '发送' }).tap();
  };
  await enter(page, chat);
  let letGo = app.server.faults.stall('POST /api/upload');
  await sendPictureAnd('看上面');
  await expect.poll(shown).toEqual(['image', '看上面']);
  letGo();
  await expect.poll(sent).toEqual(['image', '看上面']);

  app.server.faults.clear();
  letGo = app.server.faults.stall('POST /api/upload');
  await sendPictureAnd('还没到');
  await expect.poll(() => chat.messages.at(-1)?.text, { timeout: 15_000 }).toBe('还没到');
  await expect.poll(shown).toEqual(['还没到', 'image']);
  letGo();
  await expect.poll(sent).toEqual(['还没到', 'image']);
});

test('a quoted answer that the server refuses comes back, and goes out when it may', async () => {
  const page = await app.open();
  const { world, faults } = app.server;
  const chat = group();
  const writer = [...chat.members.keys()].find((id) => id !== 'usr_demo') ?? '';
  const question = post(world, chat, world.user(writer), { text: '导出什么时候能好？' });
  await enter(page, chat);
  const message = page.locator('[data-key^="msg-"]').getByText(question.text);
  await pickFromMenu(message, '引用回复');
  await page.getByRole('button', { name: '取消引用' }).waitFor();

  faults.refuseMessages = { code: 'MESSAGE_SEND_BUSY', reason: '' };
  await fieldOf(page).fill('周五');
  await fieldOf(page).press('Enter');
  await page.getByText('发送太快，这条没有发出，请稍后重发').waitFor();
  expect(await fieldOf(page).inputValue()).toBe('周五');
  faults.clear();
  await page.getByRole('button', { name: '发送' }).tap();
  await expect
    .poll(() => chat.messages.at(-1))
    .toMatchObject({ text: '周五', replyTo: { id: question.id } });
});

test('what is half written in one tab is neither sent nor deleted by another', async () => {
  const page = await app.open();
  const chat = group();
  await enter(page, chat);
  await page.keyboard.type('写了很久的一段话');
  const other = await page.context().newPage();
  await other.goto('/');
  await enter(other, chat);
  await other.keyboard.type('好');
  await other.getByRole('button', { name: '发送' }).tap();
  await expect.poll(() => chat.messages.at(-1)?.text).toBe('好');

  await page.bringToFront();
  await page.reload();
  await enter(page, chat);
  await expect.poll(() => fieldOf(page).inputValue()).toBe('写了很久的一段话');
});
