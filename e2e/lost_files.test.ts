import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

const tab = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name: new RegExp(`^${name}`) });

/** Loses the first request for each of the app's files. `page.route` would keep the browser from caching them. */
async function loseEachOnce(page: Page): Promise<ReadonlySet<string>> {
  const lost = new Set<string>();
  const devtools = await page.context().newCDPSession(page);
  devtools.on('Fetch.requestPaused', async ({ requestId, request: { url } }) => {
    const isFirst = !lost.has(url);
    lost.add(url);
    await (isFirst
      ? devtools.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' })
      : devtools.send('Fetch.continueRequest', { requestId }));
  });
  await devtools.send('Fetch.enable', { patterns: [{ urlPattern: '*/assets/*' }] });
  return lost;
}

test('a first start that loses each file once is whole', async () => {
  const { world } = app.server;
  let lost: ReadonlySet<string> = new Set();
  const page = await app.open({
    prepare: async (page) => {
      lost = await loseEachOnce(page);
    },
  });
  const chat = world.channel('ch_product', 'usr_demo');
  const row = page.locator(`[data-row="${chat.id}"]`);
  await row.waitFor();
  post(world, chat, world.user('usr_demo2'), { text: '听得到吗？' });
  await row.getByText('听得到吗？').waitFor();
  await row.tap();
  await page.getByPlaceholder('发消息…').fill('听得到');
  await page.getByRole('button', { name: '发送' }).tap();
  await expect.poll(() => chat.messages.some(({ text }) => text === '听得到')).toBe(true);
  await page.goBack();
  await tab(page, '项目').tap();
  await page
    .getByTestId(/^project-row-/)
    .first()
    .waitFor();
  await tab(page, '通讯录').tap();
  await page.getByTestId('org-org_yunshan').waitFor();
  expect(lost.size).toBeGreaterThan(100);
});

test('a start that fails says so, and comes as soon as it can', async () => {
  const script = '**/assets/index-*.js';
  const page = await app.open({ prepare: (page) => page.route(script, (route) => route.abort()) });
  await page.getByRole('link', { name: '重试' }).waitFor();
  await page.unroute(script);
  await page.locator('[data-row]').first().waitFor();
});

test('a first file that came in half is not run, but fetched anew', async () => {
  const page = await app.open({
    prepare: (page) =>
      page.route(
        '**/assets/index-*.js',
        async (route) => {
          const whole = await (await route.fetch()).text();
          const body = whole.slice(0, whole.length / 2);
          await route.fulfill({ contentType: 'text/javascript', body });
        },
        { times: 1 },
      ),
  });
  await page.locator('[data-row]').first().waitFor();
});

test('a first file that breaks off twice on its way is fetched once more', async () => {
  const line = createServer((_request, response) => {
    response.writeHead(200, { 'content-type': 'text/javascript', 'content-length': 100 });
    response.write('half', () => response.destroy());
  }).listen(0);
  onTestFinished(() => void line.close());
  const { port } = line.address() as AddressInfo;
  const url = `http://localhost:${port}/`;
  const page = await app.open({
    prepare: (page) =>
      page.route('**/assets/index-*.js', (route) => route.continue({ url }), { times: 2 }),
  });
  await page.locator('[data-row]').first().waitFor();
});

test('a browser that is too old is told so, and does not begin', async () => {
  const page = await app.open({
    prepare: (page) =>
      page.addInitScript(() => Reflect.deleteProperty(Array.prototype, 'toSorted')),
  });
  await page.getByText('浏览器版本过低，请更新浏览器或系统后再打开').waitFor();
  await page.waitForLoadState();
  expect(await page.locator('[data-row]').count()).toBe(0);
});
