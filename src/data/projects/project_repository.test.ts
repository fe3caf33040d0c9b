import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setHostOnline } from '../../../server/projects/hosts';
import type { Task } from '../../../server/projects/records';
import { answer, ask, complete, newTask, start } from '../../../server/projects/task_changes';
import { type RunningServer, startServer } from '../../../server/start_server';
import { testAnswer } from '../../core/testing/test_answer';
import { MemoryKeyValueStorage } from '../../platform/key_value_storage';
import type { ProjectHome } from '../../protocol/project';
import type { ProjectLaneQuery } from '../../protocol/project_lane';
import type { ProjectTaskPatch } from '../../protocol/project_task_edit';
import { ClientProjectChangedEnvelope } from '../../protocol/server_envelopes';
import { kelvoRestClient } from '../api/kelvo_rest_client';
import { RestVerbs } from '../api/rest_verbs';
import { SteadyReads } from '../link/steady_reads';
import { testKeptEdits } from '../testing/test_kept_edits';
import type { ProjectLaneStore } from './lanes/lane_store';
import { type ProjectChangeBatch, ProjectNews } from './project_news';
import { ProjectRepository } from './project_repository';

const me = 'usr_demo';
/** The server of these tests is a real one, on a machine that may be busy. */
const until = (check: () => void) => vi.waitFor(check, 10_000);
let server: RunningServer;
let projectId: string;
let news: ProjectNews;
let projects: ProjectRepository;
/** The calls to the server, without their ids. */
let calls: string[];
let isAway: boolean;
/** What answers to changes wait for on their way back. */
let late: Promise<void> | undefined;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
});
afterAll(() => server.close());

beforeEach(() => {
  const { world, signIn } = server;
  const { token } = signIn.open('demo', 'demo1234');
  projectId = [...world.projects.values()].find(({ members }) => members.has(me))?.id ?? '';
  calls = [];
  isAway = false;
  late = undefined;
  const verbs = new RestVerbs({ server: server.url, readToken: () => token, onUnauthorized() {} });
  const get = verbs.get.bind(verbs);
  verbs.get = async (path, options) => {
    calls.push(path.split('/').at(-1) ?? '');
    return get(path, options);
  };
  const put = verbs.put.bind(verbs);
  verbs.put = async (...change) => {
    const wait = late;
    const answer = await put(...change);
    await wait;
    return answer;
  };
  const client = kelvoRestClient(verbs);
  const channels = { refreshBoundRow: vi.fn(), refreshRowsOfProject: vi.fn() };
  const reads = new SteadyReads();
  news = new ProjectNews({ client, channels, reads });
  const storage = new MemoryKeyValueStorage();
  projects = new ProjectRepository({
    client,
    news,
    reads,
    storage,
    kept: testKeptEdits(),
    memberId: () => me,
  });
  // What the link would bring.
  vi.spyOn(world, 'push').mockImplementation((_, kind, body) => {
    if (kind !== 'project.changed') return;
    const envelope = ClientProjectChangedEnvelope.fromJson(body);
    if (isAway) news.deferProjectChanged(envelope);
    else news.applyProjectChanged(envelope);
  });
});
afterEach(() => {
  projects.dispose();
  news.clearOnLogout();
  vi.restoreAllMocks();
});

function makeTask(title: string) {
  const { world } = server;
  const assigneeId = [...world.agents.keys()][0] ?? '';
  return newTask(world, { projectId, title, content: '', creatorId: me, assigneeId });
}

async function showBoard(query: ProjectLaneQuery): Promise<ProjectLaneStore> {
  const lanes = projects.lanesOf(projectId);
  lanes.attach();
  lanes.show(query);
  await until(() => expect(lanes.shown?.loaded).toBe(true));
  return lanes;
}

const rowOf = (lanes: ProjectLaneStore, taskId: string) =>
  lanes.shown?.lanes.flatMap(({ rows }) => rows).find((row) => row.taskId === taskId);

const laneOfTask = (lanes: ProjectLaneStore, taskId: string) =>
  lanes.shown?.lanes.find(({ rows }) => rows.some((row) => row.taskId === taskId))?.key;

test('a board follows what others do, by the changed rows alone', async () => {
  const task = makeTask('写周报');
  const beside = makeTask('写月报');
  start(server.world, beside, me, false);
  const lanes = await showBoard({ view: 'board' });
  const atOnce = () => rowOf(lanes, beside.taskId)?.concurrentCount ?? 0;
  const before = atOnce();
  expect(laneOfTask(lanes, task.taskId)).toBe('todo');
  calls = [];
  start(server.world, task, me, false);
  await until(() => expect(laneOfTask(lanes, task.taskId)).toBe('in_progress'));
  expect(atOnce()).toBe(before + 1);
  complete(server.world, task, server.world.user(me), '写好了');
  await until(() => expect(laneOfTask(lanes, task.taskId)).toBe('done'));
  expect(atOnce()).toBe(before);
  expect(calls).not.toContain('task-lanes');
});

test.each<ProjectLaneQuery>([{ view: 'list' }, { view: 'board', status: 'done' }])(
  'a computer that goes offline or comes back has the tasks loaded once more: %o',
  async (query) => {
    const { world } = server;
    const tasks = ['整理相册', '刻录光盘'].map(makeTask);
    for (const task of tasks) start(world, task, me, false);
    const { assigneeId = '' } = tasks[0] ?? {};
    const host = world.devices.get(world.agents.get(assigneeId)?.hostDeviceId ?? '');
    const lanes = await showBoard(query);
    const isAway = () =>
      lanes.shown?.stalledHosts.some(({ agentIds }) => agentIds.includes(assigneeId));
    for (const online of [false, true]) {
      calls = [];
      setHostOnline(world, host ?? expect.fail(), online);
      await until(() => expect(isAway()).toBe(!online));
      await until(() => expect(lanes.shown?.loading).toBe(false));
      expect(calls.filter((call) => call === 'task-lanes')).toHaveLength(1);
    }
  },
);

test('what the member does shows at once, with the counts', async () => {
  const homes: ProjectHome[] = [];
  projects.watchHome(projectId, { onValue: (home) => homes.push(home) });
  const lanes = await showBoard({ view: 'board' });
  await until(() => expect(homes).not.toEqual([]));
  const before = homes.at(-1)?.counts.todo ?? 0;
  const { taskId } = await projects.createProjectTask(projectId, {
    title: '订会议室',
    content: '',
  });
  expect(laneOfTask(lanes, taskId)).toBe('todo');
  expect(lanes.shown?.placed).toEqual(new Set([taskId]));
  await until(() => expect(homes.at(-1)?.counts.todo).toBe(before + 1));
  await projects.updateProjectTask(taskId, { action: 'cancel' });
  expect(laneOfTask(lanes, taskId)).toBeUndefined();
});

test.each<ProjectLaneQuery>([
  { view: 'board', by: 'mission' },
  { view: 'board', status: 'in_progress' },
])(
  'a question to the member joins what needs the member, and the tab hears of it',
  async (query) => {
    const task = makeTask('迁移赠送时长');
    start(server.world, task, me, false);
    const lanes = await showBoard(query);
    const waiting = () => lanes.needsMe.rows?.rows.some(({ taskId }) => taskId === task.taskId);
    expect(waiting()).toBe(false);
    const before = news.waitingMe.value;
    ask(server.world, task, { text: '要迁移吗？', targetId: me });
    await until(() => expect(waiting()).toBe(true));
    await until(() => expect(news.waitingMe.value).toBeGreaterThan(before));
    await projects.replyTaskInput(task.taskId, '要');
    await until(() => expect(waiting()).toBe(false));
  },
);

test('who is taken out of a project is no longer waited for there', async () => {
  const task = makeTask('选一个供应商');
  start(server.world, task, me, false);
  ask(server.world, task, { text: '选哪一家？', targetId: me });
  await until(() => expect(news.waitingMe.value).toBeGreaterThan(0));
  const { value: before } = news.waitingMe;
  const members = server.world.projects.get(projectId)?.members ?? new Map();
  const own = members.get(me);
  members.delete(me);
  news.applyProjectChanged(
    ClientProjectChangedEnvelope.fromJson({ projectId, reason: 'member_changed' }),
  );
  await until(() => expect(news.waitingMe.value).toBeLessThan(before));
  members.set(me, own);
});

test('everybody who watches a record shares one request, and a later one sees it at once', async () => {
  const seen: string[] = [];
  const watch = () =>
    projects.watchCard(projectId, { onValue: ({ name }) => seen.push(name), onError: () => {} });
  const stops = [watch(), watch()];
  await until(() => expect(seen).toHaveLength(2));
  expect(calls).toEqual([projectId]);
  for (const stop of stops) stop();
  seen.length = 0;
  watch()();
  expect(seen).toHaveLength(1);
});

test('of the records that nobody watches, six stay, and the first screens longest', async () => {
  const leave = (id: string) => projects.watchCard(id, { onValue() {} })();
  projects.watchHome(projectId, { onValue() {} })();
  await until(() => expect(projects.cachedHome(projectId)).toBeDefined());
  for (let card = 0; card < 20; card++) leave(`p${card}`);
  expect(projects.cachedHome(projectId)).toBeDefined();
});

test('what happened while the app was away is read on return, and told once', async () => {
  const task = makeTask('补测试');
  const lanes = await showBoard({ view: 'board' });
  const batches: ProjectChangeBatch[] = [];
  news.changes.listen((batch) => batches.push(batch));
  isAway = true;
  start(server.world, task, me, false);
  expect(laneOfTask(lanes, task.taskId)).toBe('todo');
  isAway = false;
  void news.handleConnectionState();
  await until(() => expect(laneOfTask(lanes, task.taskId)).toBe('in_progress'));
  const told = { projectIds: new Set([projectId]), reasons: new Set(['task_changed']) };
  expect(batches).toEqual([expect.objectContaining({ ...told, isPast: true })]);
});

test('a question shows that makes up for one that was answered while there was no link', async () => {
  const { world, faults } = server;
  const [before, later] = ['选颜色', '选大小'].map(makeTask) as [Task, Task];
  for (const task of [before, later]) start(world, task, task.assigneeId ?? '', true);
  ask(world, before, { text: '哪种？', targetId: me });
  projects.watchHome(projectId, { onValue: () => {} });
  const { needsMe } = await showBoard({ view: 'board' });
  const waiting = () => needsMe.rows?.rows.map(({ title }) => title);
  await until(() => expect(projects.cachedHome(projectId)).toBeDefined());
  expect(waiting()).toContain('选颜色');
  const push = vi.mocked(world.push);
  const hear = push.getMockImplementation();
  push.mockImplementation(() => {});
  answer(world, before, world.user(me), '红的');
  if (hear) push.mockImplementation(hear);
  // The counts that are held here stay old.
  faults.fail('/api/projects/:projectId/home', 503);
  void news.handleConnectionState();
  await until(() => expect(waiting()).not.toContain('选颜色'));
  ask(world, later, { text: '多大？', targetId: me });
  await until(() => expect(waiting()).toContain('选大小'));
  faults.clear();
});

test('a question shows that makes up for one that was answered before the first counts came', async () => {
  const { world, faults } = server;
  const [before, later] = ['选日期', '选地点'].map(makeTask) as [Task, Task];
  for (const task of [before, later]) start(world, task, task.assigneeId ?? '', true);
  ask(world, before, { text: '哪天？', targetId: me });
  const letGo = faults.hold('/api/projects/:projectId/home', 1);
  projects.watchHome(projectId, { onValue: () => {} });
  const { needsMe } = await showBoard({ view: 'board' });
  const waiting = () => needsMe.rows?.rows.map(({ title }) => title);
  answer(world, before, world.user(me), '周五');
  await until(() => expect(waiting()).not.toContain('选日期'));
  // The counts that come late stay old.
  faults.fail('/api/projects/:projectId/home', 503);
  letGo();
  await until(() => expect(projects.cachedHome(projectId)).toBeDefined());
  ask(world, later, { text: '哪里？', targetId: me });
  await until(() => expect(waiting()).toContain('选地点'));
  faults.clear();
});

test('the next member finds nothing of the one before', async () => {
  const seen = vi.fn();
  projects.watchHome(projectId, { onValue: seen, onError: seen });
  await showBoard({ view: 'list' });
  await until(() => expect(seen).toHaveBeenCalled());
  seen.mockClear();
  news.clearOnLogout();
  expect([projects.cachedHome(projectId), projects.lanesOf(projectId).shown]).toEqual([
    undefined,
    undefined,
  ]);
  await news.handleConnectionState();
  expect(seen).not.toHaveBeenCalled();
});

test('a late answer to a save does not bring back what another device has replaced since', async () => {
  const seen: (string | undefined)[] = [];
  projects.watchLocalEnv(projectId, { onValue: (env) => seen.push(env.localEnvPrompt) });
  const answer = testAnswer();
  late = answer.promise;
  const saving = projects.putMyProjectLocalEnv(projectId, '在 ~/work');
  await until(() => expect(seen.at(-1)).toBe('在 ~/work'));
  late = undefined;
  await projects.putMyProjectLocalEnv(projectId, '在 ~/code');
  answer.resolve();
  await saving;
  expect(seen.at(-1)).toBe('在 ~/code');
});

test('a saved text shows at once, and an older answer does not take it away again', async () => {
  const { taskId } = makeTask('挂横幅');
  const seen: (string | undefined)[] = [];
  projects.watchTask(projectId, taskId, { onValue: ({ task }) => seen.push(task?.content) });
  await until(() => expect(seen).toEqual(['']));
  const letGo = server.faults.hold('GET /api/tasks/:taskId', 1);
  calls = [];
  const reading = projects.reloadTask(projectId, taskId);
  await until(() => expect(calls).toContain(taskId));
  await projects.updateProjectTask(taskId, { title: '挂横幅', content: '三条', contentRev: 0 });
  expect(seen.at(-1)).toBe('三条');
  letGo();
  await reading;
  expect(new Set(seen)).toEqual(new Set(['', '三条']));
  expect(seen.lastIndexOf('')).toBe(0);
});

test('a change to a task that was made has not failed, though nobody confirmed it', async () => {
  const { taskId, title } = makeTask('印传单');
  const given = { projectId, content: '', creatorId: me };
  const change = (patch: ProjectTaskPatch) => projects.updateProjectTask(taskId, patch);
  for (const patch of [
    { title: '印海报', content: '两百张', contentRev: 0 },
    { assigneeId: '' },
    { parallel: true },
    { limitMinutes: 30 },
    { holdAfterDone: true },
    { action: 'cancel' },
    { action: 'reopen' },
  ] as const) {
    server.faults.cut('PATCH /api/tasks/:taskId', 1);
    await expect(change(patch), JSON.stringify(patch)).rejects.toThrow();
    server.faults.lose('PATCH /api/tasks/:taskId', 1);
    await change(patch);
  }
  const task = server.world.tasks.get(taskId);
  Object.assign(task ?? {}, { wantedResources: ['打印机'], heldResources: ['裁纸刀'] });
  for (const [call, act] of [
    ['POST /api/tasks/:taskId/stop-waiting', () => projects.stopWaiting(taskId)],
    ['POST /api/tasks/:taskId/release-resources', () => projects.releaseResources(taskId)],
  ] as const) {
    server.faults.cut(call, 1);
    await expect(act(), call).rejects.toThrow();
    server.faults.lose(call, 1);
    await act();
  }
  newTask(server.world, { ...given, title: '贴海报', blockedBy: [taskId] });
  server.faults.lose('POST /api/tasks/:taskId/complete', 1);
  const { status, summary } = await projects.completeProjectTask(taskId, '印好了');
  expect([status, summary]).toEqual(['done', '印好了']);
  server.faults.cut('POST /api/tasks/:taskId/release', 1);
  await expect(projects.releaseHeldTask(taskId)).rejects.toThrow();
  server.faults.lose('POST /api/tasks/:taskId/release', 1);
  expect((await projects.releaseHeldTask(taskId)).task.hold.holdRelease?.byId).toBe(me);
  expect(server.world.tasks.get(taskId)?.title).not.toBe(title);
});

test('a change to a project that was made has not failed, though nobody confirmed it', async () => {
  const { members, channels } = server.world.projects.get(projectId) ?? {};
  const guest = [...server.world.users.keys()].find((id) => !members?.has(id)) ?? '';
  const [group = ''] = channels?.keys() ?? [];
  const project = `/api/projects/${projectId}`;
  for (const [call, change] of [
    [`PATCH ${project}`, () => projects.updateProject(projectId, { name: '春天的展览' })],
    [`PATCH ${project}`, () => projects.updateProject(projectId, { background: '' })],
    [`PUT ${project}/my-local-env`, () => projects.putMyProjectLocalEnv(projectId, '在 ~/展览')],
    [`POST ${project}/members`, () => projects.addProjectMember(projectId, guest)],
    [
      `PUT ${project}/members/${guest}/duty`,
      () => projects.putProjectMemberDuty(projectId, guest, '布展'),
    ],
    [`DELETE ${project}/members/${guest}`, () => projects.removeProjectMember(projectId, guest)],
    [`DELETE ${project}/channels/${group}`, () => projects.unbindProjectChannel(projectId, group)],
    [`POST ${project}/channels`, () => projects.bindProjectChannel(projectId, group)],
  ] as const) {
    server.faults.cut(call, 1);
    await expect(change(), call).rejects.toThrow();
    server.faults.lose(call, 1);
    expect(await change(), call).toBeTruthy();
  }
});

test('what happens right after the answer to the member is not taken for its echo', async () => {
  const task = makeTask('核对账单');
  start(server.world, task, me, false);
  ask(server.world, task, { text: '含税吗？', targetId: me });
  const lanes = await showBoard({ view: 'group' });
  const isOpen = () =>
    lanes.shown?.groups.some(({ open }) => open.rows.some(({ taskId }) => taskId === task.taskId));
  expect(isOpen()).toBe(true);
  await projects.replyTaskInput(task.taskId, '含');
  await until(() => expect(lanes.shown?.loading).toBe(false));
  complete(server.world, task, server.world.user(me), '核对完了');
  await until(() => expect(isOpen()).toBe(false));
});

test('an unfolded group goes on to show what its assignee has done', async () => {
  const task = makeTask('寄出样品');
  start(server.world, task, me, false);
  const lanes = await showBoard({ view: 'group' });
  const ended = () =>
    lanes.shown?.groups.find(({ assigneeId }) => assigneeId === task.assigneeId)?.terminal ??
    expect.fail();
  await lanes.pages.more(ended());
  complete(server.world, task, server.world.user(me), '寄了');
  await until(() => expect(ended().rows[0]?.taskId).toBe(task.taskId));
});

test('an open task is read again only when it may show what has changed', async () => {
  const { world } = server;
  const [before, other] = ['选好颜色', '订机票'].map(makeTask) as [Task, Task];
  const given = { projectId, title: '刷墙', content: '', creatorId: me };
  const { taskId } = newTask(world, { ...given, blockedBy: [before.taskId] });
  const waitedFor: (string | undefined)[] = [];
  projects.watchTask(projectId, taskId, {
    onValue: ({ task }) => waitedFor.push(task?.waitingOn[0]?.status),
  });
  await until(() => expect(waitedFor).toEqual(['todo']));
  const isReadAfter = async (change: () => void) => {
    const told = new Promise((resolve) => news.changes.listen(resolve));
    calls = [];
    change();
    await told;
    await new Promise((resolve) => setTimeout(resolve));
    return calls.includes(taskId);
  };
  // Whether a task that is heard of for the first time waits for the open one is not known.
  expect(await isReadAfter(() => start(world, other, me, false))).toBe(true);
  await until(() => expect(waitedFor).toHaveLength(2));
  expect(await isReadAfter(() => ask(world, other, { text: '几点？', targetId: me }))).toBe(false);
  expect(await isReadAfter(() => start(world, before, me, false))).toBe(true);
  await until(() => expect(waitedFor).toEqual(['todo', 'todo', 'in_progress']));
});

test("what the member chose on their other device is not taken for this one's answer", async () => {
  const task = makeTask('选颜色');
  start(server.world, task, task.assigneeId ?? '', true);
  ask(server.world, task, { text: '哪种？', options: ['红的', '蓝的'], targetId: me });
  const asked = await projects.updateProjectTask(task.taskId, { limitMinutes: 30 });
  await projects.replyTaskInputWith(task.taskId, { optionIndex: 0 });
  expect(await projects.answeredTask(asked, { optionIndex: 1 })).toBeUndefined();
  expect(await projects.answeredTask(asked, { optionIndex: 0 })).toBeDefined();
});
