import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ChannelMemberDirectory } from '../../../data/channels/channel_member_directory';
import { KnownMembers } from '../../../data/channels/known_members';
import { SteadyReads } from '../../../data/link/steady_reads';
import { settled } from '../../../data/testing/message_stand_ins';
import type { ChannelSummary } from '../../../protocol/channel';
import { ChannelMemberLite } from '../../../protocol/channel_member';
import { AgentModelView } from '../../../protocol/model';
import { UserCard } from '../../../protocol/user_card';
import { UserDetailResult } from '../../../protocol/user_detail';
import { TestChat } from '../../chat/testing/test_chat';
import { ChatDetailController } from './chat_detail_controller';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

const member = (id: string, more = {}) => ChannelMemberLite.of({ id, name: id, ...more });

const agentFacts = { account: 'aqi', memberType: 'agent', title: '助理' };
const modelFacts = { modelName: 'Pro', modelState: 'ok', owner: { id: 'me' } };

/** The server's first page has `listed`; it gives `others` only when asked for them. */
async function open(
  row: Partial<ChannelSummary>,
  {
    listed = [member('me'), member('u_lin')],
    others = [] as ChannelMemberLite[],
    cards = [] as UserCard[],
    answers = Promise.resolve(),
  } = {},
) {
  const world = new TestChat(row);
  world.learn(cards);
  const fetchMembers = vi.fn(async (_: string, { ids }: { ids?: readonly string[] }) => ({
    items: ids ? others.filter(({ id }) => ids.includes(id)) : listed,
    nextCursor: undefined,
  }));
  const members = new ChannelMemberDirectory({
    known: new KnownMembers(),
    reads: new SteadyReads(),
    client: {
      fetchChannelMemberPage: fetchMembers,
      fetchChannelAgents: async () => ({ items: [], nextCursor: undefined }),
    },
    currentMemberId: () => 'me',
  });
  const client = {
    fetchUserDetail: vi.fn(async (id: string) => {
      await answers;
      return UserDetailResult.fromJson({ ...agentFacts, id });
    }),
    getAgent: vi.fn(async (id: string) => {
      await answers;
      return AgentModelView.fromJson({ ...modelFacts, id });
    }),
    renameGroup: vi.fn(async ({ name }: { name: string }) => ({
      name: `${name}！`,
      announcement: undefined,
      announcementTs: undefined,
    })),
    fetchChannelBatch: async () => ({ channels: [], missing: [] }),
    setAnnouncement: vi.fn(async (_: string, text: string) => ({
      name: '群',
      announcement: text,
      announcementTs: 9,
    })),
  };
  const chat = world.open();
  const { channels, presence, contacts } = world;
  const reads = new SteadyReads();
  const setup = { chat, channels, members, presence, contacts, client, reads };
  const detail = new ChatDetailController(setup);
  await settled();
  return { world, chat, client, detail, fetchMembers };
}

const group = { channelType: 'group', creatorId: 'u_boss', memberCount: 3 };

test('a creator whom the page of members lacks is looked up, and leads them', async () => {
  const { detail, fetchMembers } = await open(group, { others: [member('u_boss')] });
  expect(detail.members.value.map(({ id, isCreator }) => [id, isCreator])).toEqual([
    ['u_boss', true],
    ['me', false],
    ['u_lin', false],
  ]);
  expect(fetchMembers).toHaveBeenCalledTimes(2);
});

test('a creator who cannot be found is looked up only once', async () => {
  const { detail, fetchMembers } = await open(group);
  await detail.memberPages?.refresh();
  await settled();
  expect(fetchMembers.mock.calls.filter(([, { ids }]) => ids)).toHaveLength(1);
  expect(detail.members.value.map(({ id }) => id)).toEqual(['me', 'u_lin']);
});

test('what others change shows at once, though the conversation is covered; many changes as one', async () => {
  const { world, chat, detail } = await open({ ...group, creatorId: 'me' });
  chat.setForeground(false);
  const told = vi.fn();
  detail.vm.listen(told);
  world.channels.setMutedLocal('c', true);
  world.setRow({ name: '新名', status: 'dissolved' });
  await settled();
  expect(told).toHaveBeenCalledOnce();
  expect(detail.vm.value).toMatchObject({ name: '新名', muted: true, notice: 'dissolved' });

  world.channels.removeChannelLocal('c');
  await settled();
  expect(detail.vm.value).toBeUndefined();
});

test('a group takes the texts that the server stored, the name a little later', async () => {
  const { world, client, detail } = await open(group);
  const row = () => world.channels.channelOf('c');
  await detail.renameGroup('新名', 300);
  expect(row()?.name).toBe('群');
  vi.advanceTimersByTime(300);
  expect(row()?.name).toBe('新名！');
  await detail.setAnnouncement('周四发版');
  expect(row()).toMatchObject({ announcement: '周四发版', announcementTs: 9 });

  client.renameGroup.mockRejectedValue(KelvoApiError.noReply());
  await expect(detail.renameGroup('又一个', 0)).rejects.toThrow(KelvoApiError);
  expect(row()?.name).toBe('新名！');
});

test('of two names the one that was given last stays, though the first is confirmed later', async () => {
  const { world, client, detail } = await open(group);
  let confirm = () => {};
  const confirmed = new Promise<void>((resolve) => {
    confirm = resolve;
  });
  const rename = client.renameGroup.getMockImplementation();
  client.renameGroup.mockImplementationOnce(async (group) => {
    await confirmed;
    return rename?.(group) as ReturnType<typeof client.renameGroup>;
  });
  const first = detail.renameGroup('甲', 0);
  await detail.renameGroup('乙', 0);
  confirm();
  await first;
  expect(world.channels.channelOf('c')?.name).toBe('乙！');
});

const agentChat = { channelType: 'dm', peerId: 'agent_a', name: '阿启' };

test('an agent is shown with its work and its model, which is read once', async () => {
  const { world, client, detail } = await open(agentChat);
  expect(client.getAgent).toHaveBeenCalledOnce();
  expect(detail.modelVm.value).toMatchObject({ isOwner: true, model: { modelName: 'Pro' } });
  expect(detail.dmHead.value).toMatchObject({ handle: '@aqi', bio: '助理', statusText: '离线' });

  const busy = { state: 'executing', anyBusy: true };
  world.agentDoes('agent_a', { ...busy, busyChannelIds: ['c'] });
  await settled();
  expect(detail.dmHead.value).toMatchObject({ dot: 'busy', statusText: '正在为本会话工作' });
  world.agentDoes('agent_a', { state: 'disabled' });
  await settled();
  expect(detail.vm.value?.notice).toBe('peerDisabled');
  expect(detail.dmHead.value).toMatchObject({ dot: 'disabled', statusText: '已停用' });

  const told = vi.fn();
  detail.modelVm.listen(told);
  const { model } = detail.modelVm.value ?? {};
  if (model) detail.applyModelUpdate({ ...model, hostDeviceOnline: true });
  expect(told).not.toHaveBeenCalled();
});

test('an agent that is known shows whole at once, with room for its model until that can be read', async () => {
  let refuse = () => {};
  const answers = new Promise<void>((_, reject) => {
    refuse = () => reject(KelvoApiError.noReply());
  });
  const cards = [UserCard.of({ ...agentFacts, id: 'agent_a' })];
  const { client, detail } = await open(agentChat, { cards, answers });
  expect(detail.dmHead.value).toMatchObject({ handle: '@aqi', bio: '助理' });
  refuse();
  await settled();
  expect(detail.modelVm.value).toEqual({ isOwner: false });
  client.getAgent.mockResolvedValueOnce(AgentModelView.fromJson(modelFacts));
  await vi.advanceTimersByTimeAsync(1000);
  expect(detail.modelVm.value).toMatchObject({ model: { modelName: 'Pro' } });
});

test('answers that come after the page has closed change nothing', async () => {
  const { chat, client, detail } = await open(agentChat);
  const before = detail.modelVm.value;
  detail.dispose();
  const told = vi.spyOn(chat, 'applyPeerModel');
  detail.applyModelUpdate(await client.getAgent('agent_b'));
  expect([detail.modelVm.value, told.mock.calls.length]).toEqual([before, 0]);
});
