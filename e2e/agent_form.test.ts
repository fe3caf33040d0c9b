import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

test('a member makes an agent; what they entered outlives a reload and a failure', async () => {
  const { faults, world } = app.server;
  const page = await app.open();
  const openForm = async () => {
    await page.getByRole('button', { name: '通讯录' }).tap();
    await page.getByRole('button', { name: '新建 Agent…' }).tap();
  };
  const name = page.getByRole('textbox', { name: 'Agent 名称' });
  await openForm();
  await name.fill('小测');
  await page.getByRole('textbox', { name: '角色设定' }).fill('先想清楚');
  await page.getByRole('button', { name: /^模型/ }).tap();
  await page.getByRole('button', { name: /^Finch Mini/ }).tap();
  await page.reload();
  await openForm();
  await expect.poll(() => name.inputValue()).toBe('小测');
  await page.getByRole('button', { name: /Finch Mini/ }).waitFor();

  const create = page.getByRole('button', { name: '创建' });
  faults.fail('POST /api/agents', 500, { error: '服务器开小差了' }, 1);
  await create.tap();
  await page.getByText('服务器开小差了').waitFor();
  faults.lose('POST /api/agents', 1);
  await create.tap();
  await page.getByText('Agent「小测」已创建').waitFor();
  const made = [...world.agents.values()].filter(({ prompt }) => prompt === '先想清楚');
  expect(made).toHaveLength(1);
  await page.getByTestId(`ag-${made[0]?.id}`).waitFor();
});

test('what an owner has changed of an agent is not given up unasked, and then for good', async () => {
  const page = await app.open({ device: 'pad' });
  await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('button', { name: 'Agent 档案' }).tap();
  const name = page.getByRole('textbox', { name: 'Agent 名称' });
  await page.getByTestId('agent-archive-edit').tap();
  await name.fill('改了一半');
  // There is no next field, and nothing to be saved by that key.
  await name.press('Enter');
  await page.touchscreen.tap(20, 20);
  await page.getByRole('button', { name: '放弃修改' }).tap();
  await name.waitFor({ state: 'detached' });
  await page.getByTestId('agent-archive-edit').tap();
  expect(await name.inputValue()).toBe('阿启');
  await page.getByRole('button', { name: '关闭' }).tap();

  await page.getByRole('button', { name: /^角色设定/ }).tap();
  await page.getByTestId('prompt-seg-edit').tap();
  await page.getByTestId('prompt-input').fill('# 先想清楚\n\n- 再动手');
  await page.goBack();
  const question = page.getByText('放弃未保存的修改？');
  await question.waitFor();
  await page.getByRole('button', { name: '取消' }).last().tap();
  await question.waitFor({ state: 'detached' });
  await page.getByTestId('prompt-save').tap();
  // Beside the switch, there is room for the word in a drawer, too.
  const word = await page.getByTestId('prompt-saved').boundingBox();
  const segment = await page.getByTestId('prompt-seg-edit').boundingBox();
  expect(word?.x).toBeGreaterThan((segment?.x ?? 0) + (segment?.width ?? 0));
  await page.getByRole('heading', { name: '先想清楚' }).waitFor();
  expect(app.server.world.agent('agent_aqi').prompt).toBe('# 先想清楚\n\n- 再动手');

  const { faults } = app.server;
  const letServerAnswer = faults.stall('PATCH /api/agents/:agentId');
  faults.fail('PATCH /api/agents/:agentId', 500);
  await page.getByTestId('prompt-seg-edit').tap();
  await page.getByTestId('prompt-input').fill('没有回音');
  await page.getByTestId('prompt-back').waitFor({ state: 'detached' });
  await page.getByTestId('prompt-save').tap();
  // The answer may never come, and nothing is given up with the page.
  await page.getByTestId('prompt-back').tap();
  await page.getByTestId('prompt-back').waitFor({ state: 'detached' });
  letServerAnswer();
  await page.getByText('没能保存角色设定').waitFor();
  await page.getByRole('button', { name: /^角色设定/ }).tap();
  await expect.poll(() => page.getByTestId('prompt-input').inputValue()).toBe('没有回音');
});

test('with reduced motion, too, the keys lead into the lists of a form and back', async () => {
  const page = await app.open({ reducedMotion: true });
  await page.getByRole('button', { name: '通讯录' }).tap();
  await page.getByRole('button', { name: '新建 Agent…' }).tap();
  const row = page.getByRole('button', { name: /^思考等级/ });
  const focused = page.locator(':focus');
  await row.focus();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await expect.poll(() => focused.getAttribute('aria-pressed')).toBeTruthy();
  await page.keyboard.press('Enter');
  await expect.poll(() => focused.textContent()).toContain('思考等级');
});
