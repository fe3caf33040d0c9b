import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { devices, journeyApp } from './support/journey_app';
import { addKeyboard, raiseKeyboard } from './support/on_screen_keyboard';

const app = journeyApp();
const keyboard = 200;

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

async function lowerEdge(part: Locator): Promise<number> {
  const { y = 0, height = Number.NaN } = (await part.boundingBox()) ?? {};
  return y + height;
}

/** What the member searches for stands above the keyboard, and so does that there is nothing. */
async function search(page: Page, field: Locator, words: string, found: Locator): Promise<void> {
  await field.tap();
  await raiseKeyboard(page, keyboard);
  await field.fill(words);
  await expect.poll(() => lowerEdge(found)).toBeLessThanOrEqual(390 - keyboard);
}

test('a phone on its side shows what a search finds, above its keyboard', async () => {
  const page = await app.open({
    device: 'phoneLandscape',
    prepare: addKeyboard,
    reducedMotion: true,
  });
  await button(page, '搜索').tap();
  const nothing = page.getByText('没有找到「无人」相关结果');
  await search(page, page.getByRole('textbox', { name: '搜索' }), '无人', nothing);

  await page.goto('/');
  await page.locator('[data-row="ch_product"]').tap();
  await button(page, '查找聊天记录').tap();
  await button(page, /^成员$/).tap();
  const member = page.getByTestId('chat-search-member-input');
  await search(page, member, '许', button(page, '许诺').last());

  await page.goto('/');
  await button(page, /^项目/).tap();
  await page.getByTestId('project-row-proj_member').tap();
  await page.getByTestId('project-chip-members').tap();
  await page.getByTestId('pj-mb-add').tap();
  const person = page.getByRole('checkbox', { name: /^许/ }).first();
  await search(page, page.getByTestId('pj-add-search'), '许', person);
});

test('a phone on its side keeps a long answer and its button above the keyboard', async () => {
  const page = await app.open({ device: 'phoneLandscape', prepare: addKeyboard });
  await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
  await button(page, '2 件等你定，点开处理').tap();
  const answer = page.getByTestId('decision-input');
  await answer.tap();
  await raiseKeyboard(page, keyboard);
  await answer.fill('一行\n'.repeat(8));
  for (const part of [answer, page.getByTestId('decision-send')]) {
    await expect.poll(() => lowerEdge(part)).toBeLessThanOrEqual(390 - keyboard);
  }
});

test('a tablet stays one while its keyboard makes the page lower, but not when its window is divided', async () => {
  const page = await app.open({ device: 'pad' });
  const row = page.locator('[data-row="ch_product"]');
  const field = page.getByPlaceholder('发消息…');
  await row.tap();
  await field.tap();
  await page.keyboard.type('写到');
  await page.setViewportSize({ width: 1024, height: 400 });
  await page.waitForTimeout(500);
  await page.keyboard.type('一半');
  expect(await field.inputValue()).toBe('写到一半');
  expect(await row.isVisible()).toBe(true);

  // The page gets its height back only after the field was left.
  await field.blur();
  await page.waitForTimeout(300);
  expect(await row.isVisible()).toBe(true);
  await page.setViewportSize(devices.pad);
  await field.tap();
  await page.setViewportSize({ width: 1024, height: 400 });
  await field.blur();
  await row.waitFor({ state: 'hidden' });
});
