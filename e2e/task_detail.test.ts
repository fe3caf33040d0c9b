import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Task } from '../server/projects/records';
import { answer, ask, complete, newTask } from '../server/projects/task_changes';
import { tellTask } from '../server/projects/telling';
import { journeyApp } from './support/journey_app';
import { tryAgain } from './support/try_again';
import { untilStill } from './support/until_still';

const app = journeyApp();

/** A new project with one task that an agent works on, and another that waits for it. */
function seedTask(name: string): { task: Task; next: Task } {
  const { world } = app.server;
  const [known] = world.projects.values();
  if (!known) throw new Error('no project');
  const project = { ...known, id: `project_${name}`, name, updatedAt: Date.now() };
  world.projects.set(project.id, project);
  const given = { projectId: project.id, content: '写完放在这里', creatorId: 'usr_demo' };
  const running = {
    status: 'in_progress',
    startedAt: Date.now(),
    assigneeId: 'agent_aqi',
  } as const;
  const task = newTask(world, { ...given, ...running, title: `${name}的稿子` });
  const next = newTask(world, { ...given, title: `${name}的海报`, blockedBy: [task.taskId] });
  return { task, next };
}

async function openTask(page: Page, { title }: Task, project: string): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByRole('button', { name: new RegExp(`^${project}，`) }).tap();
  await page.getByTestId('task-seg-list').last().tap();
  await page.getByText(title, { exact: true }).last().tap();
}

const status = (page: Page) => page.getByTestId('task-strip-status-val').last();

test('a task is followed live, from its question to its end', async () => {
  const { world } = app.server;
  const { task, next } = seedTask('春游');
  const page = await app.open();
  await openTask(page, next, '春游');
  // What it depends on leads there.
  await page.getByTestId(`task-dep-${task.taskId}`).tap();
  await page.getByRole('heading', { name: task.title }).waitFor();
  await expect.poll(() => status(page).textContent()).toContain('进行中');

  ask(world, task, { text: '去山里还是海边？', targetId: 'usr_demo' });
  await page.getByTestId('task-ask-banner').getByText('去山里还是海边？').waitFor();
  await expect.poll(() => status(page).textContent()).toContain('等你回答');

  answer(world, task, world.user('agent_paidan'), '海边');
  await page.getByTestId('task-answered-banner').getByText('海边', { exact: true }).waitFor();
  await page.getByTestId('task-ask-banner').waitFor({ state: 'detached' });

  world.tasks.delete(task.taskId);
  tellTask(world, task, 'usr_demo', 'edited');
  await page.getByText('任务不存在或已不可见').waitFor();
});

test('a task that cannot be loaded is tried again; without a network the last of it stays', async () => {
  const { task } = seedTask('年货');
  const page = await app.open();
  const call = '/api/tasks/:taskId';
  app.server.faults.fail(call, 500);
  await openTask(page, task, '年货');
  await page.getByText('没能载入任务').waitFor();
  await tryAgain(page.getByRole('button', { name: '重试' }), app.server.faults, call);
  await status(page).waitFor();

  app.server.faults.cut(call);
  const failure = page.waitForEvent('requestfailed');
  tellTask(app.server.world, task, 'usr_demo', 'edited');
  await failure;
  await untilStill(page);
  await status(page).waitFor();
});

test('changes of the text are lost neither on the way back nor with the end of the task', async () => {
  const { next } = seedTask('校庆');
  const page = await app.open();
  await openTask(page, next, '校庆');
  await page.getByTestId('task-content-edit').tap();
  await page.getByTestId('task-content-body').fill('横版，\n竖版也要');
  // Whatever sends a form, the page stays.
  await page.evaluate(() => document.querySelector('form')?.requestSubmit());
  await page.goBack();
  await page.getByRole('button', { name: '继续编辑' }).tap();
  next.status = 'cancelled';
  app.server.faults.fail('PATCH /api/tasks/:taskId', 400, { error: '任务已经结束' }, 1);
  await page.getByTestId('task-content-save').tap();
  await page.getByTestId('task-content-error').getByText('任务已经结束').waitFor();
  const { world } = app.server;
  world.tasks.delete(next.taskId);
  tellTask(world, next, 'usr_demo', 'edited');
  await page.getByText('任务不存在或已不可见').waitFor();
  expect(await page.getByTestId('task-content-body').inputValue()).toContain('竖版也要');
  await page.getByTestId('contacts-nav-back').last().tap();
  await page.getByTestId('task-content-discard').tap();
  await status(page).waitFor({ state: 'detached' });
});

test.each(['begins', 'vanishes'])(
  'what was written before a new start can be copied out when the task %s meanwhile',
  async (end) => {
    const { next } = seedTask(`秋游${end}`);
    const project = `秋游${end}`;
    const page = await app.open();
    await openTask(page, next, project);
    await page.getByTestId('task-content-edit').tap();
    const body = page.getByTestId('task-content-body');
    await body.fill('竖版也要');
    await page.reload();
    const { world } = app.server;
    if (end === 'begins') next.status = 'in_progress';
    await openTask(page, next, project);
    await status(page).waitFor();
    if (end === 'begins') await page.getByTestId('task-content-edit').tap();
    else {
      world.tasks.delete(next.taskId);
      tellTask(world, next, 'usr_demo', 'edited');
    }
    await expect.poll(() => body.inputValue()).toBe('竖版也要');
    await page
      .getByTestId('task-content-error')
      .getByText(/复制出来/)
      .waitFor();
    await page.getByTestId('task-content-cancel').tap();
    await body.waitFor({ state: 'detached' });
    expect(await page.getByTestId('task-content-edit').count()).toBe(0);
  },
);

test('a text that was saved on a weak line is done with, and can be changed again at once', async () => {
  const { next } = seedTask('元宵');
  const page = await app.open();
  await openTask(page, next, '元宵');
  const edit = page.getByTestId('task-content-edit');
  const body = page.getByTestId('task-content-body');
  await edit.tap();
  await body.fill('横版');
  app.server.faults.delay('GET /api/tasks/:taskId', 4000);
  await page.getByTestId('task-content-save').tap();
  await page.getByText('已保存任务书').waitFor();
  await edit.tap();
  expect(await body.inputValue()).toBe('横版');
  await body.fill('横版，竖版也要');
  await page.getByTestId('task-content-save').tap();
  await expect.poll(() => next.content).toBe('横版，竖版也要');
});

test('a text that was saved just before a new start does not come back over a newer one', async () => {
  const { next } = seedTask('中秋');
  const page = await app.open();
  await openTask(page, next, '中秋');
  await page.getByTestId('task-content-edit').tap();
  await page.getByTestId('task-content-body').fill('横版');
  const letGo = app.server.faults.hold('PATCH /api/tasks/:taskId');
  await page.getByTestId('task-content-save').tap();
  await expect.poll(() => next.content).toBe('横版');
  await page.reload();
  letGo();
  await openTask(page, next, '中秋');
  await page.getByText('横版', { exact: true }).waitFor();
  next.content = '竖版';
  next.contentRev++;
  tellTask(app.server.world, next, 'usr_demo', 'edited');
  await page.getByText('竖版', { exact: true }).waitFor();
  await page.getByTestId('task-content-edit').tap();
  expect(await page.getByTestId('task-content-body').inputValue()).toBe('竖版');
});

test('only what the member has changed takes the place of a newer text, and only after a question', async () => {
  const { next } = seedTask('端午');
  const page = await app.open();
  await openTask(page, next, '端午');
  const edit = page.getByTestId('task-content-edit');
  const body = page.getByTestId('task-content-body');
  const save = page.getByTestId('task-content-save');
  const trouble = page.getByTestId('task-content-error');
  await edit.tap();
  await page.getByTestId('task-content-title').fill('端午的横幅');
  Object.assign(next, { content: '竖版', contentRev: 1 });
  await save.tap();
  await trouble.waitFor();
  expect(await body.inputValue()).toBe('竖版');
  await save.tap();
  await expect.poll(() => [next.title, next.content]).toEqual(['端午的横幅', '竖版']);

  await edit.tap();
  await body.fill('横版');
  await page.reload();
  Object.assign(next, { content: '两版', contentRev: 3 });
  await openTask(page, next, '端午');
  await edit.tap();
  await trouble.getByText('内容已有更新').waitFor();
  expect(await body.inputValue()).toBe('横版');
  await save.tap();
  await page.getByText('现在是「两版」，保存会换成你写的。').waitFor();
  expect(next.content).toBe('两版');
  await page.getByRole('button', { name: '换成我写的' }).tap();
  await expect.poll(() => next.content).toBe('横版');
});

test('a text is saved without its page, too: a failure is told, and what was written waits there', async () => {
  const { faults } = app.server;
  const { next } = seedTask('冬至');
  const page = await app.open();
  await openTask(page, next, '冬至');
  const edit = page.getByTestId('task-content-edit');
  const body = page.getByTestId('task-content-body');
  const call = 'PATCH /api/tasks/:taskId';
  const saveAndLeave = async (more?: string) => {
    const letServerAnswer = faults.stall(call);
    await page.getByTestId('task-content-save').tap();
    if (more) await body.fill(more);
    await page.goBack();
    if (more) await page.getByTestId('task-content-discard').tap();
    await status(page).waitFor({ state: 'detached' });
    return letServerAnswer;
  };
  await edit.tap();
  await body.fill('横版');
  const letFail = await saveAndLeave();
  faults.fail(call, 500, {}, 1);
  letFail();
  await page.getByText('没能保存任务书', { exact: true }).waitFor();

  await page.getByText(next.title, { exact: true }).last().tap();
  await edit.tap();
  expect(await body.inputValue()).toBe('横版');
  const letSave = await saveAndLeave('横版，再加一句');
  const saved = page.waitForResponse((answer) => answer.request().method() === 'PATCH');
  letSave();
  await (await saved).finished();
  await untilStill(page);
  // What has arrived does not come back over a newer text.
  Object.assign(next, { content: '竖版', contentRev: 2 });
  await page.reload();
  await openTask(page, next, '冬至');
  await edit.tap();
  expect(await body.inputValue()).toBe('竖版');
});

test('who gives up what they wrote, while the server refuses it, does not undo the newer text next time', async () => {
  const { next } = seedTask('立春');
  const page = await app.open();
  await openTask(page, next, '立春');
  await page.getByTestId('task-content-edit').tap();
  const title = page.getByTestId('task-content-title');
  await title.fill('横幅');
  const letServerAnswer = app.server.faults.stall('PATCH /api/tasks/:taskId');
  await page.getByTestId('task-content-save').tap();
  await title.fill('横幅两条');
  await page.goBack();
  const discard = page.getByTestId('task-content-discard');
  await discard.waitFor();
  Object.assign(next, { content: '竖版', contentRev: 1 });
  letServerAnswer();
  await page.getByTestId('task-content-error').waitFor();
  await discard.tap();
  await status(page).waitFor({ state: 'detached' });
  await page.getByText(next.title, { exact: true }).last().tap();
  await page.getByText('竖版').waitFor();
  await page.getByTestId('task-content-edit').tap();
  expect(await page.getByTestId('task-content-body').inputValue()).toBe('竖版');
});

test('a text that came too late can be saved once the task is sent back', async () => {
  const { world } = app.server;
  const { next } = seedTask('重阳');
  const page = await app.open();
  await openTask(page, next, '重阳');
  await page.getByTestId('task-content-edit').tap();
  await page.getByTestId('task-content-body').fill('横版');
  complete(world, next, world.user('usr_demo'), '做完了');
  const save = page.getByTestId('task-content-save');
  await save.tap();
  await page.getByTestId('task-content-error').waitFor();
  expect(await save.isDisabled()).toBe(true);
  next.status = 'todo';
  tellTask(world, next, 'usr_demo', 'reopened');
  await save.tap();
  await expect.poll(() => next.content).toBe('横版');
});

test('on a tablet, a task opens in the pane of its project', async () => {
  const { task } = seedTask('义卖');
  const page = await app.open({ device: 'pad' });
  await openTask(page, task, '义卖');
  await status(page).waitFor();
  const box = await status(page).boundingBox();
  expect(box?.x).toBeGreaterThan(370);
  await page.goBack();
  await page.getByTestId('task-seg-list').last().waitFor();
});

test('a card in a conversation leads to its task, or back to the project if that is gone', async () => {
  const { world } = app.server;
  const { task } = seedTask('团拜');
  const page = await app.open();
  const [channelId = ''] = world.projects.get(task.projectId)?.channels.keys() ?? [];
  await page.locator(`[data-row="${channelId}"]`).tap();
  tellTask(world, task, 'agent_aqi', 'completed');
  const card = page.getByRole('button', { name: `任务「${task.title}」，查看任务详情` });
  await card.tap();
  await status(page).waitFor();
  await page.goBack();
  await page.goBack();

  world.tasks.delete(task.taskId);
  await card.tap();
  await page.getByText('任务不存在或已不可见').waitFor();
  await page.getByRole('heading', { name: '任务详情' }).waitFor({ state: 'detached' });
  await page.getByTestId('project-chip-tasks').waitFor();
});
