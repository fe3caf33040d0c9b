import { afterAll, beforeAll, expect, it } from 'vitest';
import { type RunningServer, startServer } from '../start_server';
import { TestMember } from '../test_member';

type Json = Record<string, unknown>;

let server: RunningServer;
let demo: TestMember;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
  await demo.connect();
});
afterAll(() => server.close());

it('patches a mission card so that it ends up as the server has it', async () => {
  const mission = [...server.world.missions.values()].find((one) => one.status === 'active');
  const card = `/api/messages/${mission?.cardMessageId}/card`;
  const before = await demo.get<{ cardPayload: Json; version: number }>(card);
  // Nothing waits for the last one, and would change with it.
  const task = [...server.world.tasks.values()].findLast(
    (one) => one.missionId === mission?.missionId && one.status === 'todo',
  );
  await demo.call('PATCH', `/api/tasks/${task?.taskId}`, { action: 'cancel' });

  const update = await demo.next('msg.update', (one) => one.messageId === mission?.cardMessageId);
  const patch = update.cardPatch as {
    baseVersion: number;
    header: Json;
    rows: Json[];
    order: string[];
  };
  expect([patch.baseVersion, update.version]).toEqual([before.version, before.version + 1]);
  const rows = new Map((before.cardPayload.tasks as Json[]).map((row) => [row.taskId, row]));
  for (const row of patch.rows) rows.set(row.taskId, row);
  const patched = {
    ...before.cardPayload,
    ...patch.header,
    tasks: patch.order.map((taskId) => rows.get(taskId)),
    version: update.version,
  };
  expect(patched).toEqual((await demo.get<{ cardPayload: Json }>(card)).cardPayload);
});

it('tells the project when a question is answered, once', async () => {
  const task = [...server.world.tasks.values()].find((one) => one.question?.options);
  const path = `/api/tasks/${task?.taskId}/reply-input`;
  const waiting = () => demo.get<{ waitingMe: number }>('/api/projects/running');
  const before = (await waiting()).waitingMe;
  demo.received.length = 0;
  expect((await demo.call('POST', path, { optionIndex: 1 })).status).toBe(200);
  const change = await demo.next('project.changed');
  expect(change).toMatchObject({
    reason: 'task_changed',
    taskIds: [task?.taskId],
    today: true,
  });
  expect((await waiting()).waitingMe).toBe(before - 1);
  const { status, body } = await demo.call('POST', path, { optionIndex: 0 });
  expect([status, body.code]).toEqual([400, 'PROJECT_INVALID']);
});
