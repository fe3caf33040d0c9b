import { expect, test } from 'vitest';
import * as ChatSystemEvent from './chat_system_event';

const names = { actorName: '林见', agentName: '阿启' };

test.each([
  [{ sysEvent: 'sessionStop', projectName: '官网' }, ' 停止了 ', ' 的当前工作 · 官网', undefined],
  [{ sysEvent: 'sessionReset', projectName: '' }, ' 重建了与 ', ' 的会话', '会话已重建'],
  [
    { sysEvent: 'rollback', recalledCount: 2, projectName: '官网' },
    ' 回滚了与 ',
    ' 的会话（撤回 2 条消息） · 官网',
    '已回滚到此处 · 撤回 2 条消息 · 官网',
  ],
  [{ sysEvent: 'rollback', recalledCount: 0 }, ' 回滚了与 ', ' 的会话', '已回滚到此处'],
])('%j in words', (payload, middle, tail, divider) => {
  const event = ChatSystemEvent.parse({ ...names, ...payload });
  if (!event) throw new Error('no event');
  expect(ChatSystemEvent.auditParts(event)).toEqual([middle, tail]);
  if (divider) expect(ChatSystemEvent.dividerLabel(event)).toBe(divider);
});

test.each([
  { ...names, sysEvent: 'taskInputRequest' },
  { actorName: '林见', sysEvent: 'rollback' },
  'rollback',
])('%j is no such event', (payload) => {
  expect(ChatSystemEvent.parse(payload)).toBeUndefined();
});
