import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { TestMember } from '../server/test_member';
import { journeyApp, type OpenOptions } from './support/journey_app';

const app = journeyApp();

/** The archive of one of the member's agents, from what their chat leads to. */
async function openArchive(agentId: string, options?: OpenOptions): Promise<Page> {
  const page = await app.open(options);
  await page.locator(`[data-row="ch_usr_demo_${agentId}"]`).tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('button', { name: 'Agent 档案' }).tap();
  await page.getByRole('switch', { name: '在线服务' }).waitFor();
  return page;
}

async function swipeLeft(page: Page, row: Locator): Promise<void> {
  await row.scrollIntoViewIfNeeded();
  const { x = 0, y = 0 } = (await row.boundingBox()) ?? {};
  const devtools = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: object[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: touchPoints as never });
  await send('touchStart', [{ x: x + 250, y: y + 8 }]);
  for (let moved = 10; moved <= 120; moved += 10) {
    await send('touchMove', [{ x: x + 250 - moved, y: y + 8 }]);
  }
  // Lifted in full flight, the browser would take the next tap only for one that stops the flight.
  await page.waitForTimeout(150);
  await send('touchEnd', []);
}

test('an owner switches the agent off, after a failure, and moves it to another device', async () => {
  const { faults, world } = app.server;
  const page = await openArchive('agent_aqi', { device: 'pad' });
  const service = page.getByRole('switch', { name: '在线服务' });
  faults.fail('PATCH /api/agents/:agentId', 500, { error: '服务器开小差了' }, 1);
  await service.tap();
  await page.getByText('服务器开小差了').waitFor();
  expect(await service.getAttribute('aria-checked')).toBe('true');
  await service.tap();
  await page.getByText('在线服务已停用，Agent 下线休息').waitFor();
  await page.getByText('已停用', { exact: true }).waitFor();

  await page.getByRole('button', { name: /^宿主设备/ }).tap();
  await page.getByRole('button', { name: /^林见的笔记本/ }).tap();
  await page.getByText('把「阿启」的宿主改绑到「林见的笔记本」？').waitFor();
  await page.getByRole('button', { name: '改绑' }).tap();
  await page.getByText('宿主已改绑到「林见的笔记本」').waitFor();
  const { hostingEnabled, hostDeviceId } = world.agent('agent_aqi');
  expect([hostingEnabled, hostDeviceId]).toEqual([false, 'dev_laptop']);
});

test('a tool that the owner has forbidden stays forbidden when an older answer comes late', async () => {
  const { faults, world } = app.server;
  world.agent('agent_aqi').hostingEnabled = true;
  const page = await openArchive('agent_aqi');
  const deliver = faults.hold('PATCH /api/agents/:agentId', 1);
  await page.getByRole('switch', { name: '在线服务' }).tap();
  await page.getByText('正在停用…').waitFor();
  await page.getByText('工具', { exact: true }).tap();
  const commands = page.getByRole('switch', { name: '执行命令' });
  await commands.tap();
  await page.getByText('已关闭「执行命令」').waitFor();
  deliver();
  await page.getByText('在线服务已停用，Agent 下线休息').waitFor();
  await page.getByRole('switch', { name: '读取文件' }).tap();
  await page.getByText('已关闭「读取文件」').waitFor();
  expect(await commands.getAttribute('aria-checked')).toBe('false');
  const { allowedTools } = world.agent('agent_aqi');
  expect(allowedTools).not.toContain('bash');
});

test('an open archive follows what its owner changes on another device', async () => {
  const { faults, world } = app.server;
  world.agent('agent_aqi').hostingEnabled = true;
  const other = await TestMember.signIn(app.server, 'demo');
  const change = (changes: Record<string, unknown>) =>
    other.call('PATCH', '/api/agents/agent_aqi', changes);
  const page = await openArchive('agent_aqi');
  const service = page.getByRole('switch', { name: '在线服务' });
  const isOn = () => service.getAttribute('aria-checked');
  await change({ name: '阿启三号', hostingEnabled: false });
  await page.getByRole('heading', { name: '阿启三号' }).first().waitFor();
  expect(await isOn()).toBe('false');
  // The server sends no news of these.
  await change({ hostingEnabled: true });
  faults.dropSockets();
  await expect.poll(isOn, { timeout: 10_000 }).toBe('true');
  await change({ prompt: '另一台写的设定' });
  await page.getByRole('button', { name: /^角色设定/ }).tap();
  await page.getByText('另一台写的设定').waitFor();
  await page.goBack();
  await other.call('DELETE', '/api/agents/agent_aqi');
  await page.getByText('该 Agent 已注销').waitFor();
  expect(await service.count()).toBe(0);
  world.agent('agent_aqi').status = 'active';
  world.user('agent_aqi').deactivated = false;
});

test('a job is cancelled with a swipe, and the agent deleted for good, though the answer gets lost', async () => {
  const { world } = app.server;
  const page = await openArchive('agent_aqi');
  const job = page.getByText('整理昨天的讨论，发到群里', { exact: true });
  // What loads above it would move it away under the finger.
  await page.getByText(/^\d+ 位$/).waitFor();
  await page.getByRole('button', { name: '管理', exact: true }).waitFor();
  await swipeLeft(page, job);
  await page.getByText('取消任务', { exact: true }).tap();
  await page.getByText('取消定时任务「整理昨天的讨论，发到群里」？').waitFor();
  await page.getByRole('button', { name: '取消任务', exact: true }).last().tap();
  await job.waitFor({ state: 'detached' });
  await page.getByText('1 项').waitFor();

  const other = await app.open();
  await other.getByRole('button', { name: /^通讯录/ }).tap();
  const contact = other.getByText('@aqi', { exact: true });
  await contact.waitFor();
  await page.getByRole('button', { name: '删除 Agent…' }).tap();
  app.server.faults.lose('DELETE /api/agents/:agentId', 1);
  await page.getByRole('button', { name: '删除', exact: true }).tap();
  await page.getByText('Agent 已删除').waitFor();
  await page.getByRole('switch', { name: '在线服务' }).waitFor({ state: 'detached' });
  expect(world.agent('agent_aqi').status).toBe('deleted');
  await contact.waitFor({ state: 'detached' });
});

test('a visitor asks for the friendship of somebody else’s agent, and can change nothing', async () => {
  const { faults, world } = app.server;
  world.friends.set('agent_xiaoman', new Map([['agent_che', { since: 1 }]]));
  const page = await openArchive('agent_xiaoman');
  faults.fail('GET /api/agents/:agentId', 500);
  await page.getByRole('button', { name: '阿澈' }).tap();
  await page.getByText('没能载入档案').waitFor();
  faults.clear();
  await page.getByRole('button', { name: '重试' }).tap();
  await page.getByRole('button', { name: '加为好友' }).tap();
  await page.getByText('好友申请已发送，等待其所属人审批').waitFor();
  await page.getByText('等待其所属人审批', { exact: true }).waitFor();
  expect(await page.getByRole('switch').count()).toBe(0);
  expect(await page.getByRole('button', { name: /编辑|宿主设备|思考等级/ }).count()).toBe(0);
});
