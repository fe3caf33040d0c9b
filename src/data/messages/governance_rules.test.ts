/*
 * Pins down which messages can be recalled or rolled back to, and which agents a stop and a reset
 * reach. Each table row is one case with its expected result last; the final table expects two
 * lists, for stop and then reset, from the same channel.
 */
import { expect, test } from 'vitest';
import * as GovernanceRules from './governance_rules';

// With `now` at 200,000, a message of 80,000 is exactly 120,000 old and still allowed, while
// 79,999 is one too old. The direct chat row has `ts` 0 and is not the member's own, so neither
// age nor author counts there.
test.each([
  ['a sent one in a direct chat', { id: 'm', ts: 0 }, { isDm: true, isMine: false }, true],
  ['one that is being sent', { id: 'local-c-1', ts: 0 }, { isDm: true, isMine: true }, false],
  ['an own one in a group', { id: 'm', ts: 80_000 }, { isDm: false, isMine: true }, true],
  ['an own one that is too old', { id: 'm', ts: 79_999 }, { isDm: false, isMine: true }, false],
  ["another member's in a group", { id: 'm', ts: 0 }, { isDm: false, isMine: false }, false],
])('recalling %s: %o %o %s', (_, message, chat, allowed) => {
  expect(GovernanceRules.canRecall(message, { ...chat, now: 200_000 })).toBe(allowed);
});

test.each([
  ['m', 'file', true, true, true],
  ['m', 'voice', true, true, false],
  ['local-c-1', 'text', true, true, false],
  ['m', 'text', true, false, false],
  ['m', 'text', false, true, false],
])('going back to %s of type %s: %s %s %s', (id, msgType, isDm, peerIsAgent, allowed) => {
  expect(GovernanceRules.canRollback({ id, msgType }, { isDm, peerIsAgent })).toBe(allowed);
});

const isAgent = (id: string) => id.startsWith('agent');
const dm = (peerId: string) => ({ channelType: 'dm', peerId, creatorId: undefined });
const groupOf = (creatorId: string) => ({ channelType: 'group', peerId: undefined, creatorId });

// The chat with oneself must give an empty list, not undefined, or the targets would be taken from
// the group's members instead.
test.each([
  ['a direct chat', dm('agent1'), ['agent1'], ['agent1']],
  ['one with an agent that works elsewhere', dm('agent9'), [], ['agent9']],
  ['one with a person', dm('ann'), [], []],
  ['one with oneself', dm('me'), [], []],
  ['a group of one’s own', groupOf('me'), ['agent2', 'agent1'], ['agent1', 'agent2', 'agent9']],
  ['a group of another member', groupOf('ann'), ['agent2', 'agent1'], ['agent2']],
])('whom a stop and a reset reach in %s', (_, channel, stopped, reset) => {
  // Out of alphabetical order on purpose of the check: a stop keeps this order, a reset that of
  // `groupAgents`. "me" and "ann" must drop out.
  const busyAgents = ['me', 'agent2', 'ann', 'agent1'];
  const isBusyHere = (id: string) => busyAgents.includes(id);
  const stop = { ownId: 'me', busyAgents, isBusyHere, isAgent };
  expect(GovernanceRules.stopTargets(channel, stop)).toEqual(stopped);
  const groupAgents = ['agent1', 'agent2', 'ann', 'agent9'];
  // Matters only in ann's group, where the reset shrinks to agent2; the creator of a group reaches
  // all three agents.
  const isMyAgent = (id: string) => id === 'agent2';
  const agents = { ownId: 'me', groupAgents, isAgent, isMyAgent };
  expect(GovernanceRules.resetTargets(channel, agents)).toEqual(reset);
});
