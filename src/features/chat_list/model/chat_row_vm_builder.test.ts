import { expect, test } from 'vitest';
import { ChannelSummary } from '../../../protocol/channel';
import { GuideAgentLite } from '../../../protocol/guide_agent';
import { Message } from '../../../protocol/message';
import { AgentPresenceStatus } from '../../../protocol/presence';
import { accentOf, mosaicMemberIds } from '../../../widgets/chat_row/avatar_rules';
import type { ChatRowVmInputs } from './chat_row_inputs';
import * as ChatRowVmBuilder from './chat_row_vm_builder';

const inputs: ChatRowVmInputs = {
  channels: [],
  guideChannelIds: new Set(),
  guideAgents: [],
  myId: 'me',
  humanStateOf: () => 'offline',
  agentStatusOf: () => undefined,
  isMentioned: () => false,
  selectedId: undefined,
  isAgentMember: () => undefined,
  nameOf: () => undefined,
  memberProfileOf: () => undefined,
};
const group = (fields: Partial<ChannelSummary> = {}) =>
  ChannelSummary.of({ id: 'g', name: '群', memberCount: 3, ...fields });
const dm = (fields: Partial<ChannelSummary> = {}) =>
  ChannelSummary.of({ id: 'd', name: 'Ada', channelType: 'dm', peerId: 'u1', ...fields });
const rowOf = (row: ChannelSummary, more: Partial<ChatRowVmInputs> = {}) => {
  const [vm] = ChatRowVmBuilder.build({ ...inputs, channels: [row], ...more });
  if (!vm) throw new Error('no row');
  return vm;
};
const working = (detail?: string) => () =>
  AgentPresenceStatus.of({ state: 'online', busyChannelIds: ['g', 'd'], detail });

const message = (fields: Partial<Message>) =>
  Message.of({ senderId: 'u2', senderName: '林', ...fields });
const mission = (payload: object) =>
  message({ msgType: 'missionCard', cardPayload: { name: 'Launch', ...payload } });
const tasks = ['done', 'done', 'cancelled', 'open', 'open'].map((status) => ({ status }));

test.each([
  ['no message', undefined, '暂无消息'],
  ['a text', message({ text: '# 好\n**的**' }), '林：好 的'],
  ['a long text', message({ text: '字'.repeat(50) }), `林：${'字'.repeat(40)}`],
  ['my own text', message({ senderId: 'me', text: '好' }), '好'],
  ['a recalled one', message({ status: 'recalled', text: '好' }), '林撤回了一条消息'],
  ['my recalled one', message({ status: 'recalled', senderId: 'me' }), '你撤回了一条消息'],
  ['a picture', message({ msgType: 'image' }), '林：[图片]'],
  [
    'a file',
    message({ msgType: 'file', media: { url: '', name: 'a.pdf' } as never }),
    '林：[文件] a.pdf',
  ],
  ['a nameless file', message({ msgType: 'file' }), '林：[文件]'],
  ['a mission', mission({ tasks, status: 'running' }), '[Mission] Launch · 进行中 2/4'],
  [
    'a mission without tasks',
    mission({ tasks: [], status: 'completed' }),
    '[Mission] Launch · 已完成',
  ],
  [
    'a mission with a long name',
    mission({ name: 'Relaunch of the member', tasks: Array(13).fill({ status: 'done' }) }),
    '[Mission] Relaunch of the member · 进行中',
  ],
  ['a mission with more tasks', mission({ tasks, taskTotal: 13 }), '[Mission] Launch · 进行中'],
  ['a cancelled mission', mission({ tasks, status: 'cancelled' }), '[Mission] Launch · 已取消'],
  ['a mission of another form', mission({ tasks: 3 }), '[Mission]'],
])('the preview of %s', (_, lastMessage, preview) => {
  expect(rowOf(group({ lastMessage })).preview).toBe(preview);
});

test('work and drafts show only while nothing is unread', () => {
  const lastMessage = message({ text: '好' });
  const busy = {
    agentStatusOf: working('查资料'),
    busyHereAgentsOf: () => ['me', 'agent_x'],
    nameOf: () => '小助',
  };
  expect(rowOf(group({ lastMessage }), busy)).toMatchObject({
    thinking: true,
    preview: '小助：查资料',
  });
  expect(rowOf(group({ lastMessage, unreadCount: 1 }), busy)).toMatchObject({
    thinking: false,
    preview: '林：好',
  });
  const chat = dm({ lastMessage, peerId: 'agent_x' });
  expect(rowOf(chat, { agentStatusOf: working() })).toMatchObject({
    thinking: true,
    preview: '正在回复',
  });

  const drafting = { draftOf: () => '写到一半', isMentioned: () => true };
  expect(rowOf(chat, drafting)).toMatchObject({
    previewPrefix: '[有人@我] [草稿]',
    preview: '写到一半',
  });
  const open = rowOf(chat, { ...drafting, selectedId: 'd' });
  expect([open.previewPrefix, open.preview, open.isSelected]).toEqual([undefined, '好', true]);
});

test('a failed message shows until it is sent, also when others have written since', () => {
  const lastMessage = message({ text: '好' });
  const failedOf = () => message({ msgType: 'image', senderId: 'me' });
  const waiting = { failedOf, draftOf: () => '写到一半' };
  const shown = (chat: Partial<ChannelSummary>, more = {}) => {
    const row = rowOf(group({ lastMessage, ...chat }), { ...waiting, ...more });
    return [row.previewPrefix, row.preview];
  };
  expect(shown({})).toEqual(['[发送失败]', '[图片]']);
  expect(shown({ unreadCount: 1 })).toEqual(['[发送失败]', '[图片]']);
  expect(shown({}, { selectedId: 'g' })).toEqual([undefined, '林：好']);
});

test.each([group({ status: 'dissolved' }), dm({ peerDeactivated: true })])(
  'a draft that can never be sent does not hide the last message: %#',
  (chat) => {
    const lastMessage = message({ text: '好', senderId: 'me' });
    const { previewPrefix, preview } = rowOf(
      { ...chat, lastMessage },
      { draftOf: () => '写到一半' },
    );
    expect([previewPrefix, preview]).toEqual([undefined, '好']);
  },
);

test.each([
  [{ unreadCount: 99 }, 'num', '99'],
  [{ unreadCount: 100 }, 'num', '99+'],
  [{ unreadCount: 5, muted: true }, 'dot', ''],
  [{ markedUnread: true }, 'num', '1'],
  [{ markedUnread: true, muted: true }, 'dot', ''],
  [{}, 'none', ''],
])('the badge of %j', (fields, badge, badgeText) => {
  expect(rowOf(group(fields))).toMatchObject({ badge, badgeText });
});

test('who is an agent: the contact card knows better than the id', () => {
  expect(rowOf(dm({ peerId: 'agent_x' }))).toMatchObject({ avatarKind: 'agent', dot: 'idle' });
  expect(rowOf(dm({ peerId: 'agent_x' }), { isAgentMember: () => false }).avatarKind).toBe('human');
  expect(rowOf(dm(), { humanStateOf: () => 'online' })).toMatchObject({
    avatarKind: 'human',
    dot: 'on',
  });
});

test('a group shows its members, and stand-ins until they are known', () => {
  const many = group({ memberCount: 12, creatorId: 'e' });
  expect(
    rowOf(many)
      .mosaic.map((cell) => cell.memberId)
      .at(-1),
  ).toBe('#12.8');
  const known = rowOf(many, {
    mosaicIdsOf: () => [...'abcdefghijkl'],
    memberProfileOf: (_, id) =>
      id === 'b' ? undefined : { name: id === 'e' ? '' : id, isAgent: id === 'a' },
  });
  expect(known.mosaic.map((cell) => cell.memberId).join('')).toBe('eabcdfghi');
  expect(known.mosaic.slice(0, 3)).toMatchObject([
    { kind: 'human', glyph: '?' },
    { kind: 'agent', glyph: 'a', accent: 'cobalt' },
    { kind: 'pending', glyph: '', accent: 'red' },
  ]);
  expect(mosaicMemberIds(['a', 'b'], 'x')).toEqual(['a', 'b']);
  expect(accentOf('abc', false)).toBe('amber');
});

test('pinned rows come first and are set apart', () => {
  const rows = [
    group({ id: 'old', lastActiveTs: 1 }),
    group({ id: 'pin1', pinned: true, pinnedAt: 1 }),
    group({ id: 'new', lastActiveTs: 2 }),
    group({ id: 'pin2', pinned: true, pinnedAt: 2 }),
  ];
  const built = ChatRowVmBuilder.build({ ...inputs, channels: rows });
  expect(built.map(({ key, divider, pinEnd }) => [key, divider, pinEnd])).toEqual([
    ['pin2', 'none', false],
    ['pin1', 'pinFull', false],
    ['new', 'inset', true],
    ['old', 'inset', false],
  ]);
});

test('the chats with the guides of several devices are one row', () => {
  const guide = (n: number) =>
    GuideAgentLite.of({ id: `agent_${n}`, name: `电脑 ${n}`, dmChannelId: `d${n}` });
  const chat = (n: number, fields: Partial<ChannelSummary>) =>
    dm({ id: `d${n}`, peerId: `agent_${n}`, lastActiveTs: n, ...fields });
  const channels = [
    chat(1, { unreadCount: 2, muted: true, openDecisions: 1, pinned: true }),
    chat(2, { unreadCount: 3 }),
    group(),
  ];
  const rows = ChatRowVmBuilder.build({
    ...inputs,
    channels,
    guideAgents: [guide(1), guide(2)],
    guideChannelIds: new Set(['d1', 'd2']),
    selectedId: 'd1',
  });
  expect(rows).toHaveLength(2);
  expect(rows[0]).toMatchObject({
    key: 'guide-agg',
    channelId: 'd2',
    title: '电脑 2',
    deviceText: '2 台设备',
    badgeText: '5',
    muted: false,
    openDecisions: 1,
    isAgent: false,
    isSelected: true,
  });
});
