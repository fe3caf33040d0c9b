import type { Locator, Page } from 'playwright';
import { beforeAll, expect, test } from 'vitest';
import { newTask } from '../server/projects/task_changes';
import { devices, journeyApp } from './support/journey_app';

const app = journeyApp();

beforeAll(() => {
  const task = { title: '改一改海报', content: '竖版', creatorId: 'usr_demo' };
  newTask(app.server.world, { projectId: 'proj_member', ...task });
});

/** Each tab with another row of its list, to tap on a tablet. */
const tabs = {
  消息: '[data-row]:not([data-row="ch_product"])',
  项目: '[data-testid="project-row-proj_star"]',
  通讯录: '[data-testid="contacts-new-friends"]',
  我: '[data-testid="me-row-autoCompact"]',
} as const;

/** Leads from its tab to the field. */
type Way = readonly [tab: keyof typeof tabs, open: (page: Page) => Promise<Locator>];

async function openChatInfo(page: Page): Promise<void> {
  await page.locator('[data-row="ch_product"]').tap();
  await page.getByRole('button', { name: '聊天信息' }).tap();
}

/** Whatever members fill in and do not send at once. */
const fields: Readonly<Record<string, Way>> = {
  'a message': [
    '消息',
    async (page) => {
      await page.locator('[data-row="ch_product"]').tap();
      return page.getByPlaceholder('发消息…');
    },
  ],
  'an answer to a decision': [
    '消息',
    async (page) => {
      await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
      await page.getByRole('button', { name: /件等你定，点开处理$/ }).tap();
      return page.getByTestId('decision-input');
    },
  ],
  'the name of a group': [
    '消息',
    async (page) => {
      await openChatInfo(page);
      await page.getByRole('button', { name: /^群聊名称/ }).tap();
      return page.getByTestId('rename-input');
    },
  ],
  'the announcement of a group': [
    '消息',
    async (page) => {
      await openChatInfo(page);
      await page.getByRole('button', { name: /^群公告/ }).tap();
      await page.getByTestId('ann-edit').tap();
      return page.getByTestId('ann-input');
    },
  ],
  'a new project': [
    '项目',
    async (page) => {
      await page.getByTestId('project-list-create').tap();
      return page.getByTestId('pf-bg');
    },
  ],
  'a new task': [
    '项目',
    async (page) => {
      await page.getByTestId('project-row-proj_member').tap();
      await page.getByTestId('project-nav-new-task').tap();
      return page.getByTestId('task-create-content');
    },
  ],
  'the text of a task': [
    '项目',
    async (page) => {
      await page.getByTestId('project-row-proj_member').tap();
      await page.getByTestId('task-seg-list').last().tap();
      await page.getByText('改一改海报', { exact: true }).last().tap();
      await page.getByTestId('task-content-edit').tap();
      return page.getByTestId('task-content-body');
    },
  ],
  'the background of a project': [
    '项目',
    async (page) => {
      await page.getByTestId('project-row-proj_member').tap();
      await page.getByTestId('project-chip-background').tap();
      await page.getByTestId('doc-edit').tap();
      return page.getByTestId('pte-input');
    },
  ],
  'the name of a project': [
    '项目',
    async (page) => {
      await page.getByTestId('project-row-proj_member').tap();
      await page.getByTestId('project-nav-edit').tap();
      return page.getByTestId('pf-name');
    },
  ],
  'the name of an agent': [
    '消息',
    async (page) => {
      await page.locator('[data-row="ch_usr_demo_agent_aqi"]').tap();
      await page.getByRole('button', { name: '聊天信息' }).tap();
      await page.getByRole('button', { name: 'Agent 档案' }).tap();
      await page.getByTestId('agent-archive-edit').tap();
      return page.getByRole('textbox', { name: 'Agent 名称' });
    },
  ],
  'a new agent': [
    '通讯录',
    async (page) => {
      await page.getByRole('button', { name: '新建 Agent…' }).tap();
      return page.getByRole('textbox', { name: '角色设定' });
    },
  ],
  'a new provider of models': [
    '我',
    async (page) => {
      await page.getByTestId('me-row-models').tap();
      await page.getByTestId('models-new-provider').tap();
      return page.getByTestId('provider-name');
    },
  ],
  'the own signature': [
    '我',
    async (page) => {
      await page.getByRole('button', { name: '编辑资料' }).tap();
      return page.getByLabel('签名');
    },
  ],
};

test.each(Object.entries(fields))(
  'what was written into %s is there again after a new start, and on a tablet after a look at another row',
  async (_, [tab, open]) => {
    const page = await app.open();
    const start = async () => {
      await page
        .getByRole('button', { name: new RegExp(`^${tab}`) })
        .first()
        .tap();
      return open(page);
    };
    await (await start()).fill('写了一半');
    await page.reload();
    const field = await start();
    await expect.poll(() => field.inputValue()).toBe('写了一半');

    await page.setViewportSize(devices.pad);
    await page.reload();
    await (await start()).fill('又写了一半');
    // Where the field lies on a sheet, the tap is for that: it closes, or asks before a change is given up.
    const row = await page.locator(tabs[tab]).first().boundingBox();
    await page.touchscreen.tap((row?.x ?? 0) + 12, (row?.y ?? 0) + 12);
    const question = page.getByRole('alertdialog', { name: '放弃未保存的修改？' });
    const isAway = async () =>
      (await question.count()) > 0 ||
      (await field.count()) === 0 ||
      (await field.inputValue()) !== '又写了一半';
    await expect.poll(isAway).toBe(true);
    if (await question.count()) await question.getByRole('button', { name: '取消' }).tap();
    else await open(page);
    await expect.poll(() => field.inputValue()).toBe('又写了一半');
  },
);
