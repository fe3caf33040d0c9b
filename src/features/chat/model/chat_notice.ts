/*
 * Decides which notice a chat shows and words it. `noticeOf` goes from the most final cause to the
 * least: a missing row, a closed chat, an offline agent of the member's own, then a disabled
 * agent. The two text functions turn the resulting kind into words, one for the banner and one for
 * a refused message. `ChatNotices` keeps two flags between calls, so that repeated calls during
 * one offline spell start a single refresh of the member's agents.
 */
import * as HostBannerRule from '../../../data/people/host_banner_rule';
import type { ChannelSummary } from '../../../protocol/channel';
import type { GuideAgentLite } from '../../../protocol/guide_agent';
import type { ChatNoticeVm } from './chat_item_vms';
import { type ChatSources, peerIdOf } from './chat_people';

export const noNotice: ChatNoticeVm = { kind: 'none', hostName: '' };

export function noticeText({ kind, hostName }: ChatNoticeVm): string {
  switch (kind) {
    case 'none':
      return '';
    case 'peerDeactivated':
      return '该 Agent 已被注销，仅可查看历史消息';
    case 'dissolved':
      return '该群聊已解散，仅可查看历史消息';
    case 'left':
      return '你已不在该群聊，仅可查看历史消息';
    case 'peerDisabled':
      return '该 Agent 已停用，仅可查看历史消息';
    case 'hostUnplaced':
      return '该 Agent 尚未绑定宿主设备，暂时无法回应——可在其档案页选择宿主设备';
    case 'hostOffline':
      // An empty host name makes the inner expression empty, so the brackets vanish along with the
      // name.
      return `宿主设备${hostName && `「${hostName}」`}已离线，消息将在其重新上线后送达`;
  }
}

/** Why nothing can be sent; undefined where the chat can be written to. */
export function blockedTextOf({ kind }: ChatNoticeVm): string | undefined {
  if (kind === 'dissolved') return '该群聊已解散，无法发送消息';
  if (kind === 'left') return '你已不在该群聊，无法发送消息';
  return kind === 'peerDeactivated' ? '该 Agent 已被注销，无法发送消息' : undefined;
}

/** Works out what the member must know before writing. */
export class ChatNotices {
  readonly #sources: ChatSources;
  /** The member's agents were read again since the one of this chat went offline. */
  #refreshed = false;
  /**
   * Kept apart from `#refreshed`, which is reset when the agent comes back: if it drops out again
   * while a reading is still running, this flag prevents a second one beside it.
   */
  #refreshing = false;

  constructor(sources: ChatSources) {
    this.#sources = sources;
  }

  noticeOf(row: ChannelSummary | undefined): ChatNoticeVm {
    const { channels, channelId, myAgents } = this.#sources.setup;
    // A missing row alone does not mean that the member left; without a recorded leave there is no
    // notice.
    if (!row) return channels.hasLeft(channelId) ? { kind: 'left', hostName: '' } : noNotice;
    const closed = closedKindOf(row);
    const agentId = closed ? undefined : this.#agentPeerOf(row);
    const state = agentId && this.#stateOf(agentId);
    // Somebody else's offline agent fails the `has` check and ends up with "none".
    if (agentId && state === 'offline' && myAgents.has(agentId)) {
      this.#refreshMyAgents();
      // The refresh is not awaited, so this answer rests on what is known now, and fresh data
      // shows only when `noticeOf` is called again.
      return hostNoticeOf(myAgents.get(agentId));
    }
    // Ends the offline spell, so the next one may start a refresh again.
    this.#refreshed = false;
    return { kind: closed ?? (state === 'disabled' ? 'peerDisabled' : 'none'), hostName: '' };
  }

  #agentPeerOf(row: ChannelSummary): string | undefined {
    const { setup, people } = this.#sources;
    const peerId = peerIdOf(row, setup.auth.value.memberId);
    return peerId && people.isAgentPeer(peerId) ? peerId : undefined;
  }

  #stateOf(agentId: string): string {
    // An agent without a status counts as offline, which for the member's own agent leads to the
    // host check.
    return this.#sources.setup.presence.agentStatusOf(agentId)?.state ?? 'offline';
  }

  /** Whether the agent's computer is on is known only as of the last reading. */
  #refreshMyAgents(): void {
    if (this.#refreshed || this.#refreshing) return;
    this.#refreshed = true;
    this.#refreshing = true;
    void this.#sources.setup.resync.refreshMyAgents().finally(() => {
      this.#refreshing = false;
    });
  }
}

function closedKindOf(row: ChannelSummary): 'dissolved' | 'peerDeactivated' | undefined {
  if (row.status === 'dissolved') return 'dissolved';
  return row.channelType === 'dm' && row.peerDeactivated ? 'peerDeactivated' : undefined;
}

function hostNoticeOf(agent: GuideAgentLite | undefined): ChatNoticeVm {
  const kind = agent && HostBannerRule.kindOf(agent);
  // An offline agent whose host gives no cause for a banner gets no notice at all.
  if (!kind) return noNotice;
  return kind === 'unplaced'
    ? { kind: 'hostUnplaced', hostName: '' }
    : { kind: 'hostOffline', hostName: HostBannerRule.deviceNameOf(agent) };
}
