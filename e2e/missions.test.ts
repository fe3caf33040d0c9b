import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { Mission, Task } from '../server/projects/records';
import { complete, newTask } from '../server/projects/task_changes';
import { journeyApp } from './support/journey_app';
import { tryAgain } from './support/try_again';

const app = journeyApp();

interface Plan {
  readonly missions: readonly Mission[];
  addTask(title: string, task?: Partial<Task>): Task;
}

/** A new project with so many missions; its tasks belong to the first. */
function seedProject(name: string, count: number, status: Mission['status'] = 'active'): Plan {
  const { world } = app.server;
  const [known] = world.projects.values();
  if (!known) throw new Error('no project');
  const now = Date.now();
  const project = { ...known, id: `project_${name}`, name, updatedAt: now, channels: new Map() };
  world.projects.set(project.id, project);
  const missions = Array.from({ length: count }, (_, i): Mission => {
    const missionId = `mission_${name}_${i}`;
    const at = now - i * 60_000;
    return {
      missionId,
      projectId: project.id,
      name: `${name}第${i + 1}场`,
      description: '',
      initiatorId: 'usr_demo',
      coordinatorAgentId: 'agent_paidan',
      status,
      createdAt: at,
      updatedAt: at,
      swarm: false,
      nudges: [],
    };
  });
  for (const mission of missions) world.missions.set(mission.missionId, mission);
  return {
    missions,
    addTask: (title, task) =>
      newTask(world, {
        projectId: project.id,
        missionId: missions[0]?.missionId,
        title,
        content: '',
        creatorId: 'usr_demo',
        ...task,
      }),
  };
}

const running = { status: 'in_progress', assigneeId: 'agent_aqi', startedAt: 1 } as const;
const heldBack = { status: 'done', doneAt: 1, holdAfterDone: true, heldSince: Date.now() } as const;

async function openProject(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: /^项目/ }).tap();
  await page.getByRole('button', { name: new RegExp(`^${name}，`) }).tap();
}

const laneOf = (page: Page, name: string) => page.getByRole('region', { name, exact: true });
const toggle = (lane: Locator, name: string) => lane.getByRole('button', { name, exact: true });
const stageOf = (lane: Locator, status: string) =>
  lane.locator(`[data-testid^="lane-sec:"][data-testid$="|${status}"]`);

test('a mission unfolds on the board, and moves on with its tasks', async () => {
  const { world, faults } = app.server;
  const { missions, addTask } = seedProject('巡展', 2);
  const task = addTask('布展：第一天', running);
  const held = addTask('画册定稿', heldBack);
  const next = addTask('印画册', { blockedBy: [held.taskId] });
  const name = missions[0]?.name ?? '';
  const page = await app.open();
  await openProject(page, '巡展');
  const lane = laneOf(page, name);
  await lane.getByTestId(`runner:${task.taskId}`).getByText('布展', { exact: true }).waitFor();

  const call = '/api/missions/:missionId/lanes';
  faults.fail(call, 500);
  await toggle(lane, name).tap();
  await tryAgain(lane.getByRole('button', { name: '没能载入，点此重试' }), faults, call);
  await stageOf(lane, 'in_progress').getByTestId(`card:${task.taskId}`).waitFor();

  complete(world, task, world.user('agent_aqi'), '布置好了');
  await stageOf(lane, 'in_progress').waitFor({ state: 'hidden' });
  await lane.getByText('2/3').waitFor();

  await lane.getByRole('button', { name: '放行', exact: true }).tap();
  await page.getByText(`已放行，${next.title} 可以开工`).waitFor();
  expect(held.heldSince).toBeUndefined();
});

test('missions that were left open are open the next time', async () => {
  const { missions, addTask } = seedProject('年会', 2);
  const task = addTask('定菜单');
  const [left, other] = missions.map(({ name }) => name);
  const page = await app.open();
  await openProject(page, '年会');
  const isOpen = (name = '') => toggle(laneOf(page, name), name).getAttribute('aria-expanded');
  const card = page.getByTestId(`card:${task.taskId}`);
  await toggle(laneOf(page, left ?? ''), left ?? '').tap();
  await card.waitFor();
  await page.reload();
  await openProject(page, '年会');
  await card.waitFor();
  expect([await isOpen(left), await isOpen(other)]).toEqual(['true', 'false']);
});

test('a long mission that is closed under its head stays in sight', async () => {
  const { missions, addTask } = seedProject('集市', 12);
  for (let i = 0; i < 12; i += 1) addTask(`第 ${i} 个摊位`);
  const name = missions[0]?.name ?? '';
  const page = await app.open();
  await openProject(page, '集市');
  const lane = laneOf(page, name);
  await toggle(lane, name).tap();
  await lane.getByRole('button', { name: '另 10 张' }).tap();
  await lane.getByRole('button', { name: '展开更多 7 条' }).tap();
  const last = lane.getByText('第 11 个摊位');
  await last.scrollIntoViewIfNeeded();
  const top = async () => Math.round((await toggle(lane, name).boundingBox())?.y ?? Number.NaN);
  const before = await top();
  await toggle(lane, name).tap();
  await last.waitFor({ state: 'detached' });
  expect(Math.abs((await top()) - before)).toBeLessThan(2);
  await page.getByRole('button', { name: '展开更多 4 场' }).tap();
  await laneOf(page, '集市第12场').scrollIntoViewIfNeeded();
});

test('the missions of a project are listed page by page, those that have ended apart', async () => {
  const { missions } = seedProject('讲座', 60);
  const [ended] = missions;
  if (ended) Object.assign(ended, { status: 'cancelled', completedAt: Date.now() });
  const page = await app.open();
  const call = '/api/projects/:projectId/missions';
  app.server.faults.fail(call, 500);
  await openProject(page, '讲座');
  await page.getByTestId('project-chip-missions').last().tap();
  await page.getByText('Mission 列表没能载入').waitFor();
  await tryAgain(page.getByRole('button', { name: '重试' }), app.server.faults, call);
  const rows = page.getByTestId(/^mission-row-/);
  await expect.poll(() => rows.count()).toBe(51);

  const more = page.getByRole('button', { name: '展开更多 9 个' });
  app.server.faults.cut(call);
  await more.tap();
  await page.getByText('没有取到更多 Mission，请检查网络后重试').waitFor();
  app.server.faults.clear();
  await more.tap();
  await expect.poll(() => rows.count()).toBe(60);
  await page.getByRole('button', { name: '收起' }).tap();
  await expect.poll(() => rows.count()).toBe(59);
});

test('a project without missions leads to where they begin', async () => {
  seedProject('茶会', 0);
  const page = await app.open();
  await openProject(page, '茶会');
  await page.getByTestId('project-chip-missions').last().tap();
  await page.getByRole('button', { name: '去绑定群发起' }).tap();
  await page.getByText('还没有绑定群').waitFor();
});
