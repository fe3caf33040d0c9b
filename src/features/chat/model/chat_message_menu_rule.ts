import type { Message } from '../../../protocol/message';
import * as GovernanceRules from './governance_rules';

/** What a long press on a message offers. */
export type ChatMessageAction =
  | 'copy'
  | 'quote'
  | 'forward'
  | 'recall'
  | 'rollback'
  | 'saveToAlbum'
  | 'share'
  | 'saveAs'
  | 'open'
  | 'delete';

export interface ChatMessageMenuFacts {
  readonly message: Message;
  readonly isDm: boolean;
  readonly isMine: boolean;
  readonly peerIsAgent: boolean;
  /** The message's file can be had from the attachment cache. */
  readonly mediaReady: boolean;
  /** It did not go out, and waits to be sent again. */
  readonly isFailed?: boolean;
  readonly nowMs: number;
}

/** The actions that suit the message, group by group; none of the groups is empty. */
export function groupsFor(facts: ChatMessageMenuFacts): readonly (readonly ChatMessageAction[])[] {
  const media = mediaActions(facts);
  const general = generalActions(facts);
  const rollback: ChatMessageAction[] = GovernanceRules.canRollback(facts) ? ['rollback'] : [];
  const groups = media.length > 0 ? [media, [...general, ...rollback]] : [general, rollback];
  return groups.filter((group) => group.length > 0);
}

function mediaActions({ message, mediaReady }: ChatMessageMenuFacts): ChatMessageAction[] {
  const { msgType, media } = message;
  if (!media || !mediaReady) return [];
  if (msgType === 'image') return ['saveToAlbum', 'share'];
  if (msgType !== 'file') return [];
  return /^(audio|video)\//.test(media.mime ?? '')
    ? ['saveAs', 'share']
    : ['saveAs', 'share', 'open'];
}

function generalActions(facts: ChatMessageMenuFacts): ChatMessageAction[] {
  const { message } = facts;
  const isWords = GovernanceRules.isWords(message);
  const isSent = !GovernanceRules.isLocalOnly(message);
  const actions: ChatMessageAction[] = [];
  if (isWords && message.text.trim()) actions.push('copy');
  if (isSent) actions.push('quote');
  if (isSent && isWords && message.status !== 'recalled') actions.push('forward');
  if (GovernanceRules.canRecall(facts)) actions.push('recall');
  if (facts.isFailed) actions.push('delete');
  return actions;
}
