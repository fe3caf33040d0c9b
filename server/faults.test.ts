/*
 * Drives the fault switches of a running server through a signed-in member and checks what a
 * client sees of them. Server and member are shared by all tests, so the faults are cleared after
 * each one; otherwise an endless fault would leak into the next test.
 */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { type RunningServer, startServer } from './start_server';
import { TestMember } from './test_member';

let server: RunningServer;
let demo: TestMember;

beforeAll(async () => {
  server = await startServer({ port: 0, pace: 0, life: false });
  demo = await TestMember.signIn(server, 'demo');
});
afterEach(() => server.faults.clear());
afterAll(() => server.close());

it('fails the next call only, by path or by pattern', async () => {
  const path = '/api/channels/ch_product/messages';
  server.faults.fail('GET /api/channels/:channelId/messages', 409, { code: 'BUSY' }, 1);
  // This fault has no limit and names the same path, so the GETs below also prove that the method
  // is told apart.
  server.faults.fail(`POST ${path}`, 500);
  const { status, body } = await demo.call('GET', path);
  expect([status, body.code]).toEqual([409, 'BUSY']);
  expect((await demo.call('GET', path)).status).toBe(200);
});

it('cuts the connection, answers slowly, or with a body of the test', async () => {
  server.faults.cut('/api/channels/badge', 1);
  await expect(demo.call('GET', '/api/channels/badge')).rejects.toThrow('fetch failed');
  // The cut was used up by the call before, and this answer is used up by the next, so the delay
  // further down meets the real answer.
  server.faults.answer('/api/channels/badge', { ok: true, data: 'nonsense' }, 1);
  expect((await demo.call('GET', '/api/channels/badge')).body.data).toBe('nonsense');
  server.faults.delay('/api/channels/badge', 80);
  const begun = Date.now();
  expect((await demo.call('GET', '/api/channels/badge')).status).toBe(200);
  // One millisecond of slack, as timer and clock may round differently.
  expect(Date.now() - begun).toBeGreaterThanOrEqual(79);
});

it('refuses sockets, ignores or refuses identify, and holds envelopes back', async () => {
  server.faults.refuseSockets = true;
  await expect(demo.connect()).rejects.toThrow('503');
  server.faults.refuseSockets = false;
  server.faults.refuseIdentify = { code: 'SERVER_UNAVAILABLE', error: '请稍后重试' };
  expect(await demo.connect()).toMatchObject({ ok: false, code: 'SERVER_UNAVAILABLE' });
  server.faults.clear();
  expect(await demo.connect()).toMatchObject({ ok: true });

  server.faults.heldKinds.add('msg.new');
  const frame = { channelId: 'ch_trio', text: '听得到吗', clientMsgId: 'c-9-abcdef' };
  demo.send('msg.send', frame);
  // A later request whose answer is not held back: once it has come, a missing msg.new means
  // something, without a fixed wait.
  demo.send('session.cmd', { requestId: 'r1', action: 'list', agentId: 'agent_aqi' });
  await demo.next('session.result');
  expect(demo.received.some((one) => one.kind === 'msg.new')).toBe(false);
  server.faults.clear();
  demo.send('msg.send', frame);
  await demo.next('msg.new', (one) => one.clientMsgId === frame.clientMsgId);
});
