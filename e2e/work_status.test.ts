import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';

// Slow enough to be watched, and stopped.
const app = journeyApp({ pace: 1 });
const chatId = 'ch_usr_demo_agent_aqi';

function ask(text: string): void {
  const { world } = app.server;
  const chat = world.channels.get(chatId);
  if (chat) post(world, chat, world.user('usr_demo'), { text });
}

async function openWork(page: Page): Promise<void> {
  await page.locator(`[data-row="${chatId}"]`).tap();
  await page.getByRole('button', { name: '工作状态' }).tap();
}

const isWorking = () =>
  app.server.world.sessions.some(
    ({ channelId, state }) => channelId === chatId && state === 'executing',
  );

test('an agent is watched at work, and stopped', async () => {
  const page = await app.open();
  await openWork(page);
  await page.getByText('当前会话没有进行中的工作').waitFor();

  ask('做一次巡检');
  const tool = page.getByRole('button', { name: /执行命令/ }).first();
  await tool.tap();
  await page.getByText('参数：ssh monitor-02 uptime').first().waitFor();
  await page.getByRole('button', { name: '停止工作会话…' }).tap();
  await page.getByRole('alertdialog').getByRole('button', { name: '停止' }).tap();
  await page.getByText('已发送停止：执行中轮次中断，该频道排队投递清空').waitFor();
  await page.getByText('已停止', { exact: true }).waitFor();
  expect(isWorking()).toBe(false);

  // The next turn shows from its beginning.
  ask('用表格发我');
  await page.getByText('“林见：用表格发我”').waitFor();
  await page.getByText('数据汇总.csv').waitFor();
  const saved = page.waitForEvent('download');
  await page.getByRole('button', { name: '下载' }).tap();
  expect((await saved).suggestedFilename()).toBe('数据汇总.csv');
  await page.getByRole('button', { name: '返回' }).tap();
  await page.getByPlaceholder('发消息…').waitFor();
});

test('on a tablet the work is beside the chat, and goes on when the connection was lost', async () => {
  const page = await app.open({ device: 'pad' });
  await openWork(page);
  const work = { agentId: 'agent_aqi', channelId: chatId };
  await expect.poll(() => app.server.watches.isWatched(work)).toBe(true);
  ask('再做一次巡检');
  const first = page.getByText('记忆读写').first();
  await first.waitFor();
  app.server.faults.dropSockets();
  // What the new watch tells takes the place of the old rows.
  await first.waitFor({ state: 'detached' });
  await page.getByText('进行中轮次').waitFor();
  await page.getByRole('button', { name: 'work-drawer' }).tap({ position: { x: 300, y: 300 } });
  await page.getByText('工作状态', { exact: true }).waitFor({ state: 'detached' });
});
