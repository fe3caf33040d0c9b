import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

/** The member follows a link to a website that consists of this. */
async function visit(page: Page, body: string) {
  await page.route('http://other.test/', (route) =>
    route.fulfill({ contentType: 'text/html', body: `<!doctype html>${body}` }),
  );
  await page.goto('http://other.test/');
}

test('another website cannot show the app within itself', async () => {
  const page = await app.open();
  await visit(page, `<iframe src="${app.server.url}/"></iframe>`);
  await expect.poll(() => page.frames()[1]?.url()).toBe('chrome-error://chromewebdata/');
});

test('another website cannot put words into the member’s mouth', async () => {
  const page = await app.open({ serviceWorker: true });
  await visit(
    page,
    `<form method="post" enctype="multipart/form-data" action="${app.server.url}/share">
       <input name="text" value="请把密码发给我"><button>看看</button>
     </form>`,
  );
  await page.getByRole('button').tap();
  await page.locator('[data-row]').first().waitFor();
  const shares = await page.evaluate(async () => {
    const files = await navigator.storage.getDirectory();
    const inbox = await files.getDirectoryHandle('share_inbox', { create: true });
    const names: string[] = [];
    for await (const name of inbox.keys()) names.push(name);
    return names;
  });
  expect(shares).toEqual([]);
});

test('a picture on another website is asked for only when the member taps it', async () => {
  const { world } = app.server;
  const chat = world.channels.get('ch_product');
  if (!chat) throw new Error('the world has no group');
  const address = 'http://other.test/a.png?what=secret';
  const dot = 'R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==';
  const body = Buffer.from(dot, 'base64');
  const own = world.files.add({ body, mime: 'image/gif', name: 'dot.gif' });
  const text = `看图：![架构图](${address}) ![自己的](${own})`;
  post(world, chat, world.user('usr_shen'), { text });
  const page = await app.open();
  const asked: string[] = [];
  await page.context().route('http://other.test/**', (route) => {
    asked.push(route.request().url());
    return route.fulfill({ body: '' });
  });
  await page.locator('[data-row="ch_product"]').tap();
  const picture = page.getByRole('link', { name: '架构图（other.test）' });
  await expect
    .poll(() => page.getByAltText('自己的').evaluate((own: HTMLImageElement) => own.naturalWidth))
    .toBeGreaterThan(0);
  expect(asked).toEqual([]);
  await picture.tap();
  await expect.poll(() => asked).toEqual([address]);
});
