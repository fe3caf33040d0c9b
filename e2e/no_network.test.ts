import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name, exact: true });

test('the app starts without a network, and opens a screen that was never open before', async () => {
  const page = await app.open({ serviceWorker: true });
  await page.context().setOffline(true);
  await page.goto('/');
  await tab(page, '我').tap();
  await page.getByTestId('me-row-app-lock').tap();
  await page.getByRole('heading', { name: '应用锁' }).waitFor();
  const kept = await page.evaluate(async () => {
    const names = await caches.keys();
    const files = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()));
    return files.flat().map(({ url }) => new URL(url).pathname);
  });
  expect(kept.filter((path) => path !== '/' && !path.startsWith('/assets/'))).toEqual([]);
});

test('a start page that the server is slow to send comes from the device', async () => {
  const page = await app.open({ serviceWorker: true });
  app.server.faults.delay('GET /*', 60_000);
  await page.goto('/');
  await page.locator('[data-row]').first().waitFor();
});

test('a screen whose files are lost in a tunnel comes by itself behind it, and can be left before', async () => {
  const page = await app.open();
  await tab(page, '我').tap();
  // What is loaded ahead is there, down to the last.
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => name.includes('/login_page')),
  );
  await page.waitForLoadState('networkidle');
  await page.context().setOffline(true);
  await page.evaluate(() => Object.assign(window, { sameStart: true }));
  const back = page.getByRole('button', { name: '返回' });
  for (const visit of ['first', 'second']) {
    await page.getByTestId('me-row-app-lock').tap();
    await page.getByText('加载失败').waitFor();
    if (visit === 'second') break;
    await back.tap();
    await back.waitFor({ state: 'detached' });
  }
  await page.getByRole('button', { name: '重试', exact: true }).tap();
  await page.getByText('加载失败').waitFor();
  await page.context().setOffline(false);
  await page.getByRole('heading', { name: '应用锁' }).waitFor();
  expect(await page.evaluate(() => 'sameStart' in window)).toBe(true);
});

test('a screen whose file was lost on the way comes with a new start, by trying again', async () => {
  const lost = '**/assets/chat_page-*.js';
  const page = await app.open({ prepare: (page) => page.route(lost, (route) => route.abort()) });
  const row = page.locator('[data-row="ch_product"]');
  await row.tap();
  const again = page.getByRole('button', { name: '重试', exact: true });
  await again.waitFor();
  await page.unroute(lost);
  await Promise.all([page.waitForEvent('load'), again.tap()]);
  await row.tap();
  await page.getByPlaceholder('发消息…').waitFor();
});
