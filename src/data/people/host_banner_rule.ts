import type { GuideAgentLite } from '../../protocol/guide_agent';

/** Why an own agent can't work: it has no computer, or its computer is offline. */
export type HostBannerKind = 'unplaced' | 'offline';

/** For an own agent that is offline; undefined when its computer is not the reason. */
export function kindOf(agent: GuideAgentLite): HostBannerKind | undefined {
  if (!agent.hostDeviceId) return 'unplaced';
  return agent.hostDeviceOnline ? undefined : 'offline';
}

/** The computer that the agent runs on, as the member knows it. */
export function deviceNameOf(agent: GuideAgentLite): string {
  return agent.hostDeviceName || agent.hostDeviceId || '';
}
