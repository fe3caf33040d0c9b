/*
 * Checks how several chats fold into one row: which chat represents them, and how their unread
 * counts and flags combine, down to the empty list.
 */
import { expect, test } from 'vitest';
import { ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import * as GuideAggregateRule from './guide_aggregate_rule';

test('the chat that was active last stands for all; of two, the first', () => {
  const rows = [
    ChannelSummary.of({ id: 'a', createdAt: 4 }),
    ChannelSummary.of({ id: 'b', lastActiveTs: 5, createdAt: 9 }),
    ChannelSummary.of({ id: 'c', lastMessage: Message.of({ ts: 5 }), createdAt: 9 }),
  ];
  // `b` and `c` tie ahead of `a`; a later row must be strictly more active to win, so reversing
  // the list turns the pick to `c`.
  expect(GuideAggregateRule.pickRep(rows)?.id).toBe('b');
  expect(GuideAggregateRule.pickRep(rows.toReversed())?.id).toBe('c');
  expect(GuideAggregateRule.pickRep([])).toBeUndefined();
});

test('their counts are one, which is muted only when all are', () => {
  const muted = ChannelSummary.of({ unreadCount: 2, muted: true });
  const marked = ChannelSummary.of({ unreadCount: 3, markedUnread: true });
  const badgeOf = GuideAggregateRule.aggBadge;
  // Muted chats still add to the sum: 2 + 3 = 5.
  expect(badgeOf([muted, marked])).toEqual({ unread: 5, markedUnread: true, allMuted: false });
  expect(badgeOf([muted])).toEqual({ unread: 2, markedUnread: false, allMuted: true });
  // `every` is true for an empty list, so `allMuted` needs its own length check to be false here.
  expect(badgeOf([])).toEqual({ unread: 0, markedUnread: false, allMuted: false });
});
