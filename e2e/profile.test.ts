import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { post } from '../server/world/posting';
import type { User } from '../server/world/user';
import { journeyApp } from './support/journey_app';

const app = journeyApp();
const groupId = 'ch_product';

/** Somebody writes to the group, and the member taps their picture there. */
async function openCardOf(page: Page, userId: string): Promise<User> {
  const { world } = app.server;
  const user = world.user(userId);
  const group = world.channels.get(groupId);
  if (!group) throw new Error('the world has no group');
  const { id } = post(world, group, user, { text: '在吗？' });
  await page.locator(`[data-row="${groupId}"]`).tap();
  await page
    .locator(`[data-key="msg-${id}"]`)
    .getByRole('button', { name: user.name, exact: true })
    .tap();
  return user;
}

test.each(['phone', 'pad'] as const)(
  '发消息 leads back to the open chat with what is being written there, on a %s',
  async (device) => {
    const page = await app.open({ device });
    await page.locator('[data-row="ch_usr_demo_usr_demo2"]').tap();
    const field = page.getByRole('textbox', { name: '发消息' });
    await field.fill('还没写完');
    await page.getByRole('button', { name: '聊天信息' }).tap();
    await page.getByRole('button', { name: '周宁的资料' }).tap();
    await page.getByRole('button', { name: '发消息' }).tap();
    await page.getByRole('button', { name: '周宁的资料' }).waitFor({ state: 'detached' });
    expect(await field.inputValue()).toBe('还没写完');
    await field.fill('');
    if (device === 'phone') {
      await page.getByRole('button', { name: '返回' }).tap();
      await page.getByRole('button', { name: '返回' }).waitFor({ state: 'detached' });
    }
  },
);

const friendsOf = (id: string) => app.server.world.friends.get(id);

test('a half-written remark is not given up unasked, on the way back to the card nor beside it', async () => {
  const page = await app.open();
  const { name } = await openCardOf(page, 'usr_shen');
  const row = page.getByRole('button', { name: '备注 未设置' });
  const field = page.getByRole('textbox', { name: '备注' });
  const question = page.getByRole('alertdialog');
  const back = page.getByRole('dialog').getByRole('button', { name: '返回' });
  await row.tap();
  await field.fill('写了一半');
  await back.tap();
  await question.getByRole('button', { name: '取消' }).tap();
  await question.waitFor({ state: 'detached' });
  expect(await field.inputValue()).toBe('写了一半');
  await back.tap();
  await question.getByRole('button', { name: '放弃修改' }).tap();
  await row.tap();
  expect(await field.inputValue()).toBe('');

  await field.fill('又写了一半');
  await page.touchscreen.tap(195, 20);
  await question.getByRole('button', { name: '放弃修改' }).tap();
  await field.waitFor({ state: 'detached' });
  await page.getByRole('button', { name, exact: true }).last().tap();
  await row.tap();
  expect(await field.inputValue()).toBe('');
});

test('a friend gets a remark, also after a failure, and is removed', async () => {
  const { faults } = app.server;
  const page = await app.open();
  const { name, account } = await openCardOf(page, 'usr_shen');
  await page.getByRole('button', { name: '备注 未设置' }).tap();
  const field = page.getByRole('textbox', { name: '备注' });
  await field.fill(' 老沈 ');
  faults.fail('/api/friends/:friendId/remark', 500);
  await page.getByRole('button', { name: '完成' }).tap();
  await page.getByText('服务器开小差了').waitFor();
  expect(await field.inputValue()).toBe(' 老沈 ');
  faults.clear();
  const letServerAnswer = faults.hold('/api/friends/:friendId/remark');
  await field.press('Enter');
  // It would be lost: the page closes with the answer.
  await page.keyboard.type('！');
  expect(await field.inputValue()).toBe(' 老沈 ');
  letServerAnswer();
  await page.getByRole('heading', { name: '老沈' }).waitFor();
  await page.getByText(`${name} · @${account}`).waitFor();

  await page.getByRole('button', { name: '删除好友' }).tap();
  faults.lose('DELETE /api/friends/:friendId');
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).tap();
  await page.getByText('已删除好友').waitFor();
  expect(await page.getByRole('heading', { name: '老沈' }).count()).toBe(0);
  expect(friendsOf('usr_demo')?.has('usr_shen')).toBe(false);
});

test('a remark that fails when its card has been left is told, and is there again', async () => {
  const { faults } = app.server;
  const page = await app.open();
  await openCardOf(page, 'usr_demo2');
  const row = page.getByRole('button', { name: /^备注 / });
  const field = page.getByRole('textbox', { name: '备注' });
  await row.tap();
  await field.fill('小周');
  const letServerAnswer = faults.stall('/api/friends/:friendId/remark');
  faults.fail('/api/friends/:friendId/remark', 500);
  await page.getByRole('button', { name: '完成' }).tap();
  await page.goBack();
  await field.waitFor({ state: 'detached' });
  letServerAnswer();
  await page.getByText('设置备注失败').waitFor();
  faults.clear();

  await page.reload();
  await openCardOf(page, 'usr_demo2');
  await row.tap();
  await expect.poll(() => field.inputValue()).toBe('小周');
  await page.getByRole('button', { name: '完成' }).tap();
  await page.getByRole('button', { name: '备注 小周' }).waitFor();
});

test('a stranger is asked to be a friend, once their card could be loaded', async () => {
  const { faults, world } = app.server;
  const hasAsked = (id: string) =>
    [...world.approvals.values()].some((one) => one.applicantId === id);
  const stranger = [...world.users.values()].find(
    ({ id, memberType }) =>
      memberType === 'human' &&
      id !== 'usr_demo' &&
      !friendsOf('usr_demo')?.has(id) &&
      !hasAsked(id),
  );
  const page = await app.open();
  faults.cut('/api/users/:userId');
  await openCardOf(page, stranger?.id ?? '');
  await page.getByText('资料加载失败').waitFor();
  faults.clear();
  await page.getByRole('button', { name: '重试' }).tap();
  await page.getByText(`群聊「${world.channels.get(groupId)?.name}」成员`).waitFor();
  await page.getByTestId('tile-add').tap();
  await page.getByTestId('tile-sent').waitFor();
  const requests = [...world.approvals.values()].filter(
    ({ targetId }) => targetId === stranger?.id,
  );
  expect(requests).toHaveLength(1);
});

test("an agent's card leads to its owner, and from there into a chat; the way back to the group", async () => {
  const page = await app.open();
  await openCardOf(page, 'agent_mate');
  const owner = app.server.world.user(app.server.world.agent('agent_mate').ownerId);
  await page.getByRole('button', { name: `归属 ${owner.name}` }).tap();
  await page.getByRole('heading', { name: owner.name }).waitFor();
  await page.getByRole('dialog').getByRole('button', { name: '返回' }).tap();
  await page.getByRole('heading', { name: owner.name }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '发消息' }).tap();
  await page.getByRole('heading', { name: app.server.world.user('agent_mate').name }).waitFor();
  await page.goBack();
  // The page that is leaving has one too.
  await expect.poll(() => page.getByPlaceholder('发消息…').count()).toBe(1);
  await page.getByRole('button', { name: '查找聊天记录' }).waitFor();
});

test('on a tablet the card stands beside the picture, and its chat beside the list', async () => {
  const page = await app.open({ device: 'pad' });
  await openCardOf(page, 'agent_aqi');
  await page.getByText('进入完整档案').waitFor();
  await page.getByRole('button', { name: '发消息' }).tap();
  await page.getByRole('button', { name: /^切换会话，当前/ }).waitFor();
  await page.locator(`[data-row="${groupId}"]`).waitFor();
});
