/*
 * Fills the server's world up to 500 conversations, then prints long main-thread tasks while
 * messages are written straight into that world, and frames while the list scrolls. All steps
 * share one page, so each starts where the last one left it: the chat opened for the third burst
 * is left again before the scrolling, and each way down is followed by one of the same length back
 * up.
 */
import type { Page } from 'playwright';
import type { RunningServer } from '../server/start_server';
import { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { withBenchApp } from './support/bench_app';
import { reportFrames, slowDown } from './support/bench_browser';
import { reportScroll } from './support/list_scroll';
import { costOf } from './support/main_thread';

/*
 * The list of 500 conversations, on a processor slowed to that of a phone: how smooth it stays while it is scrolled
 * and while messages pour in.
 */

const chatCount = 500;

await withBenchApp(async ({ server, openSignedIn }) => {
  addChats(server);
  const page = await openSignedIn();
  await page.goto('/');
  await page.locator('[data-row]').first().waitFor();
  // The live link comes after the first screen.
  await page.waitForTimeout(5000);
  await reportBurst(page, '200 messages at once', async () => {
    // Without a pause the loop never yields, so all 200 are posted in one go. The wait after it is
    // inside the measured function, so that the page's work on them is counted.
    await writeMessages(server, 200, 0);
    await page.waitForTimeout(500);
  });
  // 150 messages, 20 ms apart: about three seconds of writing.
  const burst = () => writeMessages(server, 150, 20);
  await reportBurst(page, '50 messages a second', burst);
  await page.locator('[data-row]').first().tap();
  await page.locator('[data-key^="msg-"]').last().waitFor();
  await reportBurst(page, 'the same under an open chat', burst);
  await page.goBack();

  const devtools = await slowDown(page);
  // 80 for each of 500 chats makes 40,000; negative goes down the list.
  const all = 80 * chatCount;
  await reportScroll(page, devtools, 'down, page by page', -all);
  await reportScroll(page, devtools, 'back up', all);
  await reportScroll(page, devtools, 'down again', -all);
  await reportScroll(page, devtools, 'up again', all);
  await reportFrames(page, 'both together', async () => {
    // Not awaited until the scroll is over, so that both run at the same time.
    const messages = burst();
    await reportScroll(page, devtools, 'scrolling meanwhile', -10_000);
    await messages;
  });
});

/** By the main thread's own time. */
async function reportBurst(page: Page, name: string, write: () => Promise<void>): Promise<void> {
  const { longTasks, longestTask } = await costOf(page, write);
  console.log(`${name}: ${longTasks} tasks over 50 ms, longest ${longestTask.toFixed(0)} ms`);
}

function addChats({ world }: RunningServer): void {
  const me = world.user('usr_demo');
  const people = [...world.users.values()].filter((user) => user.id !== me.id);
  const mine = [...world.channels.values()].filter((channel) => channel.members.has(me.id));
  const now = Date.now();
  // Tops up what the member already has: with 12 chats there, i runs from 12 to 499.
  for (let i = mine.length; i < chatCount; i++) {
    const group = new Channel(`bench_${i}`, 'group', `第 ${i} 个群`, me.id, now - i * 60_000);
    // Chat 203 takes slice(3, 9), six people. Past the end of the list the slice may be empty;
    // then the member writes the first message.
    const members = people.slice(i % 200, (i % 200) + (i % 9) + 1);
    for (const user of [me, ...members]) group.join(user.id);
    group.append(`bench_${i}_m`, members[0] ?? me, { text: '大家好' }, group.createdAt);
    world.channels.set(group.id, group);
  }
}

/** One message each in random chats of the member. */
async function writeMessages(
  { world }: RunningServer,
  count: number,
  pause: number,
): Promise<void> {
  const chats = [...world.channels.values()].filter((channel) => channel.members.has('usr_demo'));
  for (let i = 0; i < count; i++) {
    // Steps of 37 share no factor with 500, so 500 chats would each get one message before any
    // gets a second, in the same order on every run.
    const chat = chats[(i * 37) % chats.length];
    const writer = [...(chat?.members.keys() ?? [])].find((id) => id !== 'usr_demo');
    if (chat && writer) post(world, chat, world.user(writer), { text: `第 ${i} 条消息` });
    if (pause > 0) await new Promise((resolve) => setTimeout(resolve, pause));
  }
}
