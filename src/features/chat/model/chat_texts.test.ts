/*
 * Tables of cases that pin the exact wording of time separators, file sizes and the labels of the
 * header switch.
 */
import { expect, test } from 'vitest';
import * as ChatFormatUtil from './chat_format_util';
import { switchLabel, switchSemantics } from './chat_header_switch_feed';
import * as ChatMessageTime from './chat_message_time';

test.each([
  ['later today', '2025-01-15T23:05', '23:05'],
  ['yesterday', '2025-01-14T09:30', '昨天 09:30'],
  ['the first day of this week', '2025-01-13T00:00', '周一 00:00'],
  ['the last day of the week before', '2025-01-12T23:59', '2025年1月12日 23:59'],
  ['last year', '2024-12-31T08:00', '2024年12月31日 08:00'],
])('a separator tells %s', (_, at, text) => {
  // A date and time without a zone is read as local time, so the cases hold in any zone. This day
  // is a Wednesday, and its week starts on Monday the 13th.
  const wednesday = new Date('2025-01-15T12:00');
  expect(ChatMessageTime.daySeparator(new Date(at).getTime(), wednesday)).toBe(text);
});

// The unit is chosen before rounding: 1_048_575 bytes are still below the MB step and round up to
// 1024 KB.
test.each([
  [undefined, '—'],
  [0, '—'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
])('a file of %s bytes is told as %s', (bytes, text) => {
  expect(ChatFormatUtil.fileSize(bytes)).toBe(text);
});

test.each([
  [{ deviceLabel: '电脑' }, '电脑', '切换设备，当前 电脑'],
  [{ sessionLabel: '日常聊天' }, '日常聊天', '切换会话，当前 日常聊天'],
  [
    { deviceLabel: '电脑', sessionLabel: '官网' },
    '电脑 · 官网',
    '切换设备或会话，当前 电脑 · 官网',
  ],
])('the switch reads %o', (labels, label, semantics) => {
  const vm = { ...labels, otherUnread: false };
  expect([switchLabel(vm), switchSemantics(vm)]).toEqual([label, semantics]);
});
