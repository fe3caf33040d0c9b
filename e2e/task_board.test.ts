import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { tellTask } from '../server/projects/telling';
import { TestMember } from '../server/test_member';
import { journeyApp } from './support/journey_app';
import { untilStill } from './support/until_still';

const app = journeyApp();

const toolbar = (page: Page) => page.getByTestId('task-toolbar');

async function openTasks(page: Page, project = 'proj_member'): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${project}`).tap();
  await page.getByTestId('task-mission-board').waitFor();
}

async function filterBy(page: Page, filter: string): Promise<void> {
  await toolbar(page)
    .getByRole('button', { name: /^按状态筛选/ })
    .tap();
  await page.getByTestId(`task-menu-${filter}`).tap();
}

async function topOf(element: Locator): Promise<number> {
  return Math.round((await element.boundingBox())?.y ?? Number.NaN);
}

test('tasks are looked at in other ways; what cannot be loaded leaves the old view', async () => {
  for (const device of app.server.world.devices.values()) device.online = false;
  const page = await app.open();
  await openTasks(page);
  const offline = page.getByTestId('project-strip-offline');
  await offline.waitFor();
  const list = toolbar(page).getByTestId('task-seg-list');
  app.server.faults.fail('/api/projects/:projectId/task-lanes', 500);
  await list.tap();
  await page.getByText('没能切换，当前显示的还是上一份内容').waitFor();
  expect(await list.getAttribute('aria-pressed')).toBe('false');
  await page.getByTestId('task-mission-board').waitFor();

  app.server.faults.clear();
  const letGo = app.server.faults.stall('/api/projects/:projectId/task-lanes');
  await list.tap();
  await expect.poll(() => list.getAttribute('aria-pressed')).toBe('true');
  expect(await offline.count()).toBe(1);
  letGo();
  await page.getByTestId(/^row:/).first().waitFor();
  await filterBy(page, 'cancelled');
  await page.getByRole('heading', { name: '已取消 1' }).waitFor();
  await expect.poll(() => page.getByTestId(/^row:/).count()).toBe(1);

  // Another tab, and back to the same tasks.
  await page.getByTestId('project-chip-feed').tap();
  await page.getByTestId('project-chip-tasks').tap();
  await page.getByRole('heading', { name: '已取消 1' }).waitFor();
});

test('a group unfolds what its assignee has done', async () => {
  const page = await app.open();
  await openTasks(page);
  await toolbar(page).getByTestId('task-seg-group').tap();
  const group = page.getByTestId('task-group-agent_aqi');
  const rows = group.getByTestId(/^row:/);
  const all = [...app.server.world.tasks.values()].filter(
    ({ projectId, assigneeId }) => projectId === 'proj_member' && assigneeId === 'agent_aqi',
  );
  const open = all.filter(({ status }) => status !== 'done').length;
  await expect.poll(() => rows.count()).toBe(open);
  const fold = group.getByRole('button', { name: /^已完成/ });
  app.server.faults.fail('/api/projects/:projectId/tasks/page', 500, {}, 1);
  await fold.tap();
  await page.getByText('没有取到更多任务，请检查网络后重试').waitFor();
  expect(await fold.getAttribute('aria-expanded')).toBe('false');
  await fold.tap();
  await expect.poll(() => rows.count()).toBe(all.length);

  // It stays so after a look at another view.
  await toolbar(page).getByTestId('task-seg-list').tap();
  await group.waitFor({ state: 'detached' });
  await toolbar(page).getByTestId('task-seg-group').tap();
  await expect.poll(() => rows.count()).toBe(all.length);
  await fold.tap();
  await expect.poll(() => rows.count()).toBe(open);
});

test('what others do shows at once, and nothing moves under the eyes of the reader', async () => {
  const other = await TestMember.signIn(app.server, 'demo2');
  const page = await app.open();
  await openTasks(page);
  await filterBy(page, 'todo');
  const cards = page.getByTestId('task-stage-todo').getByTestId(/^card:/);
  await cards.nth(5).evaluate((card) => card.scrollIntoView({ block: 'center' }));
  await untilStill(page);
  const read = await cards.nth(5).getAttribute('data-testid');
  const before = await topOf(page.getByTestId(read ?? ''));

  const first = (await cards.first().getAttribute('data-testid'))?.replace('card:', '');
  await other.call('PATCH', `/api/tasks/${first}`, { action: 'cancel' });
  await page.getByTestId(`card:${first}`).waitFor({ state: 'detached' });
  await untilStill(page);
  expect(await topOf(page.getByTestId(read ?? ''))).toBe(before);
});

test('in the list, only the task that has news moves', async () => {
  const { world } = app.server;
  const page = await app.open();
  await openTasks(page);
  await toolbar(page).getByTestId('task-seg-list').tap();
  const rows = page.getByTestId(/^row:/);
  await rows.nth(8).evaluate((row) => row.scrollIntoView({ block: 'start' }));
  await untilStill(page);
  const chip = await page.getByTestId('project-chip-tasks').boundingBox();
  const [top = '', read = ''] = await rows.evaluateAll(
    (all, barBottom) =>
      all
        .filter((row) => row.getBoundingClientRect().bottom > barBottom)
        .map((row) => row.getAttribute('data-testid') ?? ''),
    (chip?.y ?? 0) + (chip?.height ?? 0) + 8,
  );
  const before = await topOf(page.getByTestId(read));
  const task = world.tasks.get(top.replace('row:', ''));
  if (!task) throw new Error('no such task');
  tellTask(world, task, 'usr_demo2', 'edited', { changedFields: 'title' });
  await expect.poll(() => topOf(page.getByTestId(top))).toBeLessThan(0);
  await untilStill(page);
  expect(await topOf(page.getByTestId(read))).toBe(before);
});

test('a new task is brought into sight', async () => {
  const page = await app.open();
  await openTasks(page, 'proj_knowledge');
  await filterBy(page, 'todo');
  await page
    .getByTestId('task-stage-todo')
    .getByTestId(/^card:/)
    .first()
    .waitFor();
  await page.getByTestId('project-nav-new-task').tap();
  await page.getByTestId('task-create-title').fill('订会议室');
  await page.getByRole('button', { name: '创建', exact: true }).tap();
  const card = page.getByTestId(/^card:/).filter({ hasText: '订会议室' });
  await expect.poll(() => topOf(card)).toBeGreaterThan(140);
  expect(await topOf(card)).toBeLessThan(844 - 80);
});

test('with keys alone, no task gets the focus under a bar', async () => {
  const page = await app.open({ reducedMotion: true });
  await openTasks(page);
  await toolbar(page).getByTestId('task-seg-list').tap();
  await page.getByTestId(/^row:/).first().focus();
  const isFree = () =>
    page.evaluate(() => {
      const focused = document.activeElement;
      const { left, width, top, bottom } = focused?.getBoundingClientRect() ?? new DOMRect();
      return [top + 2, bottom - 2].every((y) =>
        focused?.contains(document.elementFromPoint(left + width / 2, y)),
      );
    });
  // Down the list, and back up.
  for (let i = 0; i < 32; i++) {
    await page.keyboard.press(i < 18 ? 'Tab' : 'Shift+Tab');
    await expect.poll(isFree).toBe(true);
  }
});
