import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { AgentModelView } from '../../protocol/model';
import { UserDetailResult } from '../../protocol/user_detail';
import { ProfileController } from './profile_controller';

const orgLine = { orgName: '星河', deptPath: ['设计部'] };
const people: Record<string, object> = {
  u_lin: { id: 'u_lin', name: '林', title: '总监', remark: '', isFriend: true, orgLine },
  u_new: { id: 'u_new', name: '新人' },
  a_bot: { id: 'a_bot', name: '阿启', memberType: 'agent', orgLine },
};

function setUp(first: { id: string; isAgent?: boolean }) {
  const client = {
    getAgent: vi.fn(async (id: string) => AgentModelView.fromJson({ id, owner: { id: 'u_lin' } })),
    fetchUserDetail: vi.fn(async (id: string) => UserDetailResult.fromJson(people[id])),
    createFriendRequest: vi.fn(async () => false),
  };
  const contacts = {
    isAgentMember: () => undefined,
    ensureLoaded: vi.fn(async () => {}),
    setFriendRemark: vi.fn(async (_: string, text: string) => text || undefined),
    removeFriend: vi.fn(async () => {}),
  };
  const controller = new ProfileController({ memberId: 'me', client, contacts }, first);
  return { client, contacts, controller, now: () => controller.view.value };
}

test('who turns out to be an agent is shown as one, and asked for as one from then on', async () => {
  const { client, controller, now } = setUp({ id: 'a_bot', isAgent: false });
  await controller.load();
  expect(now().data).toMatchObject({ kind: 'agent', orgLine: '星河 · 设计部' });
  client.fetchUserDetail.mockRejectedValue(KelvoApiError.noReply());
  await controller.load();
  expect(now()).toMatchObject({ status: 'loaded', data: { kind: 'agent', orgLine: '' } });
  client.getAgent.mockRejectedValue(KelvoApiError.noReply());
  await controller.load();
  expect(now()).toMatchObject({ status: 'error', data: undefined });
});

test('a step back shows at once what was there, and keeps it when it cannot be read again', async () => {
  const { client, controller, now } = setUp({ id: 'a_bot', isAgent: true });
  await controller.load();
  await controller.navigate('a_bot');
  expect(now().depth).toBe(1);
  await controller.navigate('u_lin', '阿启 的归属人');
  expect(now()).toMatchObject({
    depth: 2,
    data: { remark: undefined, orgLine: '星河 · 设计部 · 总监' },
  });
  client.getAgent.mockRejectedValue(KelvoApiError.noReply());
  const back = controller.back();
  expect(now()).toMatchObject({ depth: 1, status: 'loaded', data: { kind: 'agent' } });
  await back;
  expect(now()).toMatchObject({ status: 'loaded', data: { orgLine: '星河 · 设计部' } });
});

test('the answer for somebody whom the card has left changes nothing', async () => {
  const { client, controller, now } = setUp({ id: 'u_new', isAgent: false });
  let answer = (_: UserDetailResult) => {};
  client.fetchUserDetail.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const first = controller.load();
  await controller.navigate('u_lin');
  answer(UserDetailResult.fromJson(people.u_new));
  await first;
  expect(now()).toMatchObject({ subjectId: 'u_lin', data: { user: { name: '林' } } });
  controller.dispose();
});

test('a friend request counts as sent unless it fails; accepted at once, it makes a friend', async () => {
  const { client, contacts, controller, now } = setUp({ id: 'u_new', isAgent: false });
  await controller.load();
  client.createFriendRequest.mockRejectedValueOnce(new KelvoApiError({ status: 409, error: '' }));
  const failing = controller.addFriend();
  expect(now().reqSent).toBe(true);
  await expect(failing).rejects.toThrow();
  expect(now().reqSent).toBe(false);

  expect(await controller.addFriend()).toBe(false);
  expect(now()).toMatchObject({ reqSent: true, data: { isFriend: false } });
  client.createFriendRequest.mockResolvedValueOnce(true);
  expect(await controller.addFriend()).toBe(true);
  expect(now()).toMatchObject({ data: { isFriend: true } });
  expect(contacts.ensureLoaded).toHaveBeenCalledWith({ force: true });
});
