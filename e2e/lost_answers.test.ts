import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { directChannel } from '../server/world/channels';
import { post } from '../server/world/posting';
import { journeyApp, type OpenOptions } from './support/journey_app';
import { pickFromMenu } from './support/pick_from_menu';

const app = journeyApp();
const me = 'usr_demo';

const chatWith = (id: string) => directChannel(app.server.world, me, id);
const shen = () => chatWith('usr_shen');
const membership = () => shen().members.get(me);
const account = () => app.server.world.account(me);

/** The member has written to somebody, and opens that chat. */
async function openChatWith(page: Page, id: string) {
  const { world } = app.server;
  const chat = chatWith(id);
  const { id: messageId } = post(world, chat, world.user(me), { text: '写错了' });
  post(world, chat, world.user(id), { text: '什么？' });
  await page.locator(`[data-row="${chat.id}"]`).tap();
  return page.locator(`[data-key="msg-${messageId}"]`).getByText('写错了');
}

async function turn(page: Page, name: string) {
  await openChatWith(page, 'usr_shen');
  await page.getByRole('button', { name: '聊天信息' }).tap();
  await page.getByRole('switch', { name }).tap();
}

async function openOwn(page: Page, row: string) {
  await page.getByRole('button', { name: '我', exact: true }).tap();
  await page.getByTestId(`me-row-${row}`).tap();
}

interface Change {
  readonly call: string;
  readonly device?: OpenOptions['device'];
  readonly make: (page: Page) => Promise<unknown>;
  readonly isMade: () => unknown;
}

const changes: Readonly<Record<string, Change>> = {
  'a muted chat': {
    call: 'POST /api/channels/:channelId/mute',
    make: (page) => turn(page, '消息免打扰'),
    isMade: () => membership()?.muted,
  },
  'a pinned chat': {
    call: 'POST /api/channels/:channelId/pin',
    make: (page) => turn(page, '置顶聊天'),
    isMade: () => membership()?.pinnedAt !== undefined,
  },
  'a deleted chat': {
    call: 'POST /api/channels/:channelId/hide',
    device: 'pad',
    make: (page) => pickFromMenu(page.locator(`[data-row="${shen().id}"]`), '删除'),
    isMade: () => membership()?.hidden,
  },
  'what notifications of one person tell': {
    call: 'PUT /api/me/notify-prefs/peers/:peerId',
    make: (page) => turn(page, '通知不显示详细信息'),
    isMade: () => account().hiddenNotifyPeers.has('usr_shen'),
  },
  'what notifications tell': {
    call: 'PATCH /api/me/notify-prefs',
    make: (page) => openOwn(page, 'notify-hide'),
    isMade: () => account().hideNotifyDetail,
  },
  'a recalled message': {
    call: 'POST /api/messages/:messageId/recall',
    make: async (page) => pickFromMenu(await openChatWith(page, 'usr_shen'), '撤回'),
    isMade: () => shen().messages.at(-2)?.status === 'recalled',
  },
  'a chat that is rolled back': {
    call: 'POST /api/messages/:messageId/rollback',
    async make(page) {
      await pickFromMenu(await openChatWith(page, 'agent_aqi'), '回滚到此处');
      await page.getByRole('alertdialog').getByRole('button', { name: '回滚' }).tap();
      await page.getByText(/^已回滚，撤回 \d+ 条消息/).waitFor();
    },
    isMade: () => true,
  },
  "a friend's remark": {
    call: 'POST /api/friends/:friendId/remark',
    async make(page) {
      const { world } = app.server;
      const group = world.channel('ch_product', me);
      const { id } = post(world, group, world.user('usr_shen'), { text: '在吗？' });
      await page.locator('[data-row="ch_product"]').tap();
      await page.locator(`[data-key="msg-${id}"]`).getByRole('button', { name: '沈一帆' }).tap();
      await page.getByRole('button', { name: '备注 未设置' }).tap();
      await page.getByRole('textbox', { name: '备注' }).fill('老沈');
      await page.getByRole('button', { name: '完成' }).tap();
      await page.getByRole('button', { name: '备注 老沈' }).waitFor();
    },
    isMade: () => app.server.world.friends.get(me)?.get('usr_shen')?.remark === '老沈',
  },
  "a computer's name": {
    call: 'PATCH /api/devices/:deviceId',
    async make(page) {
      await openOwn(page, 'devices');
      await page.getByRole('button', { name: '工作室的台式机' }).tap();
      await page.getByRole('button', { name: '改名…' }).tap();
      await page.getByRole('textbox').fill('台式机');
      await page.getByRole('button', { name: '保存' }).tap();
      await page.getByRole('button', { name: /^台式机/ }).waitFor();
    },
    isMade: () => true,
  },
  'a provider of models': {
    call: 'PATCH /api/providers/:providerId',
    async make(page) {
      await openOwn(page, 'models');
      await page
        .getByRole('button', { name: /^编辑厂商/ })
        .first()
        .tap();
      await page.getByTestId('provider-name').fill('换了厂商');
      await page.getByTestId('provider-key').fill('sk-another-9876');
      await page.getByRole('button', { name: '保存' }).tap();
      await page.getByRole('button', { name: '编辑厂商 换了厂商' }).waitFor();
    },
    isMade: () =>
      [...app.server.world.providers.values()].some(({ apiKey }) => apiKey === 'sk-another-9876'),
  },
  'a model': {
    call: 'PATCH /api/providers/:providerId/models/:modelId',
    async make(page) {
      await openOwn(page, 'models');
      await page
        .getByRole('button', { name: /^编辑模型/ })
        .first()
        .tap();
      await page.getByTestId('model-name').fill('换了模型');
      await page.getByTestId('model-reasoning').tap();
      await page.getByRole('button', { name: '保存' }).tap();
      await page.getByRole('button', { name: '编辑模型 换了模型' }).waitFor();
    },
    isMade: () => true,
  },
};

test.each(Object.entries(changes))(
  '%s counts as changed though the answer gets lost',
  async (_, { call, device, make, isMade }) => {
    const page = await app.open({ device });
    app.server.faults.lose(call, 1);
    await make(page);
    await expect.poll(isMade).toBe(true);
    const failure = page.locator('[data-failed]');
    const isToldOf = failure.waitFor({ timeout: 1000 }).then(
      () => true,
      () => false,
    );
    expect(await isToldOf).toBe(false);
  },
);
