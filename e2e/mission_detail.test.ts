import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Mission, Task } from '../server/projects/records';
import { ask, complete, newTask } from '../server/projects/task_changes';
import { tellProject } from '../server/projects/telling';
import { journeyApp } from './support/journey_app';
import { tryAgain } from './support/try_again';

const app = journeyApp();

/** A new project whose only mission has an agent at work and another task after that. */
function seedMission(name: string): { mission: Mission; task: Task; next: Task } {
  const { world } = app.server;
  const [known] = world.projects.values();
  if (!known) throw new Error('no project');
  const now = Date.now();
  const project = { ...known, id: `project_${name}`, name, updatedAt: now };
  world.projects.set(project.id, project);
  const mission: Mission = {
    missionId: `mission_${name}`,
    projectId: project.id,
    name: `办好${name}`,
    description: '人人都**高兴**',
    initiatorId: 'usr_demo',
    coordinatorAgentId: 'agent_paidan',
    status: 'active',
    createdAt: now,
    updatedAt: now,
    swarm: false,
    nudges: [],
  };
  world.missions.set(mission.missionId, mission);
  const { missionId } = mission;
  const given = { projectId: project.id, missionId, content: '', creatorId: 'agent_paidan' };
  const running = {
    status: 'in_progress',
    startedAt: now,
    workingSince: now,
    assigneeId: 'agent_aqi',
  } as const;
  const task = newTask(world, { ...given, ...running, title: `${name}的场地` });
  const next = newTask(world, { ...given, title: `${name}的节目`, blockedBy: [task.taskId] });
  return { mission, task, next };
}

async function openMission(page: Page, { missionId }: Mission, project: string): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByRole('button', { name: new RegExp(`^${project}，`) }).tap();
  await page.getByTestId('project-chip-missions').last().tap();
  await page.getByTestId(`mission-row-${missionId}`).tap();
}

const status = (page: Page) => page.getByTestId('mission-cell-status');

test('a mission is followed live, until its coordinator has summed it up', async () => {
  const { world } = app.server;
  const { mission, task, next } = seedMission('晚会');
  const page = await app.open();
  await openMission(page, mission, '晚会');
  const row = page.getByTestId(`mission-task-${task.taskId}`);
  await row.getByText('进行中', { exact: true }).waitFor();
  await page.getByTestId(`mission-task-${next.taskId}`).getByText(task.title).waitFor();

  ask(world, task, { text: '礼堂还是操场？', targetId: 'usr_demo' });
  await row.getByText('等你回答', { exact: true }).waitFor();
  await status(page)
    .getByText(/^等你回答/)
    .waitFor();

  const aqi = world.user('agent_aqi');
  task.question = undefined;
  complete(world, task, aqi, '订好了礼堂');
  await row.getByText('订好了礼堂').waitFor();
  complete(world, next, aqi, '排好了');
  await status(page).getByText('等收口').waitFor();
  await page.getByText('2 张单都做完了，等派单员写收官总结').waitFor();
  app.server.faults.lose('POST /api/missions/:missionId/nudge-wrapup', 1);
  await page.getByTestId('project-nudge').tap();
  await page.getByText('已催派单员收口').waitFor();

  Object.assign(mission, { status: 'completed', summary: '都办好了', completedAt: Date.now() });
  const missionIds = [mission.missionId];
  tellProject(world, mission.projectId, { reason: 'mission_changed', missionIds });
  await page.getByTestId('mission-summary').getByText('都办好了').waitFor();
  await page.getByText('Mission 已关闭，新诉求请在会话中发起新 Mission').waitFor();
  await page.getByTestId('mission-wrapup').waitFor({ state: 'detached' });
  expect(await page.getByTestId('mission-danger').count()).toBe(0);
});

test('a mission is cancelled with what is left of it; a failure leaves it as it was', async () => {
  const { mission, next } = seedMission('路演');
  const page = await app.open();
  await openMission(page, mission, '路演');
  const cancel = async () => {
    await page.getByTestId('mission-danger').tap();
    await page.getByTestId('mission-confirm-body').last().getByText(next.title).waitFor();
    await page.getByRole('button', { name: '取消 Mission', exact: true }).last().tap();
  };
  const call = 'POST /api/missions/:missionId/cancel';
  app.server.faults.fail(call, 500, {}, 1);
  await cancel();
  await page.getByText(/^没能取消 Mission：/).waitFor();

  const letGo = app.server.faults.stall(call);
  await cancel();
  await page.getByText('取消中…').waitFor();
  letGo();
  await page.getByText('Mission 已取消 · 已完成任务的产出保留在项目中').waitFor();
  await status(page).getByText('已取消', { exact: true }).waitFor();
  expect(next.status).toBe('cancelled');
});

test('the swarm switch shows the choice at once, and takes it back when it is refused', async () => {
  const { mission } = seedMission('市集');
  const page = await app.open({ device: 'pad' });
  await openMission(page, mission, '市集');
  const swarm = page.getByRole('switch', { name: '蜂群并行' });
  const isOn = () => swarm.getAttribute('aria-checked');
  const call = 'PATCH /api/missions/:missionId';
  app.server.faults.fail(call, 403, { code: 'MISSION_FORBIDDEN' }, 1);
  await swarm.tap();
  await page.getByText('没能切换蜂群并行：你已经没有更改它的权限，已刷新成最新状态').waitFor();
  await expect.poll(isOn).toBe('false');

  const letGo = app.server.faults.stall(call);
  await swarm.tap();
  await expect.poll(isOn).toBe('true');
  expect(mission.swarm).toBe(false);
  letGo();
  await expect.poll(() => mission.swarm).toBe(true);
  expect(await isOn()).toBe('true');
});

test('a mission that cannot be loaded or is gone says so, and comes back when it can', async () => {
  const { world, faults } = app.server;
  const { mission } = seedMission('团建');
  const page = await app.open();
  const call = '/api/missions/:missionId';
  faults.fail(call, 500);
  await openMission(page, mission, '团建');
  const failure = page.getByText('这个 Mission 没能载入');
  await failure.waitFor();
  await tryAgain(page.getByRole('button', { name: '重试' }), faults, call);
  await status(page).waitFor();

  faults.fail(call, 500);
  tellProject(world, mission.projectId, { reason: 'mission_changed' });
  await page.getByText('Mission 没能刷新').waitFor();
  await status(page).waitFor();
  faults.clear();

  world.missions.delete(mission.missionId);
  tellProject(world, mission.projectId, { reason: 'mission_changed' });
  await failure.waitFor();
  await page.goBack();
  await page.getByTestId('project-chip-missions').waitFor();
});

test('a card in a conversation leads to its mission', async () => {
  const { world } = app.server;
  const mission = [...world.missions.values()].find(({ cardMessageId }) => cardMessageId);
  if (!mission?.sourceChannelId) throw new Error('no mission with a card');
  const page = await app.open();
  await page.locator(`[data-row="${mission.sourceChannelId}"]`).tap();
  await page
    .getByRole('button', { name: new RegExp(mission.name) })
    .last()
    .tap();
  await page.getByTestId('mission-identity').getByText(mission.name).waitFor();
});
