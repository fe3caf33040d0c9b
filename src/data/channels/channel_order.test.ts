/*
 * Runs sortedForList over small sets of rows and compares the joined ids with the expected order.
 */
import { expect, test } from 'vitest';
import { ChannelSummary } from '../../protocol/channel';
import { Message } from '../../protocol/message';
import { sortedForList } from './channel_order';

const lastMessage = (ts: number) => Message.of({ id: 'm', ts });

// A pin without a date counts as 0 and so ends below pins 2 and 1, its activity of 999
// notwithstanding. Among unpinned rows the values are active 400, created 300 and said 200: the
// message time beats said's creation at 999, and active's own time beats its message at 999.
test.each<[string, Partial<ChannelSummary>[], string]>([
  [
    'pinned before unpinned, the newest pin first, whatever their activity',
    [
      { id: 'busy', lastActiveTs: 900 },
      { id: 'old pin', pinned: true, pinnedAt: 1, lastActiveTs: 800 },
      { id: 'undated pin', pinned: true, lastActiveTs: 999 },
      { id: 'new pin', pinned: true, pinnedAt: 2 },
    ],
    'new pin, old pin, undated pin, busy',
  ],
  [
    'without an activity time the last message counts, and without one the creation',
    [
      { id: 'created', createdAt: 300 },
      { id: 'said', createdAt: 999, lastMessage: lastMessage(200) },
      { id: 'active', lastActiveTs: 400, lastMessage: lastMessage(999) },
    ],
    'active, created, said',
  ],
  [
    'equal rows keep their order',
    [
      { id: 'b', lastActiveTs: 1 },
      { id: 'a', lastActiveTs: 1 },
      { id: 'c', lastActiveTs: 1 },
    ],
    'b, a, c',
  ],
])('%s', (_, rows, expected) => {
  const sorted = sortedForList(rows.map((row) => ChannelSummary.of(row)));
  expect(sorted.map((row) => row.id).join(', ')).toBe(expected);
});
