import type { AgentArchiveView } from '../../../protocol/agent_archive';
import type { AgentPresenceStatus } from '../../../protocol/presence';
import * as ProfilePresence from '../../profile/profile_presence';

const disabled: ProfilePresence.ProfilePresence = {
  kind: 'disabled',
  text: '已停用',
  dot: 'disabled',
};

/** What an archive tells of the agent's presence; its owner knows first-hand that it is switched off. */
export function agentPresence(
  agent: AgentArchiveView,
  status: AgentPresenceStatus | undefined,
  isOwner: boolean,
): ProfilePresence.ProfilePresence {
  if (isOwner && !agent.hostingEnabled) return disabled;
  const presence = ProfilePresence.ofAgent(status);
  return presence.kind === 'disabled' ? disabled : presence;
}
