import type { Page } from 'playwright';
import type { RunningServer } from '../server/start_server';
import { post } from '../server/world/posting';
import { sampleAnswer } from '../src/widgets/markdown/sample_answer';
import { type BenchApp, openWithoutApp, withBenchApp } from './support/bench_app';
import { type Cost, compare, costOf, medianOf } from './support/main_thread';

/*
 * One conversation in the whole app, against the local server and on a processor slowed to that of a phone: opening
 * it, scrolling through it, an answer that grows. Beside each stands what the browser needs for the same finished
 * elements when it gets them as plain HTML. All times are those that the main thread worked, so that they hold on a
 * busy machine too. Both pages are tapped, and both have shown the same before: the first time, fonts and words cost
 * the browser about as much again.
 */

const groupId = 'ch_product';
const otherId = 'ch_usr_demo_agent_aqi';
/** An answer comes in so many pieces, so many a second. */
const pieceCount = 150;
const pieceRate = 30;
/** Of what is short: other work on the machine counts for much there. */
const repetitions = 5;

await withBenchApp(async (bench) => {
  for (const count of [500, 2000]) await compareHistory(bench, count, `${count} messages`);
  await compareAnswer(bench);
  const { group, agent } = agentInGroup(bench.server);
  const text = sampleAnswer.repeat(20).slice(0, 13_500);
  post(bench.server.world, group, agent, { text });
  await compareHistory(bench, 500, 'a long answer');
});

async function compareHistory(bench: BenchApp, count: number, name: string): Promise<void> {
  const { server } = bench;
  const data = server.world.channels.get(groupId)?.messages.slice(-count);
  server.faults.answer(`GET /api/channels/${groupId}/messages`, { ok: true, data });
  const app = await openApp(bench);
  // What is measured is the conversation, not the first run of its code.
  await openChat(app, otherId);
  const other = await htmlOf(app);
  await leaveChat(app);
  const opening = await costOf(app, await rowTap(app));
  const opened = await htmlOf(app);

  const plain = await openPlain(app);
  await show(plain, other);
  await show(plain, '');
  const plainOpening = await costOf(plain, await tapThatShows(plain, opened));

  const reopenings: Cost[] = [];
  const plainReopenings: Cost[] = [];
  for (let i = 0; i < repetitions; i++) {
    await show(plain, '');
    plainReopenings.push(await costOf(plain, await tapThatShows(plain, opened)));
    await app.bringToFront();
    await leaveChat(app);
    reopenings.push(await costOf(app, await rowTap(app)));
  }
  const scrolling = await costOf(app, () => scrollUp(app, count));
  const all = await htmlOf(app);
  server.faults.clear();

  await show(plain, all);
  const plainScrolling = await costOf(plain, () => scrollUp(plain, count));
  compare(`opening with ${name}`, opening, plainOpening);
  compare('opening it again', medianOf(reopenings), medianOf(plainReopenings));
  compare('scrolling up through them', scrolling, plainScrolling);
  await app.context().close();
}

async function compareAnswer(bench: BenchApp): Promise<void> {
  const app = await openApp(bench);
  await openChat(app);
  const steps: string[] = [];
  await writeAnswer(bench.server, async (key) => {
    const row = app.locator(`[data-key="${key}"]`);
    steps.push(await row.evaluate((element) => element.innerHTML));
  });
  const growing = await costOf(app, () => writeAnswer(bench.server, () => atPace()));
  const html = await htmlOf(app);

  const plain = await openPlain(app);
  await show(plain, html);
  const plainGrowing = await costOf(plain, () => playSteps(plain, steps));
  compare(`an answer in ${pieceCount} pieces`, growing, plainGrowing);
  await app.context().close();
}

/** An agent writes to the group, piece by piece; `onPiece` gets the key of the message's row. */
async function writeAnswer(
  server: RunningServer,
  onPiece: (rowKey: string) => Promise<void>,
): Promise<void> {
  const { world } = server;
  const { group, agent } = agentInGroup(server);
  const { id: messageId, orderSeq } = post(world, group, agent, { status: 'streaming' });
  for (let seq = 1; seq <= pieceCount; seq++) {
    const text = seq % 10 === 0 ? '。\n\n- **要点**：' : '先看现在的情况，再说';
    const patch = { channelId: groupId, messageId, orderSeq, seq, text, done: seq === pieceCount };
    world.push(group.members.keys(), 'msg.patch', patch);
    await onPiece(`msg-${messageId}`);
  }
}

function agentInGroup({ world }: RunningServer) {
  const group = world.channel(groupId, 'usr_demo');
  const agentId = [...group.members.keys()].find((id) => world.agents.has(id)) ?? 'usr_demo';
  return { group, agent: world.user(agentId) };
}

function atPace(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 1000 / pieceRate));
}

async function openApp({ openSignedIn }: BenchApp): Promise<Page> {
  const page = await openSignedIn();
  await page.goto('/');
  await page.locator(`[data-row="${groupId}"]`).waitFor();
  // The code of the conversation screen is loaded ahead.
  await page.waitForTimeout(4000);
  return page;
}

/** A page without the app, but with its style sheets. */
async function openPlain(app: Page): Promise<Page> {
  const styles = await app
    .locator('link[rel=stylesheet]')
    .evaluateAll((links) => links.map((link) => link.outerHTML).join(''));
  const page = await openWithoutApp(app.context());
  const viewport = '<meta name="viewport" content="width=device-width, initial-scale=1">';
  await page.setContent(`<!doctype html>${viewport}${styles}<body><div id="app"></div>`);
  return page;
}

async function openChat(page: Page, id = groupId): Promise<void> {
  const tap = await rowTap(page, id);
  await tap();
  await page.locator('[data-key^="msg-"]').last().waitFor();
}

async function leaveChat(page: Page): Promise<void> {
  await page.goBack();
  await page.waitForTimeout(1000);
}

/** A tap on the chat's row, and the time until all stands. Nothing else is asked of the page: it would count. */
async function rowTap(page: Page, id = groupId): Promise<() => Promise<void>> {
  const row = await page.locator(`[data-row="${id}"]`).boundingBox();
  return () => tapAndWait(page, (row?.y ?? 0) + 20);
}

/** The same for the page without the app. */
async function tapThatShows(page: Page, html: string): Promise<() => Promise<void>> {
  await page.locator('#app').evaluate((app, html) => {
    const show = () => {
      app.innerHTML = html;
    };
    window.addEventListener('click', show, { once: true });
  }, html);
  return () => tapAndWait(page, 400);
}

async function tapAndWait(page: Page, y: number): Promise<void> {
  await page.touchscreen.tap(195, y);
  await new Promise((resolve) => setTimeout(resolve, 2500));
}

/** The conversation screen as it stands. */
function htmlOf(page: Page): Promise<string> {
  return page
    .getByRole('region')
    .last()
    .evaluate((screen) => screen.outerHTML);
}

async function show(page: Page, html: string): Promise<void> {
  await page.locator('#app').evaluate((app, html) => {
    app.innerHTML = html;
  }, html);
  await page.waitForTimeout(2000);
}

/** Shows the last row as one step after the other. */
async function playSteps(page: Page, steps: readonly string[]): Promise<void> {
  await page.evaluate(
    async ({ steps, pause }) => {
      const row = [...document.querySelectorAll('[data-key]')].at(-1);
      for (const step of steps) {
        if (row) row.innerHTML = step;
        await new Promise((resolve) => setTimeout(resolve, pause));
      }
    },
    { steps, pause: 1000 / pieceRate },
  );
}

async function scrollUp(page: Page, messages: number): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const yDistance = messages * 80;
  await devtools.send('Input.synthesizeScrollGesture', { x: 195, y: 400, yDistance, speed: 8000 });
  await devtools.detach();
}
