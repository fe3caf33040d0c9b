import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

// An answer takes some seconds.
const app = journeyApp({ pace: 0.5 });
const chatId = 'ch_usr_demo_agent_aqi';

const chat = () => app.server.world.channels.get(chatId) ?? expect.fail();
const answer = () => chat().messages.findLast(({ senderId }) => senderId === 'agent_aqi');
const words = (page: Page) => page.locator(`[data-key="msg-${answer()?.id}"]`).innerText();

test('an answer is whole on a late link, for who opens the chat meanwhile and who loses the link', async () => {
  const { faults, world } = app.server;
  const [there, opens] = await Promise.all([app.open(), app.open()]);
  await there.locator(`[data-row="${chatId}"]`).tap();
  await there.getByPlaceholder('发消息…').waitFor();
  faults.linkDelayMs = 800;
  post(world, chat(), world.user('usr_demo'), { text: '写段代码' });
  const isAt = (part: string) =>
    expect.poll(() => answer()?.text, { interval: 10 }).toContain(part);
  await isAt('interface RetryOptions');
  await opens.locator(`[data-row="${chatId}"]`).tap();
  await isAt('async function');
  faults.dropSockets();
  await expect.poll(() => answer()?.status, { timeout: 20_000 }).toBe('done');
  const whole = await app.open();
  await whole.locator(`[data-row="${chatId}"]`).tap();
  const expected = await words(whole);
  expect(expected).toContain('interface RetryOptions');
  for (const page of [there, opens]) await expect.poll(() => words(page)).toBe(expected);
});
