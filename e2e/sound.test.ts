import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

function group(): Channel {
  const chat = app.server.world.channels.get('ch_product');
  if (!chat) throw new Error('the world has no such group');
  return chat;
}

/** Notes what is played: players are not in the page. */
const notePlayers = (page: Page) =>
  page.addInitScript(() => {
    const sounds = new Set<HTMLMediaElement>();
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      sounds.add(this);
      return play.call(this);
    };
    Object.assign(globalThis, { sounds });
  });

/** The seconds at which each player is; "silent" for one that does not play. */
const playing = (page: Page) =>
  page.evaluate(() => {
    const { sounds } = globalThis as unknown as { sounds: Set<HTMLMediaElement> };
    return [...sounds].map(({ paused, currentTime }) =>
      paused ? 'silent' : currentTime > 0 ? 'sounds' : 'begins',
    );
  });

test('a voice message is held, sent and heard, until music takes over, and that falls silent for a video, and when the chat is left', async () => {
  const page = await app.open({ prepare: notePlayers });
  const chat = group();
  const { world } = app.server;
  const film = chat.messages.find(({ media }) => media?.mime?.startsWith('video/'));
  const song = chat.messages.find(({ media }) => media?.mediaMeta?.role === 'music');
  for (const { msgType, media } of [film, song].filter((sent) => sent !== undefined)) {
    post(world, chat, world.user('usr_demo2'), { text: '', msgType, media });
  }
  await page.locator('[data-row="ch_product"]').tap();
  await page.getByRole('button', { name: '切换到语音' }).tap();
  const box = await page.getByText('按住 说话').boundingBox();
  if (!box) throw new Error('there is nothing to hold');
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', up = 0) => {
    const finger = { x: box.x + box.width / 2, y: box.y + box.height / 2 - up };
    const touchPoints = type === 'touchEnd' ? [] : [finger];
    return devtools.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  const count = chat.messages.length;

  await touch('touchStart');
  await page.getByText('松开发送 · 上滑取消').waitFor();
  await touch('touchMove', 120);
  await page.getByTestId('rec-cancel-x').waitFor();
  await touch('touchEnd');
  await page.getByText('按住 说话').waitFor();

  await touch('touchStart');
  await page.getByText('0:01', { exact: true }).waitFor();
  await touch('touchEnd');
  await expect.poll(() => chat.messages.at(-1)?.media?.mime).toBe('audio/mp4');
  expect(chat.messages.length).toBe(count + 1);

  await page.getByRole('button', { name: /^语音/ }).last().tap();
  await expect.poll(() => playing(page)).toEqual(['sounds']);
  await page.getByRole('button', { name: '播放' }).last().tap();
  await expect.poll(() => playing(page)).toEqual(['silent', 'sounds']);
  await page.getByRole('button', { name: '播放视频' }).last().tap();
  await expect.poll(() => playing(page)).toEqual(['silent', 'silent', 'sounds']);
  await page.getByRole('button', { name: '播放', exact: true }).last().tap();
  await expect.poll(() => playing(page)).toEqual(['silent', 'sounds', 'silent']);
  await page.goBack();
  await expect.poll(() => playing(page)).toEqual(['silent', 'silent', 'silent']);
});
