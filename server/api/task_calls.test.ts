import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import type { Task } from '../projects/records';
import { timeLedgerOf } from '../projects/time_ledger';
import { type RunningServer, startServer } from '../start_server';
import { TestMember } from '../test_member';

type Json = Record<string, unknown>;

let server: RunningServer;
let demo: TestMember;
let colleague: TestMember;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
  colleague = await TestMember.signIn(server, 'demo2');
  await colleague.connect();
});
beforeEach(() => {
  colleague.received.length = 0;
});
afterAll(() => server.close());

const taskWhere = (test: (task: Task) => boolean): Task => {
  const task = [...server.world.tasks.values()].find(test);
  if (!task) throw new Error('no such task');
  return task;
};

const change = async ({ taskId }: Task, patch: Json): Promise<Json> => {
  const { body } = await demo.call('PATCH', `/api/tasks/${taskId}`, patch);
  const told = await colleague.next('project.changed');
  expect(told.taskIds).toContain(taskId);
  return body.data as Json;
};

it.each([{ parallel: true }, { holdAfterDone: true }])('others hear of %o', async (patch) => {
  const task = taskWhere(({ status, assigneeId }) => status === 'todo' && !assigneeId);
  expect(await change(task, patch)).toMatchObject(patch);
});

it('counts the edits of a text from its first', async () => {
  const task = taskWhere(({ status }) => status === 'todo');
  const { contentRev } = task;
  expect(contentRev).toBe(0);
  expect(await change(task, { contentRev, content: '换一种写法' })).toMatchObject({
    contentRev: 1,
  });
});

it('tells a change of hands that begins the work anew from a plain one', async () => {
  const task = taskWhere(({ execAlert, assigneeId }) => Boolean(execAlert && assigneeId));
  const fromId = task.assigneeId;
  await change(task, { assigneeId: 'agent_review', restart: true });
  const told = task.events.findLast(({ event }) => event === 'reassigned');
  expect(told).toMatchObject({ fromId, targetId: 'agent_review', routeKind: 'restart' });
  expect([task.execAlert, task.workedMs]).toEqual([undefined, 0]);
});

it.each(['complete', 'cancel'])(
  'stops the time of a task that nobody began at its %s',
  async (way) => {
    const task = taskWhere(({ status, creatorId }) => status === 'todo' && creatorId === demo.id);
    if (way === 'cancel') await change(task, { action: 'cancel' });
    else await demo.call('POST', `/api/tasks/${task.taskId}/complete`, { summary: '已经有了' });
    const timesAfter = (ms: number) => {
      const { rows, totalMs } = timeLedgerOf(task, Date.now() + ms);
      return { rows, totalMs };
    };
    expect(timesAfter(60_000)).toEqual(timesAfter(0));
  },
);

it('leaves a mission that has ended out of the board, also when it is asked for', async () => {
  const missions = [...server.world.missions.values()];
  const ids = missions.filter(({ projectId }) => projectId === 'proj_member');
  const query = `view=board&by=mission&missionIds=${ids.map((one) => one.missionId).join()}`;
  const board = await demo.get<{ missionLanes: Json[] }>(
    `/api/projects/proj_member/task-lanes?${query}`,
  );
  const active = ids.filter(({ status }) => status === 'active').map((one) => one.missionId);
  expect(board.missionLanes.map((one) => one.missionId).sort()).toEqual(active.sort());
  expect(active.length).toBeLessThan(ids.length);
});
