import * as ChatListTime from '../../../core/chat_list_time';
import * as GlyphUtil from '../../../core/glyph_util';
import { pendingIdsOf } from '../../../data/channels/channel_mosaic_directory';
import { sortedForList } from '../../../data/channels/channel_order';
import * as GuideAggregateRule from '../../../data/channels/guide_aggregate_rule';
import { isAgentPeer } from '../../../data/people/is_agent_peer';
import * as PresenceCtxRule from '../../../data/people/presence_ctx_rule';
import type { ChannelSummary } from '../../../protocol/channel';
import { accentOf, mosaicCellOf, mosaicMemberIds } from '../../../widgets/chat_row/avatar_rules';
import {
  type ChatBadgeKind,
  type ChatMosaicCell,
  type ChatPresenceDot,
  type ChatRowDivider,
  type ChatRowVm,
  guideRowKey,
} from '../../../widgets/chat_row/chat_row_vm';
import type { ChatRowVmInputs } from './chat_row_inputs';
import { type ChatRowPreview, draftPreview, messagePreview } from './chat_row_preview';

/** How a row stands to the one above it. */
export interface RowEdge {
  readonly divider: ChatRowDivider;
  readonly pinEnd: boolean;
}

/** Every row, in display order. */
export function build(inputs: ChatRowVmInputs): ChatRowVm[] {
  const repId = guideRepIdOf(inputs);
  const shown = inputs.channels.filter(
    ({ id }) => repId === undefined || id === repId || !inputs.guideChannelIds.has(id),
  );
  const sorted = sortedForList(shown);
  return sorted.map((row, index) => buildRow(inputs, row, edgeOf(row, sorted[index - 1]), repId));
}

/** The chat that stands for those with all guide agents: the one that was active last. */
export function guideRepIdOf({ channels, guideChannelIds }: ChatRowVmInputs): string | undefined {
  return GuideAggregateRule.pickRep(channels.filter(({ id }) => guideChannelIds.has(id)))?.id;
}

export function edgeOf(row: ChannelSummary, above: ChannelSummary | undefined): RowEdge {
  if (!above) return { divider: 'none', pinEnd: false };
  if (row.pinned && above.pinned) return { divider: 'pinFull', pinEnd: false };
  return { divider: 'inset', pinEnd: above.pinned && !row.pinned };
}

export function buildRow(
  inputs: ChatRowVmInputs,
  row: ChannelSummary,
  edge: RowEdge,
  repId: string | undefined,
): ChatRowVm {
  const { id } = row;
  const isRep = id === repId;
  const isDm = row.channelType === 'dm';
  const peerId = isDm ? row.peerId : undefined;
  const sources = { contacts: inputs, myAgents: inputs, presence: inputs };
  const isAgent = peerId !== undefined && isAgentPeer(sources, id, peerId);
  const guide = isRep ? inputs.guideAgents.find((agent) => agent.dmChannelId === id) : undefined;
  const agentId = guide?.id ?? peerId;
  const title = guide?.name || row.remark || row.name;
  const selected = isRep
    ? inputs.selectedId !== undefined && inputs.guideChannelIds.has(inputs.selectedId)
    : id === inputs.selectedId;
  const work = isAgent ? agentWork(inputs, id, agentId ?? peerId) : groupWork(inputs, row);
  const counts = isRep ? guideCounts(inputs) : row;
  const { previewPrefix, ...preview } = previewOf(inputs, row, selected, work);
  const mention = !selected && inputs.isMentioned(id) ? '[有人@我] ' : '';

  return {
    key: isRep ? guideRowKey : id,
    channelId: id,
    title,
    avatarKind: !isDm ? 'group' : isAgent ? 'agent' : 'human',
    accent: accentOf(agentId ?? id, isAgent),
    glyph: GlyphUtil.glyphOf(title) || '?',
    avatar: (isRep ? guide?.avatar : isDm ? row.avatar : undefined) || undefined,
    mosaic: isDm ? [] : mosaicOf(inputs, row),
    dot: isAgent ? agentDot(work.shown) : humanDot(inputs, peerId),
    isAgent: isAgent && !isRep,
    projectName: isDm ? undefined : projectNameOf(inputs, row),
    deviceText: isRep ? `${inputs.guideAgents.length} 台设备` : undefined,
    muted: counts.muted,
    time: row.lastMessage ? ChatListTime.listTimestamp(row.lastMessage.ts) : '',
    thinking: false,
    busyElsewhere: false,
    ...preview,
    previewPrefix: mention + (previewPrefix ?? '') || undefined,
    ...badgeOf(counts),
    pinned: row.pinned,
    isSelected: selected,
    ...edge,
    openDecisions: counts.openDecisions,
  };
}

type Counts = Pick<ChannelSummary, 'unreadCount' | 'markedUnread' | 'muted' | 'openDecisions'>;

/** The chats with all guide agents, counted together. */
function guideCounts({ channels, guideChannelIds }: ChatRowVmInputs): Counts {
  const guides = channels.filter(({ id }) => guideChannelIds.has(id));
  const { unread, markedUnread, allMuted } = GuideAggregateRule.aggBadge(guides);
  return {
    unreadCount: unread,
    markedUnread,
    muted: allMuted,
    openDecisions: guides.reduce((sum, row) => sum + row.openDecisions, 0),
  };
}

function badgeOf({ unreadCount, markedUnread, muted }: Counts): {
  badge: ChatBadgeKind;
  badgeText: string;
} {
  const unread = unreadCount > 0 ? unreadCount : Number(markedUnread);
  if (unread === 0) return { badge: 'none', badgeText: '' };
  if (muted) return { badge: 'dot', badgeText: '' };
  return { badge: 'num', badgeText: unread > 99 ? '99+' : String(unread) };
}

/** What agents do, as far as a row tells of it. */
interface Work {
  readonly ctx?: PresenceCtxRule.CtxPresenceKind;
  readonly shown?: PresenceCtxRule.ShownPresenceKind;
  readonly detail?: string;
  /** In a group: whose work it is. */
  readonly name?: string;
}

function agentWork(inputs: ChatRowVmInputs, channelId: string, agentId: string): Work {
  const status = inputs.agentStatusOf(agentId);
  if (!status) return { ctx: 'off', shown: 'off' };
  return {
    ctx: PresenceCtxRule.ctxOf(status, channelId),
    shown: PresenceCtxRule.shownOf(status, channelId),
    detail: status.detail,
  };
}

/** The first agent that works for the group. */
function groupWork(inputs: ChatRowVmInputs, { id, channelType }: ChannelSummary): Work {
  if (channelType === 'dm') return {};
  for (const agentId of inputs.busyHereAgentsOf?.(id) ?? []) {
    const status = agentId === inputs.myId ? undefined : inputs.agentStatusOf(agentId);
    if (!status || PresenceCtxRule.ctxOf(status, id) !== 'busyHere') continue;
    return { ctx: 'busyHere', detail: status.detail, name: agentNameOf(inputs, id, agentId) };
  }
  return {};
}

function agentNameOf(inputs: ChatRowVmInputs, channelId: string, agentId: string) {
  return (
    inputs.guideAgents.find((agent) => agent.id === agentId)?.name ??
    inputs.nameOf(agentId) ??
    (inputs.memberProfileOf(channelId, agentId)?.name || undefined)
  );
}

function previewOf(
  inputs: ChatRowVmInputs,
  row: ChannelSummary,
  selected: boolean,
  { ctx, detail, name }: Work,
): ChatRowPreview {
  // Where nothing can be written any more, neither a draft nor a failed message could ever be sent.
  const hidesOwn = selected || row.status === 'dissolved' || row.peerDeactivated;
  const failed = hidesOwn ? undefined : inputs.failedOf?.(row.id);
  if (failed) {
    const shown = messagePreview({ ...row, lastMessage: failed }, inputs.myId);
    return { ...shown, previewPrefix: '[发送失败]', failedId: failed.id };
  }
  if (row.unreadCount > 0 || row.markedUnread) return messagePreview(row, inputs.myId);
  const draft = hidesOwn ? '' : inputs.draftOf?.(row.id);
  if (draft) return draftPreview(draft);
  switch (ctx) {
    case 'busyHere': {
      const doing = detail || (row.channelType === 'dm' ? '正在回复' : '正在为本群工作');
      return { thinking: true, preview: name === undefined ? doing : `${name}：${doing}` };
    }
    case 'busyElse':
      return { busyElsewhere: true, preview: '正在为其他会话工作' };
    case 'disabled':
      return { preview: '已停用 · 仅可查看历史消息' };
    default:
      return messagePreview(row, inputs.myId);
  }
}

function agentDot(shown: PresenceCtxRule.ShownPresenceKind = 'off'): ChatPresenceDot {
  if (shown === 'free') return 'on';
  if (shown === 'disabled') return 'disabled';
  return shown === 'off' ? 'idle' : 'busy';
}

function humanDot(inputs: ChatRowVmInputs, peerId: string | undefined): ChatPresenceDot {
  if (peerId === undefined) return 'none';
  return inputs.humanStateOf(peerId) === 'online' ? 'on' : 'idle';
}

function projectNameOf(inputs: ChatRowVmInputs, row: ChannelSummary): string | undefined {
  const name = row.projectId ? row.projectName : inputs.projectBindOf?.(row.id)?.projectName;
  return name || undefined;
}

function mosaicOf(inputs: ChatRowVmInputs, row: ChannelSummary): ChatMosaicCell[] {
  const ids = inputs.mosaicIdsOf?.(row.id, row.memberCount) ?? pendingIdsOf(row.memberCount);
  return mosaicMemberIds(ids, row.creatorId).map((memberId) =>
    mosaicCellOf(memberId, inputs.memberProfileOf(row.id, memberId)),
  );
}
