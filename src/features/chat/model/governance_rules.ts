import { dmPeerIdOf } from '../../../data/messages/chat_session_store';
import type { ChannelSummary } from '../../../protocol/channel';
import type { Message } from '../../../protocol/message';

/** What the member may take back in a chat, and which of its agents obey. */

/** How long a member can take back a message of a group. */
const recallTime = 120_000;

interface MessageFacts {
  readonly message: Message;
  readonly isDm: boolean;
  readonly isMine: boolean;
  readonly peerIsAgent: boolean;
  readonly nowMs: number;
}

type Test = (userId: string) => boolean;

/** The server does not know the message yet. */
export function isLocalOnly({ id }: Pick<Message, 'id'>): boolean {
  return id.startsWith('local-') || id.startsWith('upload-');
}

/** Somebody said it: no card, no event. */
export function isWords({ msgType }: Message): boolean {
  return msgType === 'text' || msgType === 'image' || msgType === 'file';
}

export function canRecall({ message, isDm, isMine, nowMs }: Omit<MessageFacts, 'peerIsAgent'>) {
  if (isLocalOnly(message)) return false;
  return isDm || (isMine && nowMs - message.ts <= recallTime);
}

/** Whether the conversation with an agent can be taken back to the message. */
export function canRollback({
  message,
  isDm,
  peerIsAgent,
}: Pick<MessageFacts, 'message' | 'isDm' | 'peerIsAgent'>): boolean {
  return isDm && peerIsAgent && isWords(message) && !isLocalOnly(message);
}

/** The agents whose work for the chat the member can stop; `isBusy` asks about this chat. */
export function stopTargets(
  row: ChannelSummary,
  chat: { busyIds: readonly string[]; isBusy: Test; isAgent: Test; myId: string | undefined },
): readonly string[] {
  const { busyIds, isBusy, isAgent, myId } = chat;
  const ids = row.channelType === 'dm' ? peerOf(row, myId) : busyIds.filter((id) => id !== myId);
  return ids.filter((id) => isAgent(id) && isBusy(id));
}

/** The agents that the member can have begin the conversation anew. */
export function resetTargets(
  row: ChannelSummary,
  chat: { agentIds: readonly string[]; isAgent: Test; isMyAgent: Test; myId: string | undefined },
): readonly string[] {
  const { agentIds, isAgent, isMyAgent, myId } = chat;
  if (row.channelType === 'dm') return peerOf(row, myId).filter(isAgent);
  const isCreator = myId !== undefined && row.creatorId === myId;
  return agentIds.filter((id) => isAgent(id) && (isCreator || isMyAgent(id)));
}

function peerOf(row: ChannelSummary, myId: string | undefined): readonly string[] {
  const peerId = dmPeerIdOf(row, myId);
  return peerId === undefined ? [] : [peerId];
}
