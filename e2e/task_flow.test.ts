import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Task } from '../server/projects/records';
import { answer, ask, complete, newTask } from '../server/projects/task_changes';
import { taskSession } from '../server/projects/task_rules';
import { tellTask } from '../server/projects/telling';
import { journeyApp } from './support/journey_app';

const app = journeyApp();

/** The only task of a new project; one of the member's own agents works on it. */
function seedTask(project: string): Task {
  const { world } = app.server;
  const [known] = world.projects.values();
  if (!known) throw new Error('no project');
  const projectId = `project_${project}`;
  const now = Date.now();
  world.projects.set(projectId, { ...known, id: projectId, name: project, updatedAt: now });
  return newTask(world, {
    projectId,
    title: `${project}的稿子`,
    content: '写完放在这里',
    creatorId: 'usr_demo',
    assigneeId: 'agent_aqi',
    status: 'in_progress',
    startedAt: now,
    workingSince: now,
  });
}

async function openTask(page: Page, project: string): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByRole('button', { name: new RegExp(`^${project}，`) }).tap();
  await page.getByTestId('task-seg-list').last().tap();
  await page.getByText(`${project}的稿子`, { exact: true }).last().tap();
  await page.getByTestId('task-activity').waitFor();
}

test('the work on a task is watched until it is delivered', async () => {
  const { world, watches } = app.server;
  const task = seedTask('花市');
  const page = await app.open();
  await openTask(page, '花市');
  const flow = page.getByTestId('task-flow');
  await flow.getByText('已订阅，实时执行过程将显示在这里').waitFor();
  const tell = (type: string, more: object) => {
    const session = taskSession(task);
    if (session) watches.tell(session, { type, ...more });
  };
  tell('thinking', { detail: '先看看去年的稿子' });
  tell('tool_start', { tool: { name: 'read' } });
  await flow.getByText('先看看去年的稿子').waitFor();
  await flow.getByText('读取文件').waitFor();

  // While the agent waits, nothing is live; after a lost connection its steps come back.
  const live = page.getByTestId('flow-live');
  ask(world, task, { text: '横的还是竖的？', targetId: 'usr_demo' });
  await live.waitFor({ state: 'detached' });
  app.server.faults.dropSockets();
  answer(world, task, world.user('usr_demo'), '竖的');
  await live.waitFor();
  await flow.getByText('先看看去年的稿子').waitFor();

  const picture = (name: string) => ({
    attachmentId: name,
    url: `/uploads/pictures/${name}.png`,
    width: 1280,
    height: 720,
  });
  const images = [picture('IMG_2062'), picture('IMG_2048')];
  task.artifacts.push({ kind: 'image', name: '海报', images, mobileOpenable: true });
  complete(world, task, world.user('agent_aqi'), '画好了');
  await flow.getByText('林见：竖的').waitFor();
  await flow.getByText(/^执行已结束 · /).waitFor();
  await page.getByTestId('artifact-row-0').tap();
  const title = page.getByTestId('artifact-viewer-title');
  await expect.poll(() => title.textContent()).toBe('海报 · 1 / 2');
  await swipeLeft(page);
  await expect.poll(() => title.textContent()).toBe('海报 · 2 / 2');
  await page.goBack();
  await title.waitFor({ state: 'detached' });
});

async function swipeLeft(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y: 400 }],
    });
  await touch('touchStart', 300);
  for (const x of [280, 240, 200, 160]) await touch('touchMove', x);
  await touch('touchEnd');
}

test('hundreds of events are read back to the first, over a bad network', async () => {
  const { world, faults } = app.server;
  const task = seedTask('庙会');
  const count = 210;
  for (let i = 0; i < count; i++)
    tellTask(world, task, 'usr_demo', 'noteAdded', { note: `第 ${i} 句。` });
  const page = await app.open();
  const call = '/api/tasks/:taskId/events';
  faults.fail(call, 500);
  await openTask(page, '庙会');
  const activity = page.getByTestId('task-activity');
  await activity.getByText('加载失败').waitFor();
  faults.clear();
  await activity.getByRole('button', { name: '重试' }).tap();
  await activity.getByText(`第 ${count - 1} 句。`).waitFor();

  faults.fail(call, 500, {}, 1);
  const retry = page.getByTestId('activity-tail').getByRole('button', { name: '重试' });
  const toEnd = () => page.getByText('任务 ID').last().scrollIntoViewIfNeeded();
  await toEnd();
  await retry.tap();
  const first = activity.getByText('第 0 句。');
  const readOn = async () => {
    await toEnd();
    return first.count();
  };
  await expect.poll(readOn, { timeout: 20_000 }).toBe(1);
  await page.getByTestId('activity-tail').waitFor({ state: 'detached' });

  // What is new comes on top, and takes nothing away below.
  tellTask(world, task, 'usr_demo', 'noteAdded', { note: '最后一句' });
  await activity.getByText('最后一句').waitFor();
  expect(await first.count()).toBe(1);
});
