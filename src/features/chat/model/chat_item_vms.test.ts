/*
 * Checks what an open chat shows, from single message rows to the header, the notice and the
 * device switch. A test prepares a TestChat, opens a chat on it, feeds it messages or events as
 * the server would send them, waits with settled() for the rows to catch up, and then reads the
 * values of the chat. The world and the clock are made anew before each test. Tests that need
 * another kind of chat replace the world before they open it, because an open chat stays tied to
 * the world it came from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { message, settled } from '../../../data/testing/message_stand_ins';
import { ChannelMemberLite } from '../../../protocol/channel_member';
import { GuideAgentLite } from '../../../protocol/guide_agent';
import type { Message } from '../../../protocol/message';
import { AgentModelView } from '../../../protocol/model';
import {
  ClientChannelMemberUpdatedEnvelope,
  ClientChannelUpsertEnvelope,
  ClientMsgRecalledEnvelope,
} from '../../../protocol/server_envelopes';
import { UserCard } from '../../../protocol/user_card';
import { TestChat } from '../testing/test_chat';
import type { ChatMessageVm } from './chat_item_vms';
import { noticeText } from './chat_notice';

/**
 * Local time and not UTC, so that texts such as 12:00 hold in whatever time zone the tests run.
 */
const noon = new Date(2025, 0, 15, 12).getTime();
const minute = 60_000;
const directChat = { channelType: 'dm', peerId: 'agent_1', name: '小助手' };
let world: TestChat;

beforeEach(() => {
  // Only these three are faked; promises still resolve by themselves, so awaiting works without
  // moving the clock.
  vi.useFakeTimers({ now: noon, toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  world = new TestChat();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * The values are spread last, so a case can override the sender as well as add fields.
 */
const agentSays = (id: string, ts: number, values: Partial<Message> = {}) =>
  message(id, ts, { senderId: 'agent_1', senderName: '小助手', senderType: 'agent', ...values });
const ownMessage = (id: string, values: Partial<Message> = {}) =>
  message(id, noon, { senderId: 'me', ...values });

/**
 * Opens the chat in the present world, so cards and names have to be learned before this is
 * called.
 */
async function vmOf(shown: Message): Promise<ChatMessageVm | undefined> {
  const chat = await world.openWith([shown]);
  await settled();
  return chat.messageRows.get(`msg-${shown.id}`)?.value;
}

test.each<[string, Message, Partial<ChatMessageVm>]>([
  [
    'my own, under my present name',
    ownMessage('a', { senderName: '旧名' }),
    { senderKind: 'me', glyph: '我', avatarUrl: 'me.png', timeText: '12:00' },
  ],
  [
    'of a person',
    message('a', noon, { senderId: 'li', senderName: '李雷' }),
    { senderKind: 'human', glyph: '李', avatarUrl: 'li.png' },
  ],
  ['of an agent', agentSays('a', noon), { senderKind: 'agent', glyph: '小', accent: 'cobalt' }],
  ['of somebody without a name', message('a', noon), { glyph: '?' }],
  [
    'with mentions',
    message('a', noon, { mentions: ['all', 'nobody', 'li'] }),
    { mentionIds: ['all', 'li'], mentionNames: ['所有人', '李雷'] },
  ],
  [
    'of an agent, whose mentions are only text',
    agentSays('a', noon, { mentions: ['all'] }),
    { mentionIds: [], mentionNames: [] },
  ],
])('a message %s', async (_, shown, expected) => {
  world.learn([UserCard.of({ id: 'li', name: '李雷', avatar: 'li.png' })]);
  // Compares just the fields that a case lists; the others may be anything.
  expect(await vmOf(shown)).toMatchObject(expected);
});

test.each<[string, 'dm' | 'group', Partial<Message>, string, string, string | undefined]>([
  ['my own', 'group', { senderId: 'me' }, 'me', '你撤回了一条消息', 'a'],
  [
    'my own picture',
    'group',
    { senderId: 'me', msgType: 'image' },
    'me',
    '你撤回了一条消息',
    undefined,
  ],
  ['mine, by another', 'group', { senderId: 'me' }, 'boss', '老板 撤回了一条消息', undefined],
  ["another's, by me", 'group', {}, 'me', '你撤回了一条消息', undefined],
  ["the peer's", 'dm', {}, 'other', '对方撤回了一条消息', undefined],
])('recalled: %s', async (_, channelType, values, byId, recallText, reEditText) => {
  // Made again for each case because the same recall reads differently by chat: a direct chat says
  // 对方 where a group gives the name.
  world = new TestChat({ channelType, peerId: 'other' });
  const chat = await world.openWith([message('a', noon, values)]);
  const recall = { channelId: 'c', messageId: 'a', byId, byName: '老板' };
  world.messages.applyRecall(ClientMsgRecalledEnvelope.of(recall));
  await settled();
  const vm = chat.messageRows.get('msg-a')?.value;
  expect([vm?.recallText, vm?.reEditText]).toEqual([recallText, reEditText]);
});

test('a mission card shows its people, and what its coordinator does', async () => {
  world.learn(['agent_1', 'li', 'han'].map((id) => UserCard.of({ id, avatar: `${id}.png` })));
  // The last two assignees must yield no picture: one has no card, and the other's id is a number
  // where a string is expected.
  const cardPayload = {
    coordinatorAgentId: 'agent_1',
    initiatorId: 'li',
    tasks: [{ assigneeId: 'han' }, { assigneeId: 'unknown' }, { assigneeId: 7 }],
  };
  const chat = await world.openWith([message('a', noon, { msgType: 'missionCard', cardPayload })]);
  const vm = () => chat.messageRows.get('msg-a')?.value;
  await settled();
  expect([...(vm()?.cardAvatars.keys() ?? [])]).toEqual(['agent_1', 'li', 'han']);
  expect(vm()?.presenceDot).toBe('idle');
  // The card is already on show, so its dot has to follow the coordinator's presence without a new
  // message.
  world.agentDoes('agent_1', { state: 'executing', anyBusy: true });
  await settled();
  expect(vm()?.presenceDot).toBe('busy');
});

// Exactly five minutes, 300,000 ms, still folds the second message under the first; one
// millisecond more gives it a separator of its own. The other cases share one time, so there it is
// the sender, the recall or the card that prevents folding.
test.each<[string, Partial<Message>, Partial<Message>, string, boolean]>([
  ['five minutes apart', {}, { ts: noon + 5 * minute }, 'sep-a msg-a msg-b', true],
  ['longer apart', {}, { ts: noon + 5 * minute + 1 }, 'sep-a msg-a sep-b msg-b', false],
  ['of two senders', {}, { senderId: 'li' }, 'sep-a msg-a msg-b', false],
  ['the first recalled', { status: 'recalled' }, {}, 'sep-a msg-a msg-b', false],
  ['the second a card', {}, { msgType: 'approvalCard' }, 'sep-a msg-a msg-b', false],
])('two messages %s', async (_, first, second, keys, folded) => {
  const chat = await world.openWith([message('a', noon, first), message('b', noon, second)]);
  await settled();
  expect(chat.keys.value.join(' ')).toBe(keys);
  expect(chat.messageRows.get('msg-b')?.value.folded).toBe(folded);
});

test('separators move on with the day', async () => {
  const chat = await world.openWith([message('a', noon)]);
  await settled();
  expect(chat.separatorRows.get('sep-a')?.value).toBe('12:00');
  // Thirteen hours after noon is one o'clock the next day, so the same separator has to name
  // yesterday.
  vi.setSystemTime(noon + 13 * 60 * minute);
  // The arrival has the rows built again at the new time. It was sent a millisecond after the
  // first message, so it adds no separator.
  world.arrive(message('b', noon + 1));
  await settled();
  expect(chat.separatorRows.get('sep-a')?.value).toBe('昨天 12:00');
});

test('agents that think or work in the background have rows below the messages', async () => {
  const busy = { state: 'executing', anyBusy: true, busyChannelIds: ['c'] };
  const backgroundWork = [{ channelId: 'c', kind: 'bash', count: 1, startedAt: noon - minute }];
  const chat = await world.openWith([agentSays('a', noon - 4 * minute)]);
  for (const id of ['agent_1', 'agent_2', 'agent_3', 'agent_4']) world.agentDoes(id, busy);
  world.agentDoes('agent_5', { state: 'online', backgroundWork });
  // This agent is now both busy here and at work in the background; it must get the thinking row
  // alone, without a second one.
  world.agentDoes('agent_1', { ...busy, backgroundWork });
  await settled();
  // The first two keys are the separator and the message. Four agents are busy but three thinking
  // rows are the most shown, so agent_4 has none.
  expect(chat.keys.value.slice(2)).toEqual([
    'think-agent_1',
    'think-agent_2',
    'think-agent_3',
    'bgw-agent_5',
  ]);
  // Folded because the row follows a message of the same agent from four minutes ago, within the
  // five that messages have too. The next row follows another agent and stands by itself.
  expect(chat.thinkingRows.get('think-agent_1')?.value).toMatchObject({
    name: '小助手',
    folded: true,
  });
  expect(chat.thinkingRows.get('think-agent_2')?.value).toMatchObject({
    name: 'Agent',
    folded: false,
  });
  expect(chat.bgWork.value).toEqual([
    { agentId: 'agent_5', name: 'Agent', text: '后台命令运行中', startedAt: noon - minute },
  ]);
  expect(chat.bgWorkClock.textOf('bgw-agent_5', noon).value).toBe('1 分钟');
  // Stopping reaches agent_4 too, though it has no row, but not agent_5, whose work is only in the
  // background.
  expect(chat.stopTargetIds()).toEqual(['agent_1', 'agent_2', 'agent_3', 'agent_4']);

  // What an agent begins to write takes the place of its row.
  world.arrive(agentSays('b', noon, { status: 'streaming', text: '' }));
  await settled();
  // agent_1 loses its thinking row to the message, even though the text is still empty.
  expect(chat.keys.value.slice(2, 4)).toEqual(['msg-b', 'think-agent_2']);
});

// The columns are the status, the dot and the subtitle. An undefined status means that nothing was
// ever told of the agent, which reads as offline. The model's name is missing for agents that are
// away or disabled.
test.each<[string, Parameters<TestChat['agentDoes']>[1] | undefined, string, string]>([
  ['away', undefined, 'idle', '离线'],
  ['free', { state: 'online' }, 'on', '在线 · 大模型'],
  ['disabled', { state: 'disabled' }, 'disabled', '已停用 · 仅可查看历史消息'],
  [
    'at work here',
    { state: 'executing', anyBusy: true, busyChannelIds: ['c'] },
    'busy',
    '正在为本会话工作 · 大模型',
  ],
  [
    'at work elsewhere',
    { state: 'executing', anyBusy: true, busyChannelIds: ['x'] },
    'busy',
    '正在为其他会话工作 · 大模型',
  ],
  [
    'at work in the background',
    {
      state: 'online',
      backgroundWork: [{ channelId: 'c', kind: 'image', count: 2, startedAt: 1 }],
    },
    'busy',
    '工作中 · 正在生成 2 张图片 · 大模型',
  ],
])('the header of a chat with an agent that is %s', async (_, status, dot, subtitle) => {
  world = new TestChat(directChat);
  const chat = world.open();
  // Given in all cases, so that a subtitle without the name shows it was left out on purpose and
  // not unknown.
  chat.applyPeerModel('agent_1', AgentModelView.of({ modelState: 'ok', modelName: '大模型' }));
  if (status) world.agentDoes('agent_1', status);
  await settled();
  expect(chat.header.value).toMatchObject({ title: '小助手', isAgent: true, dot, subtitle });
});

test('the header of a group counts its agents', async () => {
  const agent = (id: string) => ChannelMemberLite.of({ id, name: id, memberType: 'agent' });
  world = new TestChat({ memberCount: 12, projectId: 'p1', projectName: '官网' });
  world.groupMembers = ['agent_1', 'agent_2', 'agent_3'].map(agent);
  const chat = world.open();
  await settled();
  // The members are known to be agents, but no status has come yet, so none is counted and the dot
  // stays off.
  expect(chat.header.value).toMatchObject({
    dot: 'none',
    subtitle: '12 位成员',
    projectName: '官网',
  });
  world.agentDoes('agent_1', { state: 'executing' });
  world.agentDoes('agent_2', { state: 'online' });
  world.agentDoes('agent_3', { state: 'disabled' });
  await settled();
  // The disabled agent is not on duty. The executing one is counted in both numbers, since those
  // at work are a part of those on duty.
  expect(chat.header.value).toMatchObject({
    dot: 'on',
    subtitle: '12 位成员 · 2 个 Agent 在岗 · 1 个执行中',
  });
});

test.each<[string, Partial<GuideAgentLite>, string]>([
  ['is on', { hostDeviceId: 'd1', hostDeviceOnline: true }, ''],
  ['is off', { hostDeviceId: 'd1' }, '宿主设备「d1」已离线，消息将在其重新上线后送达'],
  ['was never chosen', {}, '该 Agent 尚未绑定宿主设备，暂时无法回应——可在其档案页选择宿主设备'],
])('my own agent is offline, and its computer %s', async (_, fields, text) => {
  world = new TestChat(directChat);
  const agents = [GuideAgentLite.of({ id: 'agent_1', ...fields })];
  world.myAgents.set({ agents, nextCursor: undefined }, []);
  const chat = world.open();
  await settled();
  // While the computer is on there is nothing to tell, and the notice is empty. The device has no
  // name here, so its id stands in the text.
  expect(noticeText(chat.notice.value)).toBe(text);
  // The notice only informs: the member can still write to an agent that is offline.
  expect(chat.blockedText.value).toBeUndefined();
  // Once for each time that it goes offline.
  world.setRow({ name: 'x' });
  await settled();
  // The changed row builds the chat's state again while the agent is still offline, and that must
  // not count as going offline anew.
  expect(world.agentReloads).toBe(1);
  world.agentDoes('agent_1', { state: 'online' });
  await settled();
  world.agentDoes('agent_1', { state: 'offline' });
  await settled();
  expect(world.agentReloads).toBe(2);
});

test('a chat that is closed for good says why', async () => {
  const chat = world.open();
  world.setRow({ status: 'dissolved' });
  await settled();
  expect(noticeText(chat.notice.value)).toBe('该群聊已解散，仅可查看历史消息');
  expect(chat.blockedText.value).toBe('该群聊已解散，无法发送消息');
});

test('who is removed from a group can read it, and write again once they are back', async () => {
  const chat = world.open();
  // Taken before the removal, so that the same row can be sent back below.
  const row = world.channels.channelOf('c');
  const event = { channelId: 'c', action: 'removed', userIds: ['me'] };
  world.channels.applyMemberUpdated(ClientChannelMemberUpdatedEnvelope.fromJson(event));
  await settled();
  expect(noticeText(chat.notice.value)).toBe('你已不在该群聊，仅可查看历史消息');
  expect(chat.blockedText.value).toBe('你已不在该群聊，无法发送消息');
  world.channels.applyChannelUpsert(ClientChannelUpsertEnvelope.fromJson({ channel: row }));
  await settled();
  expect(chat.blockedText.value).toBeUndefined();
});

test('a group that the server neither lists nor shows is one that the member is out of', async () => {
  const chat = world.open('gone');
  const refusal = new KelvoApiError({ status: 404, error: '会话不存在' });
  const opening = chat.history.ensureHistory();
  // No reply says nothing about membership, so the chat must stay open for writing; the refusal
  // below does.
  await world.server.next().fail(KelvoApiError.noReply());
  await opening;
  expect(chat.blockedText.value).toBeUndefined();

  const again = chat.history.ensureHistory();
  await world.server.next().fail(refusal);
  await again;
  await settled();
  expect(chat.blockedText.value).toBe('你已不在该群聊，无法发送消息');
  expect(chat.header.value?.title).toBe('群聊');
  // Another try would end the same way.
  await vi.advanceTimersByTimeAsync(minute);
  // The loader throws to be tried again, but returns quietly once the group counts as left. A
  // minute is far enough ahead for a waiting retry to show up here.
  expect(world.server.asked).toEqual([]);
});

test('the switch names the device and the session', async () => {
  world = new TestChat(directChat);
  const guide = GuideAgentLite.of({ id: 'agent_1', dmChannelId: 'c' });
  const chat = world.open();
  expect(chat.headerSwitch.value).toBeUndefined();
  // The guides go in the second argument. This one belongs to the chat by its dmChannelId, and
  // having no host device it gets the label for an unbound one.
  world.myAgents.set({ agents: [], nextCursor: undefined }, [guide]);
  // toEqual passes over undefined fields, so the absent session label and key need not be listed.
  expect(chat.headerSwitch.value).toEqual({ deviceLabel: '未绑定设备', otherUnread: false });
});
