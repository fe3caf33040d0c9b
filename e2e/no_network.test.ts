import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name, exact: true });

test('the app starts without a network, and opens a screen that was never open before', async () => {
  const files = await readdir(join(inject('appDir'), 'assets'));
  const neverOpen = files.find((file) => file.startsWith('app_lock_settings_page'));
  // Must not be kept in place of the file.
  app.server.faults.answerPage(`/assets/${neverOpen}`, '<p>维护中</p>', 1);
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

test('a start page that does not come whole, with what it begins with, comes from the device', async () => {
  const page = await app.open({ serviceWorker: true });
  const { faults } = app.server;
  const newer = (await (await fetch(app.server.url)).text()).replace('<html', '<html data-newer');
  const start = async () => {
    await page.goto('/');
    await page.locator('[data-row]').first().waitFor();
    return page.evaluate(() => 'newer' in document.documentElement.dataset);
  };
  const file = /assets\/index-[\w-]+\.js/;
  const troubles = [
    () => void faults.stall('GET /*'),
    () => faults.answerPage('/', newer.replace(file, 'assets/lost.js')),
    () => {
      faults.answerPage('/', newer.replace(file, 'assets/late.js'));
      faults.stall('/assets/late.js');
    },
    () => faults.answerPage('/', newer.slice(0, newer.length / 2)),
    () => faults.answerPage('/', newer, 1, 403),
    () => faults.answerPage('/', '<p>维护中</p>'),
  ];
  for (const [i, cause] of troubles.entries()) {
    cause();
    expect([i, await start()]).toEqual([i, false]);
    faults.clear();
  }
  faults.answerPage('/', newer);
  // A busy machine may need a second try to be in time.
  await expect.poll(start, { timeout: 60_000 }).toBe(true);
});

test('a screen whose files are lost in a tunnel comes by itself behind it, and can be left before', async () => {
  let last: Promise<unknown> = Promise.resolve();
  const page = await app.open({
    prepare: (page) => {
      last = page.waitForResponse('**/assets/login_page-*.js');
    },
  });
  await tab(page, '我').tap();
  // What is loaded ahead is there, down to the last.
  await last;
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

test('a screen whose file does not come can be tried again; one that is gone needs a new start', async () => {
  const file = '**/assets/chat_page-*.js';
  const page = await app.open({ prepare: (page) => page.route(file, (route) => route.abort()) });
  const row = page.locator('[data-row="ch_product"]');
  const again = page.getByRole('button', { name: '重试', exact: true });
  await row.tap();
  await again.waitFor();
  // As after an update, when the server has the files of the new version alone.
  await page.route(file, (route) => route.fulfill({ status: 404 }));
  await Promise.all([page.waitForEvent('load'), again.tap()]);
  await row.tap();
  await again.waitFor();
  await page.unroute(file);
  await page.evaluate(() => Object.assign(window, { sameStart: true }));
  await again.tap();
  await page.getByPlaceholder('发消息…').waitFor();
  expect(await page.evaluate(() => 'sameStart' in window)).toBe(true);
});
