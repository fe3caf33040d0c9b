/*
 * Runs stopTargets and resetTargets on the same channel in each row of one table, with fixed lists
 * of busy ids and agents, so that the rows differ only in the channel.
 */
import { expect, test } from 'vitest';
import { ChannelSummary } from '../../../protocol/channel';
import * as GovernanceRules from './governance_rules';

const isAgent = (id: string) => id.startsWith('agent');
const dm = (peerId: string) => ChannelSummary.of({ channelType: 'dm', peerId });
const groupOf = (creatorId: string) => ChannelSummary.of({ creatorId });

test.each([
  ['a direct chat', dm('agent1'), ['agent1'], ['agent1']],
  ['one with an agent that works elsewhere', dm('agent9'), [], ['agent9']],
  ['one with a person', dm('ann'), [], []],
  ['one with oneself', dm('me'), [], []],
  ['a group of one’s own', groupOf('me'), ['agent2', 'agent1'], ['agent1', 'agent2', 'agent9']],
  ['a group of another member', groupOf('ann'), ['agent2', 'agent1'], ['agent2']],
])('whom a stop and a reset reach in %s', (_, channel, stopped, reset) => {
  // Without agent9 the direct chat with it has nothing to stop; the order here puts agent2 before
  // agent1 in the expected lists of a group.
  const busyIds = ['me', 'agent2', 'ann', 'agent1'];
  const stop = { myId: 'me', busyIds, isBusy: (id: string) => busyIds.includes(id), isAgent };
  expect(GovernanceRules.stopTargets(channel, stop)).toEqual(stopped);
  const agentIds = ['agent1', 'agent2', 'ann', 'agent9'];
  // Decides the group of ann, where the member is not the creator and so resets just agent2.
  const isMyAgent = (id: string) => id === 'agent2';
  const agents = { myId: 'me', agentIds, isAgent, isMyAgent };
  expect(GovernanceRules.resetTargets(channel, agents)).toEqual(reset);
});
