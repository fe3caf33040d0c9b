/*
 * Turns a row of the conversation list, with what is known of the people in it, into the header of
 * a chat. Groups part from direct chats first; a direct chat then parts into one without a known
 * peer, one with an agent and one with a person. Presence is read as it stands at the call and
 * nothing is kept, so a header has to be built again when a source changes.
 */
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { ChannelSummary } from '../../../protocol/channel';
import type { AgentPresenceStatus } from '../../../protocol/presence';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { agentWorkOf } from './agent_work_text';
import type { ChatHeaderVm } from './chat_item_vms';
import { type ChatSources, peerIdOf } from './chat_people';

interface HeaderSources extends ChatSources {
  /** Of the agent that the chat is with, if it is known. */
  readonly modelName: string | undefined;
}

/** Nothing is told any more of a group that the member is out of. */
export const unknownGroup: ChatHeaderVm = {
  title: '群聊',
  accent: 'cobalt',
  isAgent: false,
  isMyAgent: false,
  isGroup: false,
  dot: 'none',
  subtitle: '',
};

export function headerVmOf(row: ChannelSummary, sources: HeaderSources): ChatHeaderVm {
  if (row.channelType !== 'dm') return groupHeader(row, sources);
  const { setup, people } = sources;
  const { presence, myAgents, auth } = setup;
  const peerId = peerIdOf(row, auth.value.memberId);
  const isAgent = peerId !== undefined && people.isAgentPeer(peerId);
  const direct = {
    title: row.remark || row.name,
    accent: peerId === undefined ? 'cobalt' : accentOf(peerId, true),
    isAgent,
    isMyAgent: isAgent && myAgents.has(peerId),
    isGroup: false,
  } as const;
  // This comes before the presence lookups, which need an id.
  if (peerId === undefined) return { ...direct, dot: 'none', subtitle: '' };
  if (isAgent) return { ...direct, ...agentPresence(peerId, sources) };
  // Whatever is not 'online' counts as offline, an unknown state included.
  const isOnline = presence.humanStateOf(peerId) === 'online';
  return { ...direct, dot: isOnline ? 'on' : 'idle', subtitle: isOnline ? '在线' : '离线' };
}

type Presence = Pick<ChatHeaderVm, 'dot' | 'subtitle'>;

function agentPresence(agentId: string, { setup, modelName }: HeaderSources): Presence {
  const { shown, text } = agentWorkOf(setup.presence.agentStatusOf(agentId), setup.channelId);
  // The two early returns leave out the model's name, which is added just for agents that are
  // neither off nor disabled.
  if (shown === 'off') return { dot: 'idle', subtitle: text };
  if (shown === 'disabled') return { dot: 'disabled', subtitle: `${text} · 仅可查看历史消息` };
  const subtitle = modelName ? `${text} · ${modelName}` : text;
  return { dot: shown === 'free' ? 'on' : 'busy', subtitle };
}

function groupHeader(row: ChannelSummary, { setup, people }: HeaderSources): ChatHeaderVm {
  const { channelId, channels, presence } = setup;
  // Agents without a known status drop out too. With one executing, one online and one disabled,
  // two are on duty and one is at work.
  const onDuty = people.agentIds
    .map((id) => presence.agentStatusOf(id))
    .filter((status) => status !== undefined)
    .filter(({ state }) => state !== 'offline' && state !== 'disabled');
  const executing = onDuty.filter(isAtWork).length;
  const parts = [`${row.memberCount} 位成员`];
  if (onDuty.length > 0) parts.push(`${onDuty.length} 个 Agent 在岗`);
  if (executing > 0) parts.push(`${executing} 个执行中`);
  return {
    title: row.name,
    accent: 'cobalt',
    isAgent: false,
    isMyAgent: false,
    isGroup: true,
    projectName: channels.projectBindOf(channelId)?.projectName || undefined,
    dot: onDuty.length > 0 ? 'on' : 'none',
    subtitle: parts.join(' · '),
  };
}

/** For whichever chat. */
function isAtWork(status: AgentPresenceStatus): boolean {
  // Whatever is not shown as free counts as work, so offline and disabled agents must be filtered
  // out before this is asked.
  if (PresenceCtxRule.shownOf(status) !== 'free') return true;
  return !status.backgroundWork && status.state === 'executing';
}
