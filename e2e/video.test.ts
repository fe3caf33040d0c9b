import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Message } from '../server/world/message';
import { post, recall } from '../server/world/posting';
import { journeyApp, type OpenOptions } from './support/journey_app';
import { setTextSize } from './support/set_text_size';

const app = journeyApp();

function group() {
  const chat = app.server.world.channels.get('ch_product');
  const sent = chat?.messages.find(({ media }) => media?.mime?.startsWith('video/'));
  if (!chat || !sent) throw new Error('the world has no such group, or no video in it');
  return { chat, sent, sender: app.server.world.user(sent.senderId) };
}

/** Opens the group with a video as its newest message. */
async function openVideo(options?: OpenOptions): Promise<{ page: Page; message: Message }> {
  const { chat, sent, sender } = group();
  const { msgType, media } = sent;
  const message = post(app.server.world, chat, sender, { text: '', msgType, media });
  const page = await app.open(options);
  await page.locator(`[data-row="${chat.id}"]`).tap();
  await page.locator(`[data-key="msg-${message.id}"]`).getByTestId('video-play').waitFor();
  return { page, message };
}

/** The controls leave a playing video to itself, perhaps before a slow machine gets to them; keys reach them still. */
const press = (page: Page, control: string) => page.getByTestId(control).press('Enter');

const tapPlay = (page: Page) => page.getByRole('button', { name: '播放视频' }).last().tap();

test('a video plays on without a break from its card to the whole screen and back', async () => {
  const { page, message } = await openVideo();
  await tapPlay(page);
  await page.getByTestId('video-fs').waitFor();
  const video = await page.evaluateHandle(() => {
    const element = document.querySelector('video');
    if (!element) throw new Error('nothing plays');
    // It is short, and the machine may be slow.
    element.playbackRate = 0.1;
    element.addEventListener('pause', () => {
      element.dataset.paused = '';
    });
    return element;
  });
  const width = () =>
    video.evaluate((element) => Math.round(element.getBoundingClientRect().width));
  const hasPaused = () => video.evaluate((element) => element.dataset.paused !== undefined);
  expect(await width()).toBe(240);

  await press(page, 'video-fs');
  await expect.poll(width).toBe(390);
  await page.goBack();
  await page.getByTestId('video-fs-close').waitFor({ state: 'detached' });
  await expect.poll(width).toBe(240);
  await press(page, 'video-fs');
  await expect.poll(width).toBe(390);
  expect(await hasPaused()).toBe(false);

  // The sender takes the message back, and still the member can see the video to its end.
  const { chat, sender } = group();
  recall(app.server.world, chat, message, sender);
  await page.getByText(`${sender.name} 撤回了一条消息`).waitFor({ state: 'attached' });
  expect(await hasPaused()).toBe(false);
  await press(page, 'video-fs-close');
  await expect
    .poll(() => video.evaluate(({ isConnected, src }) => [isConnected, src]))
    .toEqual([false, '']);
});

test('a video that cannot be had says so, and can be tried again; a tap leads to any place in it', async () => {
  const { page } = await openVideo();
  app.server.faults.fail('/uploads/*', 500);
  await tapPlay(page);
  await page.getByText('视频播放失败').waitFor();
  app.server.faults.clear();
  await tapPlay(page);
  await page.getByTestId('video-bar').waitFor();

  // Else the controls may be gone before the machine gets to them.
  await page.evaluate(() => document.querySelector('video')?.pause());
  await page.getByRole('slider', { name: '播放进度' }).tap();
  await page.getByText('0:04 / 0:08').waitFor();
  expect(await page.evaluate(() => document.querySelector('video')?.currentTime)).toBeCloseTo(4, 0);
});

test('the first tap plays a video, though the ticket for it is still on its way', async () => {
  let letGo = () => {};
  const prepare = () => {
    letGo = app.server.faults.stall('GET /api/auth/media-ticket');
  };
  const { page } = await openVideo({ prepare });
  await tapPlay(page);
  // A player that had gone without it would have failed by now.
  await page.waitForTimeout(500);
  letGo();
  await page.getByTestId('video-bar').waitFor();
});

test('with text twice as large, a video can still be wound and shown on the whole screen', async () => {
  const { page } = await openVideo();
  await page.setViewportSize({ width: 360, height: 780 });
  await setTextSize(page, 2);
  await tapPlay(page);
  await page.getByTestId('video-fs').waitFor();
  // Then its controls stay.
  await page.evaluate(() => document.querySelector('video')?.pause());
  expect((await page.getByTestId('video-scrub').boundingBox())?.width).toBeGreaterThan(30);
  await page.getByTestId('video-fs').tap();
  await page.getByTestId('video-fs-close').waitFor();
});
