import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

async function openFeed(page: Page) {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId('project-row-proj_member').tap();
  await page.getByTestId('project-chip-feed').tap();
  return page.getByTestId(/^pfd-dayhead-/).first();
}

async function openChat(page: Page) {
  await page.locator('[data-row="ch_product"]').tap();
  return page.locator('[data-key^="sep-"]').last();
}

test.each([
  ['chat', openChat],
  ['feed of a project', openFeed],
])('an open %s tells its days anew after midnight', async (_, open) => {
  const page = await app.open({ prepare: (page) => page.clock.install({ time: Date.now() }) });
  const day = await open(page);
  const before = await day.textContent();
  await page.clock.fastForward('24:00:00');
  await expect.poll(() => day.textContent()).not.toBe(before);
});
