import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

/** A page that the archive of the member's agent 阿启 leads to. */
async function openFromArchive(name: '记忆' | '工具', options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('button', { name: 'Agent 档案' }).tap();
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).tap();
  return page;
}

function memories() {
  const memory = app.server.world.memories.get('agent_aqi');
  if (!memory) throw new Error('the world has no such memory');
  return memory.entries;
}

test('an owner reads on, has something forgotten after a failure, and finds their place again', async () => {
  const { faults } = app.server;
  const [newest, ...older] = memories();
  if (!newest) throw new Error('the agent remembers nothing');
  Object.assign(newest, { content: '要忘掉的事', createdAt: Date.now() });
  for (const memory of older) {
    Object.assign(memory, { createdAt: memory.createdAt - 72 * 3600_000 });
  }
  const page = await openFromArchive('记忆');
  const row = page.getByText('要忘掉的事');
  await row.waitFor();

  const forget = async () => {
    // The way without a swipe.
    await page.getByRole('button', { name: '删除这条记忆…' }).first().press('Enter');
    await page.getByRole('button', { name: '删除', exact: true }).last().tap();
  };
  faults.refuseMemory = { code: 'RELAY_TIMEOUT', error: '' };
  await forget();
  await page.getByText('没能删除这条记忆：宿主响应超时').waitFor();
  faults.clear();
  await forget();
  // It was the only one of its day.
  await page.getByText('今天', { exact: true }).waitFor({ state: 'detached' });
  expect(memories()).not.toContain(newest);

  const rows = page.getByRole('button', { name: '删除这条记忆…' });
  const loaded = await rows.count();
  await page.getByText('加载更多…').scrollIntoViewIfNeeded();
  await expect.poll(() => rows.count()).toBeGreaterThan(loaded);
  const last = rows.nth(loaded - 1);
  const place = (await last.boundingBox())?.y;
  await page.getByRole('button', { name: '治理记录' }).tap();
  await page
    .getByText(/^空闲整理/)
    .first()
    .waitFor();
  await page.getByRole('button', { name: '记忆', exact: true }).tap();
  expect((await last.boundingBox())?.y).toBeCloseTo(place ?? 0, 0);
});

test('what an agent knows about one person; a host that is gone says so and can be asked again', async () => {
  const { faults } = app.server;
  faults.refuseMemory = { code: 'AGENT_OFFLINE', error: '' };
  const page = await openFromArchive('记忆', { device: 'pad' });
  await page.getByText('该 Agent 已离线').waitFor();
  faults.clear();
  await page.getByRole('button', { name: '重试', exact: true }).tap();
  await page.getByRole('button', { name: '林见', exact: true }).last().tap();
  await page.getByText('测试环境每天凌晨两点重启').first().waitFor({ state: 'detached' });
  expect(await page.getByText(/关于 林见/).count()).toBeGreaterThan(5);
});

test('a tool is only allowed after a warning, and goes with the one it needs', async () => {
  const { world } = app.server;
  const page = await openFromArchive('工具');
  const manage = page.getByRole('switch', { name: 'Agent 管理' });
  await manage.tap();
  await page.getByText('开启「Agent 管理」？').waitFor();
  await page.getByRole('button', { name: '取消' }).tap();
  await manage.tap();
  await page.getByRole('button', { name: '开启', exact: true }).tap();
  await page.getByText('已开启「Agent 管理」').waitFor();
  await page.getByRole('switch', { name: '浏览器自动化' }).tap();
  await page.getByText('已关闭「浏览器自动化」，「连接我的 Chrome」已一并关闭').waitFor();
  const { allowedTools } = world.agent('agent_aqi');
  expect(allowedTools).toContain('agent_manage');
  expect(allowedTools).not.toContain('playwright_cdp');
});
