import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';
import { startServer } from '../server/start_server';
import { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';

/*
 * The whole app with 500 conversations, against the local server and with the processor slowed four times: how
 * soon the list shows, and how smooth it stays while it is scrolled and while messages pour in.
 */

const chatCount = 500;
const slowdown = 4;

const dist = mkdtempSync(join(tmpdir(), 'chat-list-bench-'));
await build({ logLevel: 'error', build: { outDir: dist, emptyOutDir: true } });
const server = await startServer({ port: 0, pace: 0, life: false, staticDir: dist });
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM_PATH ?? '/usr/bin/chromium',
});
try {
  addChats();
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true });
  // The loader of this file wraps functions in a helper that the page does not know.
  await page.addInitScript('globalThis.__name = (f) => f');
  await signIn(page);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  const scroll = (yDistance: number) =>
    devtools.send('Input.synthesizeScrollGesture', { x: 195, y: 500, yDistance, speed: 4000 });

  await page.reload();
  const firstRow = await page.evaluate(watchFirstRow);
  console.log(`first row after ${firstRow.toFixed(0)} ms`);

  await report(page, 'scroll through all', () => scroll(-80 * chatCount));
  await report(page, '200 messages at once', () => writeMessages(200, 0));
  await report(page, '50 messages a second', () => writeMessages(150, 20));
  await report(page, 'both together', async () => {
    const messages = writeMessages(150, 20);
    await scroll(10_000);
    await messages;
  });
} finally {
  await browser.close();
  await server.close();
  rmSync(dist, { recursive: true });
}

function addChats(): void {
  const { world } = server;
  const me = world.user('u_demo');
  const people = [...world.users.values()].filter((user) => user.id !== me.id);
  const mine = [...world.channels.values()].filter((channel) => channel.members.has(me.id));
  const now = Date.now();
  for (let i = mine.length; i < chatCount; i++) {
    const group = new Channel(`bench_${i}`, 'group', `第 ${i} 个群`, me.id, now - i * 60_000);
    const members = people.slice(i % 200, (i % 200) + (i % 9) + 1);
    for (const user of [me, ...members]) group.join(user.id);
    group.append(`bench_${i}_m`, members[0] ?? me, { text: '大家好' }, group.createdAt);
    world.channels.set(group.id, group);
  }
}

/** One message each in random chats of the member. */
async function writeMessages(count: number, pause: number): Promise<void> {
  const { world } = server;
  const chats = [...world.channels.values()].filter((channel) => channel.members.has('u_demo'));
  for (let i = 0; i < count; i++) {
    const chat = chats[(i * 37) % chats.length];
    const writer = [...(chat?.members.keys() ?? [])].find((id) => id !== 'u_demo');
    if (chat && writer) post(world, chat, world.user(writer), { text: `第 ${i} 条消息` });
    if (pause > 0) await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

async function signIn(page: Page): Promise<void> {
  await page.goto(server.url);
  await page.locator('input').first().fill('demo');
  await page.locator('input[type=password]').fill('demo1234');
  await page.getByRole('button', { name: '登录' }).click();
  await page.locator('[data-row]').first().waitFor();
}

/** Milliseconds from the start of the page. */
function watchFirstRow(): Promise<number> {
  return new Promise((resolve) => {
    const look = () => {
      if (document.querySelector('[data-row]')) resolve(performance.now());
      else requestAnimationFrame(look);
    };
    look();
  });
}

async function report(page: Page, name: string, act: () => Promise<unknown>): Promise<void> {
  await page.evaluate(() => {
    const seen = { frames: [] as number[], tasks: [] as number[], on: true };
    Object.assign(window, { seen });
    new PerformanceObserver((list) => {
      seen.tasks.push(...list.getEntries().map((task) => task.duration));
    }).observe({ type: 'longtask' });
    let last = performance.now();
    const onFrame = (now: number) => {
      seen.frames.push(now - last);
      last = now;
      if (seen.on) requestAnimationFrame(onFrame);
    };
    requestAnimationFrame(onFrame);
  });
  await act();
  await page.waitForTimeout(500);
  const { frames, tasks } = await page.evaluate(() => {
    const { seen } = window as unknown as { seen: Record<'frames' | 'tasks', number[]> };
    Object.assign(seen, { on: false });
    return seen;
  });
  const late = frames.filter((ms) => ms > 25).length;
  console.log(
    `${name}: ${frames.length} frames, ${late} late, longest ${Math.max(...frames).toFixed(0)} ms;`,
    `${tasks.length} tasks over 50 ms, longest ${Math.max(0, ...tasks).toFixed(0)} ms`,
  );
}
