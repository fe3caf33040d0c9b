/*
 * Pins down the words, order and unread counts of session rows, the states of a device row and the
 * colours of tiles. The helpers fill in an everyday session without messages and two projects, so
 * a case states only what differs.
 */
import { expect, test } from 'vitest';
import type { DmSessionState } from '../../../data/messages/chat_session_store';
import { DmProjectSelection } from '../../../protocol/dm_project';
import { GuideAgentLite } from '../../../protocol/guide_agent';
import { deviceRow, sessionRows, tileColourOf } from './session_rows';

/**
 * A fixed clock at 15:00 local time, as the rows compare local calendar days. Times made by at
 * fall in the same month.
 */
const now = new Date(2026, 4, 20, 15, 0);
const at = (day: number, hour: number, minute = 0) =>
  new Date(2026, 4, day, hour, minute).getTime();

const session = (state: Partial<DmSessionState>): DmSessionState => ({
  scope: 'none',
  projectName: undefined,
  selection: DmProjectSelection.of({}),
  buckets: [],
  unread: new Map(),
  ...state,
});
const listed = (state: Partial<DmSessionState>, searching = false, ids = ['p1', 'p2']) => {
  const options = ids.map((projectId) => ({ projectId, name: `项目 ${projectId}` }));
  return sessionRows(session(state), options, { searching, now }).map(
    ({ title, subtitle, unread }) => [title, subtitle, unread],
  );
};

test('each session says when it was last used, and what is unread in it', () => {
  // The first time is 14:59:30, half a minute before now, and so within the minute that counts as
  // just now. The 3 in the expected row comes from the unread map, not from unreadCount.
  const buckets = [
    { projectKey: undefined, lastTs: at(20, 14, 59) + 30_000, unreadCount: 0 },
    { projectKey: 'p1', lastTs: at(20, 9, 5), unreadCount: 3 },
  ];
  expect(listed({ buckets, unread: new Map([['p1', 3]]) })).toEqual([
    ['日常聊天', '最后活跃 刚刚', 0],
    ['项目 p1', '最后活跃 今天 09:05', 3],
    ['项目 p2', '未开始', 0],
  ]);
  expect(listed({ buckets: [{ projectKey: 'p1', lastTs: at(19, 9), unreadCount: 0 }] })).toEqual([
    ['日常聊天', '新会话', 0],
    ['项目 p1', '最后活跃 昨天', 0],
    ['项目 p2', '未开始', 0],
  ]);
});

test('a current project that is not on the first page comes second, and neither of them in a search', () => {
  const state = { scope: 'p9', projectName: '老项目' };
  expect(listed(state).slice(0, 2)).toEqual([
    ['日常聊天', '', 0],
    ['老项目', '新会话', 0],
  ]);
  // p2 is already among the options and is not added again: the everyday session, p1 and p2 make
  // three.
  expect(listed({ scope: 'p2', projectName: '项目 p2' })).toHaveLength(3);
  expect(listed(state, true)).toHaveLength(2);
});

// The last case leaves hostDeviceOnline out, which counts as offline.
test.each([
  [{}, '未绑定设备', '未绑定设备 · 待安置', false],
  [{ hostDeviceId: 'd', hostDeviceOnline: true }, 'd', '在线', true],
  [{ hostDeviceId: 'd', hostDeviceName: '书房' }, '书房', '离线 · 可查看历史', false],
])('the device of a guide %o', (agent, title, subtitle, online) => {
  const row = deviceRow(GuideAgentLite.of({ id: 'g', dmChannelId: 'c', ...agent }), 'c');
  expect(row).toEqual({ agentId: 'g', title, subtitle, online, current: true });
});

test('long ids do not lose their colour to rounding', () => {
  expect(tileColourOf('')).toBe('var(--category-purple)');
  // The character code is 97, and 97 % 5 = 2 picks the third colour.
  expect(tileColourOf('a')).toBe('var(--category-orange)');
  expect(tileColourOf('proj_0123456789abcdef0123456789')).toBe('var(--category-indigo)');
});
