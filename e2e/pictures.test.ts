import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { devices, journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();

interface Point {
  readonly x: number;
  readonly y: number;
}

function group(): Channel {
  const chat = app.server.world.channels.get('ch_product');
  if (!chat) throw new Error('the world has no such group');
  return chat;
}

/** Somebody sends the file to the group. */
function receive(name: string, mime: string, body: string): void {
  const { world } = app.server;
  const chat = group();
  const sender = [...chat.members.keys()].find((id) => id !== 'usr_demo') ?? '';
  const content = Buffer.from(body);
  const url = world.files.add({ body: content, mime, name });
  const media = { url, name, size: content.length, mime };
  post(world, chat, world.user(sender), { msgType: 'file', text: '', media });
}

/** Real fingers, each on its way along a line in equal steps. */
async function move(page: Page, ...ways: readonly (readonly [from: Point, to: Point])[]) {
  const devtools = await page.context().newCDPSession(page);
  const steps = 12;
  const at = (step: number) =>
    ways.map(([from, to], id) => ({
      x: from.x + ((to.x - from.x) * step) / steps,
      y: from.y + ((to.y - from.y) * step) / steps,
      id,
    }));
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) });
  for (let step = 1; step <= steps; step++) {
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(step) });
  }
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await devtools.detach();
}

test.each(['phone', 'pad'] as const)(
  'a picture can be looked at closely on a %s',
  async (device) => {
    const page = await app.open({ device });
    const { world } = app.server;
    const chat = group();
    const media = chat.messages.findLast(({ msgType }) => msgType === 'image')?.media;
    if (!media?.w || !media.h) throw new Error('nobody sent a picture');
    post(world, chat, world.user('usr_demo'), { msgType: 'image', text: '', media });
    await page.locator(`[data-row="${chat.id}"]`).tap();
    const frame = page.getByRole('button', { name: media.name }).last();
    await untilStill(page);
    const before = await frame.boundingBox();

    await frame.tap();
    const { width, height } = devices[device];
    const middle = { x: width / 2, y: height / 2 };
    const fit = Math.min(width / media.w, height / media.h);
    const picture = page.getByTestId('viewer-scale');
    const box = async () => {
      const { x = 0, y = 0, width = 0, height = 0 } = (await picture.boundingBox()) ?? {};
      return [x, y, width, height].map(Math.round);
    };
    const whole = [
      (width - media.w * fit) / 2,
      (height - media.h * fit) / 2,
      media.w * fit,
      media.h * fit,
    ].map(Math.round);
    await expect.poll(box).toEqual(whole);

    // Two fingers go apart to twice their distance.
    const side = (x: number) => ({ x: middle.x + x, y: middle.y });
    await move(page, [side(-50), side(-100)], [side(50), side(100)]);
    await expect.poll(async () => (await box())[2]).toBe(Math.round(media.w * fit * 2));
    // Pulled far beyond its edge, it comes back to that.
    await move(page, [side(-100), side(1000)]);
    const edge = Math.max(0, Math.round((width - media.w * fit * 2) / 2));
    await expect.poll(async () => (await box())[0]).toBe(edge);
    for (const _ of [1, 2]) await page.touchscreen.tap(middle.x, middle.y);
    await expect.poll(box).toEqual(whole);

    const down = (y: number) => [middle, { x: middle.x, y: middle.y + y }] as const;
    await move(page, [middle, side(100)]);
    await expect.poll(box).toEqual(whole);
    await move(page, down(200));
    await picture.waitFor({ state: 'detached' });
    expect(await frame.boundingBox()).toEqual(before);
    expect(await frame.locator('img').isVisible()).toBe(true);

    for (const leave of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
      await frame.tap();
      await picture.waitFor();
      await leave();
      await picture.waitFor({ state: 'detached' });
      await frame.waitFor();
    }
  },
);

test('a file is fetched by one tap and opened by the next, a page only as a download', async () => {
  const page = await app.open();
  receive('图标.png', 'image/png', 'a picture');
  receive('周报.html', 'text/html', '<script>alert(1)</script>');
  await page.locator(`[data-row="${group().id}"]`).tap();

  const chat = page.getByTestId('chat-list');
  const report = chat.getByRole('button', { name: '周报.html' });
  await report.tap();
  await report.getByText('已下载').waitFor();
  const downloading = page.waitForEvent('download');
  await report.tap();
  expect((await downloading).suggestedFilename()).toBe('周报.html');
  expect(page.context().pages()).toHaveLength(1);

  const icon = chat.getByRole('button', { name: '图标.png' });
  await icon.tap();
  await icon.getByText('已下载').waitFor();
  const opening = page.waitForEvent('popup');
  await icon.tap();
  await opening;
});
