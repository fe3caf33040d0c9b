import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

async function openProject(): Promise<Page> {
  const page = await app.open();
  await enterProject(page);
  return page;
}

async function enterProject(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page
    .getByTestId(/^project-row-/)
    .first()
    .tap();
}

test('what was entered for a new task stays, also beyond a lost request, a tap beside the sheet and a new start', async () => {
  const page = await openProject();
  const plus = page.getByTestId('project-nav-new-task');
  const title = page.getByTestId('task-create-title');
  const submit = page.getByTestId('task-create-submit');
  const dependency = page.getByTestId(/^dep:/).first();
  await plus.tap();
  await title.fill('整理九月数据');
  await dependency.tap();
  app.server.faults.cut('POST /api/projects/:projectId/tasks');
  await submit.tap();
  await page.getByText('没能创建任务，请检查网络后重试').waitFor();
  app.server.faults.clear();

  await page.touchscreen.tap(195, 4);
  await title.waitFor({ state: 'detached' });
  await plus.tap();
  expect(await title.inputValue()).toBe('整理九月数据');
  expect(await dependency.getAttribute('aria-checked')).toBe('true');
  // It is made all the same, and once, though the app is closed before the answer comes.
  app.server.faults.hold('POST /api/projects/:projectId/tasks', 1);
  await submit.tap();
  const { tasks } = app.server.world;
  await expect.poll(() => [...tasks.values()].at(-1)?.title).toBe('整理九月数据');
  await page.reload();
  await enterProject(page);
  await plus.tap();
  expect(await title.inputValue()).toBe('整理九月数据');
  await submit.tap();
  await page.getByText('已创建任务').waitFor();
  await title.waitFor({ state: 'detached' });
  const created = [...app.server.world.tasks.values()].filter(
    (task) => task.title === '整理九月数据',
  );
  expect(created.map(({ blockedBy }) => blockedBy.length)).toEqual([1]);

  await plus.tap();
  expect(await title.inputValue()).toBe('');
});

test('the way back leads from the assignees to the form, and only then out of it', async () => {
  const page = await openProject();
  const plus = page.getByTestId('project-nav-new-task');
  const assignee = page.getByTestId('task-create-assignee');
  app.server.faults.cut('/api/projects/:projectId/tasks/page');
  await plus.tap();
  await page.getByText('没能载入项目，请检查网络后重试').waitFor();
  app.server.faults.clear();

  await plus.tap();
  await assignee.tap();
  await page
    .getByRole('radio', { name: /，Agent/ })
    .first()
    .tap();
  await page.getByText(/^指派给数字同事/).waitFor();
  await assignee.tap();
  await page.getByRole('heading', { name: '负责人' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: '新建任务' }).waitFor();
  await page.goBack();
  await assignee.waitFor({ state: 'detached' });
});
