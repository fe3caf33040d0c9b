/*
 * Checks which dot dotOf gives an agent for each kind of status, an unknown one included.
 */
import { expect, test } from 'vitest';
import { AgentPresenceStatus } from '../../../protocol/presence';
import { dotOf } from './presence_dot';

/**
 * Added to an idle agent, this single running command turns its dot from "on" to "busy".
 */
const background = { backgroundTotals: [{ kind: 'command', count: 1 }] };

test.each([
  ['an unknown agent', undefined, 'idle'],
  ['an agent that is away', { state: 'offline', anyBusy: true }, 'idle'],
  ['a disabled one', { state: 'disabled' }, 'disabled'],
  ['one that has nothing to do', { state: 'idle' }, 'on'],
  ['one at work', { state: 'executing' }, 'busy'],
  ['one that works in the background', { state: 'idle', ...background }, 'busy'],
])('the dot of %s', (_, status, dot) => {
  const presence = {
    agentStatusOf: () => status && AgentPresenceStatus.fromJson(status),
    // Were an agent taken for a human, this would give "on" and the other cases would fail.
    humanStateOf: () => 'online',
  };
  expect(dotOf(presence, 'agent', true)).toBe(dot);
});
