import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Channel } from '../server/world/channel';
import { post } from '../server/world/posting';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();

function groupOf(id: string): Channel {
  const group = app.server.world.channels.get(id);
  if (!group) throw new Error(`there is no group ${id}`);
  return group;
}

async function openInfo(page: Page, id: string): Promise<void> {
  await page.locator(`[data-row="${id}"]`).tap();
  await page.getByTestId('chat-list').locator('[data-key^="msg-"]').last().waitFor();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('region', { name: `${groupOf(id).members.size} 位成员` }).waitFor();
}

test('the creator of a group names it, tells everybody something, and mutes it', async () => {
  const { faults, world } = app.server;
  const group = groupOf('ch_product');
  const page = await app.open();
  await openInfo(page, group.id);

  await page.getByRole('button', { name: /^群聊名称/ }).tap();
  await page.getByTestId('rename-input').fill('新产品群');
  faults.fail('PATCH /api/channels/:channelId', 409, { error: '这个名字有人用了' }, 1);
  await page.getByTestId('rename-done').tap();
  await page.getByText('这个名字有人用了').waitFor();
  await page.getByTestId('rename-done').tap();
  await page.getByRole('heading', { name: '新产品群' }).first().waitFor();
  expect(group.name).toBe('新产品群');

  await page.getByRole('button', { name: /^群公告/ }).tap();
  await page.getByTestId('ann-edit').tap();
  await page.getByTestId('ann-input').fill('周四发版\n周五休息');
  // It is saved all the same.
  faults.lose('/api/channels/:channelId/announcement', 1);
  await page.getByTestId('ann-done').tap();
  await page.getByTestId('ann-edit').waitFor();
  expect(group.announcement).toBe('周四发版\n周五休息');
  await page.goBack();
  await page.getByRole('button', { name: /^群公告.*周四发版/s }).waitFor();

  const mute = page.getByRole('switch', { name: '消息免打扰' });
  faults.fail('/api/channels/:channelId/mute', 500, {}, 1);
  await mute.tap();
  await page.getByText('操作失败，请稍后重试').waitFor();
  await expect.poll(() => mute.isChecked()).toBe(false);
  await mute.tap();
  await expect.poll(() => mute.isChecked()).toBe(true);

  await page.getByRole('button', { name: '查看全部' }).tap();
  await page.getByText('@shenyifan').waitFor();
  await page.goBack();
  // Others write meanwhile; the member, at the end of the chat, finds it there.
  const words = { text: '大家好，我来了' };
  post(world, group, world.user('usr_shen'), words);
  await page.goBack();
  await page.getByTestId('chat-list').getByText(words.text).waitFor();
});

test.each(['phone', 'pad'] as const)(
  'what the chat opens, it opens also from the pages that lie over it, on a %s',
  async (device) => {
    const { world } = app.server;
    const group = groupOf('ch_product');
    const columns = (text: string) => `| ${`${text} | `.repeat(20)}`;
    const { id } = post(world, group, world.user('usr_demo2'), {
      text: [columns('谁来做'), columns('---'), `| @沈一帆 ${columns('都可以')}`].join('\n'),
      mentions: ['usr_shen'],
    });
    const page = await app.open({ device });
    await openInfo(page, group.id);
    await page.getByRole('button', { name: '重建会话' }).tap();
    await page.getByRole('button', { name: /^阿启/ }).tap();
    await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).tap();

    await page.getByRole('button', { name: '查看全部' }).tap();
    await page.getByText('@shenyifan').tap();
    await page.getByRole('button', { name: '发消息' }).tap();
    await page.getByRole('heading', { name: '沈一帆' }).waitFor();

    if (device === 'phone') await page.reload();
    await page.locator(`[data-row="${group.id}"]`).tap();
    const message = page.locator(`[data-key="msg-${id}"]`);
    await message.getByRole('button', { name: '全屏查看表格' }).tap();
    await page.getByRole('region', { name: /^表格/ }).getByText('@沈一帆').tap();
    await page.getByRole('button', { name: '发消息' }).waitFor();
  },
);

test('a message that is looked for from there is shown in the chat itself', async () => {
  const group = groupOf('ch_design');
  const old = group.messages.find(({ msgType, senderType }) => {
    return msgType === 'text' && senderType === 'human';
  });
  if (old) old.text = '窗帘要换成绿色';
  const page = await app.open();
  await openInfo(page, group.id);
  await page.getByRole('button', { name: '查找聊天记录' }).last().tap();
  await page.getByRole('search').getByRole('textbox').pressSequentially('窗帘');
  await page.getByRole('button').filter({ hasText: old?.text }).tap();
  await page.locator(`[data-key="msg-${old?.id}"]`).waitFor();
  await page
    .getByText(`${group.members.size} 位成员`, { exact: true })
    .waitFor({ state: 'detached' });
  await page.goBack();
  await page.getByRole('button', { name: '搜索', exact: true }).waitFor();
});

test('who leaves a group is back at the list, and the group is gone from it, though the answer gets lost', async () => {
  const { faults } = app.server;
  const group = groupOf('ch_release');
  const page = await app.open();
  await openInfo(page, group.id);
  const leave = async () => {
    await page.getByRole('button', { name: '退出群聊' }).tap();
    await page.getByRole('alertdialog').last().getByRole('button', { name: '退出' }).tap();
  };
  faults.cut('/api/channels/:channelId/leave');
  await leave();
  await page.getByText('网络连接失败，请检查网络后重试').waitFor();
  expect(group.members.has('usr_demo')).toBe(true);
  faults.clear();
  faults.lose('/api/channels/:channelId/leave');
  await leave();
  await page.getByText('已退出群聊').waitFor();
  await page.getByRole('button', { name: '搜索' }).waitFor();
  await page.locator(`[data-row="${group.id}"]`).waitFor({ state: 'detached' });
  expect(group.members.has('usr_demo')).toBe(false);
});

test('on a tablet the drawer shows what others change, and goes with its group', async () => {
  const { world } = app.server;
  const group = groupOf('ch_design');
  const page = await app.open({ device: 'pad' });
  await openInfo(page, group.id);
  const drawer = page.getByRole('dialog');
  world.push(group.members.keys(), 'channel.patch', { channelId: group.id, name: '设计二组' });
  await drawer.getByRole('heading', { name: '设计二组' }).first().waitFor();

  await drawer.getByRole('button', { name: '关闭' }).tap();
  await drawer.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await drawer.getByRole('button', { name: '退出群聊' }).tap();
  await page.getByRole('alertdialog').getByRole('button', { name: '退出' }).tap();
  await page.getByText('选择一个会话').waitFor();
  await drawer.waitFor({ state: 'detached' });
});

test('the rows of an agent stay where they are when its model comes', async () => {
  const { faults } = app.server;
  const letGo = [faults.hold('GET /api/agents/:agentId'), faults.hold('GET /api/users/:userId')];
  const page = await app.open();
  await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
  const mute = page.getByRole('switch', { name: '消息免打扰' });
  // It stands still by then.
  await mute.tap({ trial: true });
  const before = await mute.boundingBox();
  for (const go of letGo) go();
  await page.getByRole('button', { name: /^模型./ }).waitFor();
  expect(await mute.boundingBox()).toEqual(before);
});

test('an announcement that is not finished waits while the window unfolds; a tap beside the drawer asks', async () => {
  const page = await app.open();
  await openInfo(page, 'ch_trio');
  const open = () => page.getByRole('button', { name: /^群公告/ }).tap();
  await open();
  await page.getByTestId('ann-input').fill('周五之前');
  await page.setViewportSize({ width: 1024, height: 768 });
  await page.getByTestId('ann-input').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await open();
  await expect.poll(() => page.getByTestId('ann-input').inputValue()).toBe('周五之前');
  await untilStill(page);
  await page.touchscreen.tap(500, 300);
  await page.getByRole('button', { name: '放弃修改' }).tap();
  await page.getByText('未设置').last().waitFor();
});

test('who is removed from a group is back in the chat, and hears why it cannot be opened later', async () => {
  const { world } = app.server;
  const group = groupOf('ch_overseas');
  // Stands in for the host app, which tells of tapped notifications.
  const prepare = (page: Page) =>
    page.addInitScript(() => Object.assign(window, { kelvoHost: { call: async () => undefined } }));
  const page = await app.open({ prepare });
  await openInfo(page, group.id);
  const told = [...group.members.keys()];
  group.members.delete('usr_demo');
  world.push(told, 'channel.member.updated', {
    channelId: group.id,
    action: 'removed',
    userIds: ['usr_demo'],
    memberCount: group.members.size,
  });
  await page.getByText('你已不在该群聊，仅可查看历史消息').waitFor();
  await page.getByRole('button', { name: '退出群聊' }).waitFor({ state: 'detached' });

  await page.reload();
  await page.locator('[data-row="ch_company"]').waitFor();
  await page.evaluate((channelId) => {
    const args = { extras: { channelId } };
    const detail = { channel: 'kelvo_mobile/push', method: 'notificationOpened', args };
    window.dispatchEvent(new CustomEvent('kelvo-host-call', { detail }));
  }, group.id);
  await page.getByText('加载失败，你已不在这个会话里').waitFor();
  await page.getByText('你已不在该群聊，无法发送消息').waitFor();
});
