import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Task } from '../server/projects/records';
import { start } from '../server/projects/task_changes';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

function taskWhere(test: (task: Task) => boolean): Task {
  const task = [...app.server.world.tasks.values()].find(test);
  if (!task) throw new Error('no such task');
  return task;
}

async function openTask(page: Page, { projectId, taskId }: Task): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByTestId(`project-row-${projectId}`).tap();
  await page.getByTestId('task-toolbar').getByTestId('task-seg-list').tap();
  const rows = page.getByTestId(/^row:/);
  const row = page.getByTestId(`row:${taskId}`);
  await rows.first().waitFor();
  // A row is made when it comes near the screen.
  while ((await row.count()) === 0) await rows.last().scrollIntoViewIfNeeded();
  await row.tap();
  await page.getByText('任务详情').waitFor();
}

test('an answer reaches the agent at the second try, though the member left the page in between', async () => {
  const task = taskWhere(({ question }) => question?.targetId === 'usr_demo' && !question.options);
  const page = await app.open();
  await openTask(page, task);
  const field = page.getByTestId('project-task-reply-input');
  const send = page.getByTestId('project-task-reply-send');
  app.server.faults.cut('POST /api/tasks/:taskId/reply-input');
  await field.fill('先用旧的上线');
  await send.tap();
  await page.getByText(/^没能提交回答：/).waitFor();
  app.server.faults.clear();

  await page.reload();
  await openTask(page, task);
  await expect.poll(() => field.inputValue()).toBe('先用旧的上线');
  await send.tap();
  await page.getByText(/^已回答，.+接着做$/).waitFor();
  expect(task.lastInputReply?.replyText).toBe('先用旧的上线');
  await expect.poll(() => page.getByTestId('project-task-note-input').inputValue()).toBe('');
});

test('an agent that began while the member chose another one is stopped only after a question', async () => {
  const { world } = app.server;
  const task = taskWhere(({ title }) => title === '把公开信发给老用户');
  const page = await app.open();
  await openTask(page, task);
  const assignee = page.getByTestId('task-strip-assignee');
  const pick = async () => {
    await page.getByRole('radio', { name: /^小满/ }).tap();
    await page.getByText('换给小满重做？').waitFor();
  };
  await assignee.tap();
  await page.getByRole('heading', { name: '负责人' }).waitFor();
  start(world, task, 'agent_aqi', true);
  await expect.poll(() => assignee.textContent()).toContain('换给另一位重做');
  await pick();
  await page.getByRole('button', { name: '不换' }).tap();
  await assignee.tap();
  await pick();
  expect(task.assigneeId).toBe('agent_aqi');
  await page.getByRole('button', { name: '换给小满' }).tap();
  await page.getByText('已换给小满，从头做').waitFor();
  await expect.poll(() => assignee.textContent()).toContain('小满');
  expect(task.assigneeId).toBe('agent_xiaoman');
});

test('who gives a task to somebody else meanwhile is not asked about its end any more', async () => {
  const { faults } = app.server;
  const task = taskWhere(({ title }) => title === '补齐续费失败的提示语');
  const page = await app.open();
  await openTask(page, task);
  faults.stall('/api/tasks/:taskId/downstream');
  await page.getByTestId('task-cancel').tap();
  await page.getByTestId('task-strip-assignee').tap();
  await page.getByRole('radio', { name: /^小满/ }).tap();
  faults.clear();
  await page.getByText('已更换负责人').waitFor();
  expect(task.assigneeId).toBe('agent_xiaoman');
  expect(await page.getByTestId('task-cancel-all').count()).toBe(0);
});

test('a task is cancelled together with those that wait for it', async () => {
  const { tasks } = app.server.world;
  const task = taskWhere(({ title }) => title === '补齐续费失败的提示语');
  const waiting = [...tasks.values()].filter(({ blockedBy }) => blockedBy.includes(task.taskId));
  expect(waiting.length).toBeGreaterThan(0);
  const page = await app.open();
  await openTask(page, task);
  // By the time that the question comes, a sign of waiting has taken the button's place, and the limit changes.
  const letGo = app.server.faults.stall('/api/tasks/:taskId/downstream');
  await page.getByTestId('task-cancel').tap();
  await page.getByTestId('task-limit-value').tap();
  await page.getByTestId('task-limit-15').tap();
  await page.getByTestId('task-limit-15').waitFor({ state: 'detached' });
  letGo();
  await page.getByTestId(`task-cancel-down-${waiting[0]?.taskId}`).waitFor();
  await page.getByTestId('task-cancel-all').tap();
  await page.getByText(`已取消 ${waiting.length + 1} 张`).waitFor();
  expect([task, ...waiting].map(({ status }) => status)).toEqual(
    Array(waiting.length + 1).fill('cancelled'),
  );
  await page.getByTestId('task-reopen').waitFor();
});
