/*
 * Checks the order, the filtering and the notes that `SharePickerRule.build` gives for five
 * conversations, with rows from the real row builder.
 */
import { expect, test } from 'vitest';
import { ChannelSummary } from '../../protocol/channel';
import * as SharePickerRule from './share_picker_rule';

const channels = [
  { id: 'pinned', name: 'Design team', pinned: true, lastActiveTs: 10, unreadCount: 3 },
  { id: 'gone', name: 'Old team', status: 'dissolved', lastActiveTs: 90 },
  { id: 'new', name: '新群', createdAt: 50 },
  { id: 'busy', name: 'Team lunch', lastActiveTs: 60 },
  { id: 'agent', name: '阿启', channelType: 'dm', peerId: 'agent_a', peerDeactivated: true },
].map((values) => ChannelSummary.of(values));

function pick(query: string) {
  return SharePickerRule.build(
    {
      channels,
      guideAgents: [],
      guideChannelIds: new Set(),
      myId: 'me',
      isAgentMember: () => undefined,
      nameOf: () => undefined,
      memberProfileOf: () => undefined,
    },
    query,
  );
}

test('conversations come by their last activity, without what tells of the moment', () => {
  const rows = pick('');
  // `new` has no last activity and ranks by its `createdAt` of 50, between 60 and 10. `gone` would
  // lead with 90, but is left out as dissolved.
  expect(rows.map(({ vm }) => vm.channelId)).toEqual(['busy', 'new', 'pinned']);
  expect(rows[2]?.vm).toMatchObject({ badge: 'none', pinned: false, dot: 'none', divider: 'none' });
});

test('a search also shows those that take no messages, last and with the reason', () => {
  // The query is trimmed and compared in lower case. It only marks title matches and filters
  // nothing, which is why `new` and `agent` are there with `false`.
  expect(
    pick(' TEAM ').map(({ vm, disabledNote, titleMatch }) => [vm.key, disabledNote, titleMatch]),
  ).toEqual([
    ['busy', undefined, true],
    ['new', undefined, false],
    ['pinned', undefined, true],
    ['gone', '群已解散', true],
    ['agent', 'Agent 已注销', false],
  ]);
});
