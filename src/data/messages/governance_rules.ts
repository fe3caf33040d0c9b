import type { ChannelSummary } from '../../protocol/channel';
import type { Message } from '../../protocol/message';
import { dmPeerIdOf } from './chat_session_store';

/** What the member may take back, and which agents a command in a chat addresses. */

/** How long a member can recall an own message in a group. */
const recallWindow = 120_000;
const rollbackTypes = new Set(['text', 'image', 'file']);

type IsMember = (memberId: string) => boolean;
type ChatRow = Pick<ChannelSummary, 'channelType' | 'peerId' | 'creatorId'>;

/** The server does not have the message yet. */
export function isLocalOnly({ id }: Pick<Message, 'id'>): boolean {
  return id.startsWith('local-') || id.startsWith('upload-');
}

export function canRecall(
  message: Pick<Message, 'id' | 'ts'>,
  { isDm, isMine, now }: { isDm: boolean; isMine: boolean; now: number },
): boolean {
  if (isLocalOnly(message)) return false;
  return isDm || (isMine && now - message.ts <= recallWindow);
}

/** Whether the conversation can go back to this message. */
export function canRollback(
  message: Pick<Message, 'id' | 'msgType'>,
  { isDm, peerIsAgent }: { isDm: boolean; peerIsAgent: boolean },
): boolean {
  return isDm && peerIsAgent && !isLocalOnly(message) && rollbackTypes.has(message.msgType);
}

/** The agents whose work in this chat can be stopped. */
export function stopTargets(
  channel: ChatRow,
  chat: {
    ownId: string | undefined;
    busyAgents: readonly string[];
    isBusyHere: IsMember;
    isAgent: IsMember;
  },
): readonly string[] {
  const { ownId, busyAgents, isBusyHere, isAgent } = chat;
  const candidates = peerOf(channel, ownId) ?? busyAgents.filter((id) => id !== ownId);
  return candidates.filter((id) => isAgent(id) && isBusyHere(id));
}

/** The agents that can be made to begin the conversation anew: in a group of others, only own ones. */
export function resetTargets(
  channel: ChatRow,
  chat: {
    ownId: string | undefined;
    groupAgents: readonly string[];
    isAgent: IsMember;
    isMyAgent: IsMember;
  },
): readonly string[] {
  const { ownId, groupAgents, isAgent, isMyAgent } = chat;
  const peer = peerOf(channel, ownId);
  if (peer) return peer.filter(isAgent);
  const isCreator = ownId !== undefined && channel.creatorId === ownId;
  return groupAgents.filter((id) => isAgent(id) && (isCreator || isMyAgent(id)));
}

/** The other member of a direct chat, as a list; undefined for a group. */
function peerOf(channel: ChatRow, ownId: string | undefined): readonly string[] | undefined {
  if (channel.channelType !== 'dm') return undefined;
  const peerId = dmPeerIdOf(channel, ownId);
  return peerId === undefined ? [] : [peerId];
}
