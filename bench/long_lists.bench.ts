/*
 * Fills the server's world with long lists, leads a fresh page through them five times along one
 * fixed path, and prints the median cost of each named tap. Costs gather in one map shared by all
 * runs, and the names must therefore be the same in each run. Every step of the path relies on the
 * one before: going back or closing a sheet restores the screen on which the next tap finds its
 * target.
 */
import type { Locator, Page } from 'playwright';
import { newTask } from '../server/projects/task_changes';
import type { RunningServer } from '../server/start_server';
import { Channel } from '../server/world/channel';
import { raiseDecisions } from '../server/world/decisions';
import { post } from '../server/world/posting';
import { withBenchApp } from './support/bench_app';
import { type Cost, costOf, medianOf } from './support/main_thread';

/*
 * Tabs, and pages with long lists, each opened twice on a processor slowed to that of a phone: what the main thread
 * works, and its longest task, for which a tap would have to wait.
 */

const me = 'usr_demo';
const groupId = 'ch_product';
const crowdId = 'bench_crowd';
const agentChatId = 'ch_usr_demo_agent_aqi';
const projectId = 'proj_member';
const orgId = 'org_yunshan';
const runs = 5;

/**
 * From the name of a tap to its costs, one per run. A Map keeps the order of insertion, so the
 * table is printed in the order of the path.
 */
const costs = new Map<string, Cost[]>();

await withBenchApp(async ({ server, openSignedIn }) => {
  fillWorld(server);
  for (let run = 0; run < runs; run++) {
    const page = await openSignedIn();
    await page.goto('/');
    await page.locator('[data-row]').first().waitFor();
    // The code of the other screens is loaded ahead.
    await page.waitForTimeout(5000);
    await openAll(page);
    await page.context().close();
  }
});
for (const [name, all] of costs) {
  const { work, longestTask } = medianOf(all);
  console.log(
    `${name.padEnd(28)} ${work.toFixed(0)} ms; longest task ${longestTask.toFixed(0)} ms`,
  );
}

async function openAll(page: Page): Promise<void> {
  // The pass is part of the name, so first and repeated openings get medians of their own.
  for (const time of ['first', 'again']) {
    for (const name of ['通讯录', '项目', '我', '消息']) {
      await tap(page, tab(page, name), `tab ${name}, ${time}`);
    }
  }
  await openTwice(page, '通讯录', page.getByTestId(`org-${orgId}`), 'an organisation');
  const project = page.getByTestId(`project-row-${projectId}`);
  await openTwice(page, '项目', project, 'a project, 500 tasks');
  // openTwice has gone back to the list of projects, so the project is opened once more,
  // unmeasured, to reach its tasks.
  await project.tap();
  for (const time of ['first', 'again']) {
    await tap(page, page.getByTestId('task-seg-list'), `its tasks in a list, ${time}`);
    // Back to the board without measuring, so that the next round has a switch to the list to
    // measure.
    await page.getByTestId('task-seg-board').tap();
  }
  await page.goBack();
  await tab(page, '消息').tap();
  await page.locator(`[data-row="${groupId}"]`).tap();
  const decisions = page.getByRole('button', { name: /件等你定，点开处理/ });
  for (const time of ['first', 'again']) {
    await tap(page, decisions, `100 decisions, ${time}`);
    await page.getByTestId('decision-close').tap();
  }
  await page.goBack();
  await page.locator(`[data-row="${agentChatId}"]`).tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('button', { name: 'Agent 档案' }).tap();
  for (const time of ['first', 'again']) {
    await tap(page, page.getByRole('button', { name: /^记忆/ }), `500 memories, ${time}`);
    await page.goBack();
  }
  // Three screens lie above the list here, and each step back leaves one; the names only say
  // which.
  for (const _ of ['archive', 'details', 'chat']) await page.goBack();
  await page.locator(`[data-row="${crowdId}"]`).tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  const members = page.getByRole('button', { name: '查看全部' });
  for (const time of ['first', 'again']) {
    await tap(page, members, `members of a large chat, ${time}`);
    await page.goBack();
  }
}

function tab(page: Page, name: string): Locator {
  // Only the start of the label has to match, so a tab is still found when its label goes on after
  // the name.
  return page.getByRole('button', { name: new RegExp(`^${name}`) }).first();
}

async function openTwice(page: Page, tabName: string, row: Locator, name: string): Promise<void> {
  await tab(page, tabName).tap();
  for (const time of ['first', 'again']) {
    await tap(page, row, `${name}, ${time}`);
    await page.goBack();
  }
}

/** Notes what a tap costs. Nothing is asked of the page meanwhile: it would count. */
async function tap(page: Page, on: Locator, name: string): Promise<void> {
  // Scrolling and settling come before the box is read: otherwise they would be counted, and the
  // tap could land beside a target that still moves.
  await on.scrollIntoViewIfNeeded();
  await page.waitForTimeout(1500);
  const box = await on.boundingBox();
  if (!box) throw new Error(`${name}: there is nothing to tap`);
  // The touch goes to the coordinates read before, and the wait runs in Node, so the page only
  // does the work of opening.
  const cost = await costOf(page, async () => {
    await page.touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2);
    await new Promise((resolve) => setTimeout(resolve, 2500));
  });
  costs.set(name, [...(costs.get(name) ?? []), cost]);
}

function fillWorld({ world }: RunningServer): void {
  const agent = world.user('agent_aqi');
  const everybody = [...world.users.keys()];
  const group = world.channel(groupId, me);
  // Each message carries one decision with two options for the member, which makes the 100 that
  // openAll opens.
  for (let i = 0; i < 100; i++) {
    const message = post(world, group, agent, { text: `第 ${i} 件事要你定` });
    const options = ['先做新的', '先把旧的改完'];
    raiseDecisions(world, message, me, [{ ask: `第 ${i} 件：先做哪一个？`, options }]);
  }
  const memories = world.memories.get(agent.id)?.entries ?? [];
  // Tops up to 500: with 3 entries there, 497 are added. The tasks below are 500 on top of those
  // the project has.
  for (let i = memories.length; i < 500; i++) {
    memories.push({ id: `bench_${i}`, content: `第 ${i} 件要记住的事`, createdAt: Date.now() });
  }
  const crowd = new Channel(crowdId, 'group', '很大的群', me, Date.now());
  // Everybody joins, so this chat's member list is as long as the world's list of users.
  for (const id of everybody) crowd.join(id);
  crowd.append(`${crowdId}_m`, agent, { text: '大家好' }, Date.now());
  world.channels.set(crowd.id, crowd);
  const org = world.orgs.get(orgId);
  for (const id of everybody) {
    // Who is in the organisation already keeps the role they have.
    if (!org?.members.has(id)) org?.members.set(id, { role: 'member' });
  }
  for (let i = 0; i < 500; i++) {
    newTask(world, { projectId, title: `第 ${i} 张单`, content: '', creatorId: me });
  }
}
