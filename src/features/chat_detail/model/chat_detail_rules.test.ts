import { expect, test } from 'vitest';
import { ChannelSummary } from '../../../protocol/channel';
import * as ChatDetailRules from './chat_detail_rules';

test.each([
  ['c', ['c', 'a', 'b', 'd']],
  ['a', ['a', 'b', 'c', 'd']],
  ['x', ['a', 'b', 'c', 'd']],
  ['', ['a', 'b', 'c', 'd']],
  [undefined, ['a', 'b', 'c', 'd']],
])('the creator %s leads the members', (creatorId, order) => {
  const ids = ['a', 'b', 'c', 'd'];
  expect(ChatDetailRules.creatorFirst(ids, creatorId, (id) => id)).toEqual(order);
  expect(ids).toEqual(['a', 'b', 'c', 'd']);
});

test.each([
  ['group', 'me', 'dissolve'],
  ['group', 'u_lin', 'leave'],
  ['group', undefined, 'leave'],
  ['dm', 'me', 'none'],
])('the way out of a %s created by %s', (channelType, creatorId, danger) => {
  const row = ChannelSummary.of({ channelType, creatorId });
  expect(ChatDetailRules.dangerOf(row, 'me')).toBe(danger);
});

test.each([
  ['none', 'mute pin hideDetail search reset danger'],
  ['peerDeactivated', 'mute pin hideDetail search'],
  ['peerDisabled', 'mute pin hideDetail search'],
  ['dissolved', 'search'],
] as const)('what can still be done: %s', (limit, rows) => {
  const all = ['mute', 'pin', 'hideDetail', 'search', 'reset', 'danger'] as const;
  expect(all.filter((row) => ChatDetailRules.rowEnabled(limit, row)).join(' ')).toBe(rows);
});
