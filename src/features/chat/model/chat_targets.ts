/*
 * Works out which agents of a chat the member can stop or reset, and what to show for one of them.
 * The two id functions give an empty list when the channel has no row; otherwise they pass the row
 * on to GovernanceRules with lookups into presence, membership and ownership. The two functions
 * that build a target take one agent id, share faceOf for name and picture, and differ in where
 * the detail text comes from.
 */
import * as GlyphUtil from '../../../core/glyph_util';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { ChannelSummary } from '../../../protocol/channel';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { agentWorkOf } from './agent_work_text';
import type { ChatStopTargetVm } from './chat_item_vms';
import type { ChatSources } from './chat_people';
import * as GovernanceRules from './governance_rules';

/** The agents of a chat that the member can give a command to. */

/** Whose work for the chat the member can stop. */
export function stopTargetIds(
  { setup, people }: ChatSources,
  row: ChannelSummary | undefined,
): readonly string[] {
  const { channelId, presence, auth } = setup;
  if (!row) return [];
  return GovernanceRules.stopTargets(row, {
    busyIds: presence.busyHereAgentsOf(channelId),
    // An agent with no known status counts as not busy, and the status is judged for this channel
    // id.
    isBusy: (id) => {
      const status = presence.agentStatusOf(id);
      return status !== undefined && PresenceCtxRule.ctxOf(status, channelId) === 'busyHere';
    },
    isAgent: (id) => people.isAgentMember(id),
    myId: auth.value.memberId,
  });
}

/** Whose context of the chat the member can rebuild. */
export function resetTargetIds(
  { setup, people }: ChatSources,
  row: ChannelSummary | undefined,
  isAgent = (id: string) => people.isAgentMember(id),
): readonly string[] {
  const { myAgents, auth } = setup;
  if (!row) return [];
  return GovernanceRules.resetTargets(row, {
    agentIds: people.agentIds,
    isAgent,
    isMyAgent: (id) => myAgents.has(id),
    myId: auth.value.memberId,
  });
}

export function stopTargetVm(sources: ChatSources, agentId: string): ChatStopTargetVm {
  const detail = sources.setup.presence.agentStatusOf(agentId)?.detail ?? '';
  return { ...faceOf(sources, agentId), detail };
}

export function resetTargetVm(sources: ChatSources, agentId: string): ChatStopTargetVm {
  const { presence, channelId } = sources.setup;
  // Here the text is derived from status and channel, while stopTargetVm takes the status's own
  // detail or an empty string.
  const detail = agentWorkOf(presence.agentStatusOf(agentId), channelId).text;
  return { ...faceOf(sources, agentId), detail };
}

/**
 * The accent is computed from the id and the glyph from the display name, so a rename can change
 * the glyph but not the accent.
 */
function faceOf({ people }: ChatSources, agentId: string): Omit<ChatStopTargetVm, 'detail'> {
  const name = people.displayNameOf(agentId);
  return {
    agentId,
    name,
    accent: accentOf(agentId, true),
    glyph: GlyphUtil.glyphOf(name),
    avatarUrl: people.avatarOf(agentId),
  };
}
