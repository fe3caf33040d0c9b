/*
 * Drives the archive controller through a fake client that keeps one record: an update merges its
 * patch into it, and a read returns what it then holds. Each test builds its own set with
 * `archive()` and replaces single calls to make them fail, hang or answer late. The clock is fake
 * in every test, so a timed wait ends only when the test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { SteadyReads } from '../../../data/link/steady_reads';
import { AgentArchiveView, type AgentPatch } from '../../../protocol/agent_archive';
import { DeviceView } from '../../../protocol/device';
import { AgentModelView } from '../../../protocol/model';
import { AgentArchiveController } from './agent_archive_controller';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const record = {
  id: 'agent_1',
  name: '阿启',
  owner: { id: 'u_owner' },
  hostingEnabled: true,
  thinkingLevel: 'low',
  hostDeviceId: 'd1',
};
const refusal = (code: string) => new KelvoApiError({ status: 409, error: '服务器的话', code });

/**
 * The viewer owns the agent unless another id is given; `agent` replaces single fields of the
 * record.
 */
function archive(viewerId = 'u_owner', agent: object = record) {
  let current = { ...record, ...agent };
  const client = {
    getAgentArchive: vi.fn(async () => AgentArchiveView.fromJson(current)),
    updateAgent: vi.fn(async (_: string, patch: AgentPatch) => {
      // Kept for later calls, so a read after a save returns the saved value, even while the
      // controller still holds that save's answer back.
      current = { ...current, ...patch };
      return AgentArchiveView.fromJson(current);
    }),
    listDevices: vi.fn(async (): Promise<DeviceView[]> => []),
    fetchUserDetail: vi.fn(async () => ({ isFriend: false })),
    createFriendRequest: vi.fn(async () => false),
    uploadFile: vi.fn(async () => ({ url: '/uploads/new.png' })),
  };
  const warmPicture = vi.fn(async (_: string): Promise<unknown> => undefined);
  const setup = { agentId: 'agent_1', viewerId, client, warmPicture, reads: new SteadyReads() };
  return { client, warmPicture, controller: new AgentArchiveController(setup) };
}

type Client = ReturnType<typeof archive>['client'];
const deleted = AgentArchiveView.fromJson({ ...record, status: 'deleted' });

// Ownership is checked first, which spares the owner the lookup. For a visitor, a failed lookup
// counts as no friendship, and the status is `loaded` regardless because it is set before the
// lookup starts.
test('an owner is never asked for friendship; a visitor who cannot be looked up may ask for it', async () => {
  const own = archive();
  await own.controller.load();
  expect(own.controller.friendAction.value).toBe('message');
  expect(own.client.fetchUserDetail).not.toHaveBeenCalled();

  const others = archive('u_visitor');
  others.client.fetchUserDetail.mockRejectedValue(new Error());
  await others.controller.load();
  expect(others.controller.status.value).toBe('loaded');
  expect(others.controller.friendAction.value).toBe('add');
});

test('a failure stays on screen until another try succeeds', async () => {
  const { client, controller } = archive();
  client.getAgentArchive.mockRejectedValueOnce(new Error());
  await controller.load();
  // Listening starts after the first load, so its result is put in by hand. A `loading` between
  // the two entries would mean that the retry had cleared the failure from the screen.
  const seen: string[] = [controller.status.value];
  controller.status.listen((status) => seen.push(status));
  await controller.load();
  expect(seen).toEqual(['error', 'loaded']);
});

// Deletion can show in two ways: as a record whose status is `deleted`, or as an error with the
// code `AGENT_DEACTIVATED`. Both must end in `gone`, and the error must not escape from `onNews`.
test.each([
  ['a record', (client: Client) => client.getAgentArchive.mockResolvedValueOnce(deleted)],
  [
    'a refusal',
    (client: Client) => client.getAgentArchive.mockRejectedValueOnce(refusal('AGENT_DEACTIVATED')),
  ],
])('an agent that was deleted elsewhere is gone: %s says so', async (_, answer) => {
  const { client, controller } = archive();
  await controller.load();
  // Set up only after the load; otherwise the load would use up the one-time answer meant for the
  // read in `onNews`.
  answer(client);
  await controller.onNews();
  expect(controller.status.value).toBe('gone');
});

test('a switch shows its target at once, tells of it after a while, and falls back when it fails', async () => {
  const { client, controller } = archive();
  await controller.load();
  const { hosting } = controller;
  let fail = (_: Error) => {};
  // The first update hangs until the test calls `fail`, which leaves time to look at the switch
  // while its change is running.
  client.updateAgent.mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject;
    }),
  );
  const first = controller.toggleHosting();
  // A second press during the change is dropped: it has no outcome and sends no request.
  expect(await controller.toggleHosting()).toBeUndefined();
  expect([hosting.value, hosting.slow.value]).toEqual([false, false]);
  vi.advanceTimersByTime(200);
  expect(hosting.slow.value).toBe(true);
  // Each setting has its own pending change, so this one goes through while hosting still waits.
  expect(await controller.toggleProjectManage()).toMatchObject({
    message: '已授权：Agent 可创建与管理项目',
  });
  fail(new Error());
  expect(await first).toEqual({ message: '保存失败', failed: true });
  // An `undefined` value means that no change is pending, so the switch shows the record again,
  // where hosting never stopped being on.
  expect([hosting.value, hosting.slow.value]).toEqual([undefined, false]);
  expect(controller.cell.value?.hostingEnabled).toBe(true);
  expect(client.updateAgent.mock.calls.map(([, patch]) => patch)).toEqual([
    { hostingEnabled: false },
    { projectManage: true },
  ]);
});

// The level on show is the pending one, or else the record's. Three notices are expected: the
// pending value is set, the record changes, the pending value is cleared. Were it cleared before
// the record changed, `low` would flash up in between.
test('the new value is in the record before the change ends', async () => {
  const { controller } = archive();
  await controller.load();
  const shown: (string | undefined)[] = [];
  const look = () => shown.push(controller.thinking.value ?? controller.cell.value?.thinkingLevel);
  controller.thinking.listen(look);
  controller.cell.listen(look);
  // The current level and an unknown one both end without an outcome and without a notice, so
  // neither adds to `shown`.
  expect(await controller.setThinking('low')).toBeUndefined();
  expect(await controller.setThinking('without end')).toBeUndefined();
  await controller.setThinking('high');
  expect(shown).toEqual(['high', 'high', 'high']);
});

// The first row has no device name, so the message falls back to the id. An empty host id counts
// as not bound yet, which changes the wording; choosing the present host does nothing.
test.each([
  ['d1', { deviceId: 'd2' }, '宿主已改绑到「d2」'],
  ['', { deviceId: 'd2', deviceName: '台式机' }, '已绑定宿主设备「台式机」'],
  ['d2', { deviceId: 'd2' }, undefined],
])('a host change from "%s" to %o says %s', async (hostDeviceId, device, message) => {
  const { controller } = archive('u_owner', { hostDeviceId });
  await controller.load();
  expect((await controller.rehost(DeviceView.fromJson(device)))?.message).toBe(message);
});

test('without a device to choose the member hears how to get one', async () => {
  const { client, controller } = archive();
  // Listing devices needs no loaded record. An empty list gives an outcome to tell the member, but
  // not as a failure.
  const { devices, outcome } = await controller.loadDevices();
  expect([devices, outcome?.failed]).toEqual([undefined, false]);
  client.listDevices.mockRejectedValue(refusal(''));
  expect((await controller.loadDevices()).outcome).toEqual({ message: '服务器的话', failed: true });
});

// The first column is either how the request is answered or the code of its refusal.
// `DUPLICATE_PENDING` has a text of its own in the controller, while `OTHER` has none and shows
// the server's. After a refusal the member can ask again.
test.each([
  ['accepted', 'message', '你和 阿启 已互为好友'],
  ['waiting', 'sent', '好友申请已发送，等待其所属人审批'],
  ['DUPLICATE_PENDING', 'add', '已发送过申请，等待审批'],
  ['OTHER', 'add', '服务器的话'],
])('a friend request that ends in %s leaves the member with %s', async (end, action, message) => {
  const { client, controller } = archive('u_visitor');
  await controller.load();
  client.createFriendRequest.mockImplementation(async () => {
    if (end === 'accepted' || end === 'waiting') return end === 'accepted';
    throw refusal(end);
  });
  expect((await controller.addFriend())?.message).toBe(message);
  expect(controller.friendAction.value).toBe(action);
});

// Not being friends turns only `message` back into `add`; `sent` stays until a check finds a
// friendship.
test('news of friends changes the action, but a request that waits stays sent', async () => {
  const { client, controller } = archive('u_visitor');
  await controller.load();
  await controller.addFriend();
  await controller.onFriendChanged();
  expect(controller.friendAction.value).toBe('sent');
  // Holds for one check; the next gets the usual `false` again, which ends the friendship.
  client.fetchUserDetail.mockResolvedValueOnce({ isFriend: true });
  await controller.onFriendChanged();
  expect(controller.friendAction.value).toBe('message');
  await controller.onFriendChanged();
  expect(controller.friendAction.value).toBe('add');
});

test('a new avatar shows once its picture is there, and after five seconds in any case', async () => {
  const { controller, warmPicture } = archive();
  await controller.load();
  // This picture never arrives, so only the time limit can end the wait.
  warmPicture.mockReturnValue(new Promise(() => {}));
  const saving = controller.saveAvatar(new Blob());
  await vi.advanceTimersByTimeAsync(4999);
  // The server already has the new avatar, and a read now would show it too early. News is
  // therefore skipped while the avatar is being saved.
  await controller.onNews();
  expect(controller.cell.value?.avatar).toBeUndefined();
  await vi.advanceTimersByTimeAsync(1);
  expect(await saving).toEqual({ message: '已保存', failed: false });
  expect(controller.cell.value?.avatar).toBe('/uploads/new.png');
});

test('a silent refresh does not undo what was changed while it ran', async () => {
  const { client, controller } = archive();
  await controller.load();
  let answer = (_: AgentArchiveView) => {};
  // Holds back the answer to the refresh until the test calls `answer`, after the save has ended.
  client.getAgentArchive.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const refresh = controller.refreshSilently();
  await controller.setThinking('max');
  // This answer still says `low`. The cell lays the changes made since the request over it, so
  // `max` survives.
  answer(AgentArchiveView.fromJson(record));
  await refresh;
  expect(controller.cell.value?.thinkingLevel).toBe('max');
});

test('what another model can do is read until that works', async () => {
  const { client, controller } = archive();
  await controller.load();
  // The first read after the model change gets no reply; the next one brings `modelReasoning`. The
  // five seconds below leave time for that second try.
  client.getAgentArchive
    .mockRejectedValueOnce(KelvoApiError.noReply())
    .mockResolvedValue(AgentArchiveView.fromJson({ ...record, modelReasoning: true }));
  controller.applyModelUpdate(AgentModelView.fromJson({ modelName: 'new' }));
  await vi.advanceTimersByTimeAsync(5000);
  expect(controller.cell.value?.modelReasoning).toBe(true);
});
