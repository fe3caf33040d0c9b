import type { Message } from '../../../protocol/message';

/** Whose credits are used up: the organisation's or the member's own. */
export type BerrKind = 'org' | 'user';

/** The member's message that an agent could not answer for want of credits. */
export type ChatBerrTrigger =
  /** A plain text, to be sent again as it was. */
  | { readonly kind: 'resend'; readonly text: string; readonly mentions: readonly string[] }
  /** The caption of a file, which can only be written anew. */
  | { readonly kind: 'edit'; readonly text: string }
  | { readonly kind: 'none' };

/** The agents' own texts; a message with one of them and nothing else is a billing error. */
const texts: ReadonlyMap<string, BerrKind> = new Map([
  ['执行出错：企业积分余额不足，请联系企业管理员充值后重试（ORG_INSUFFICIENT_CREDITS）', 'org'],
  ['执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）', 'user'],
]);
const longestText = 96;
const groupReach = { messages: 30, ms: 30 * 60_000 };

export function kindOf({ senderType, msgType, status, text }: Message): BerrKind | undefined {
  if (senderType !== 'agent' || msgType !== 'text' || status === 'streaming') return undefined;
  return text.length > longestText ? undefined : texts.get(text.trim());
}

/** The newest billing error that was not recalled; -1 without one. */
export function lastBerrIndexOf(messages: readonly Message[]): number {
  return messages.findLastIndex(isBerr);
}

/**
 * The id of the billing error at `index` while it still stands: an agent of the member sent it and has
 * said nothing else since.
 */
export function activeBerrIdAt(
  messages: readonly Message[],
  index: number,
  isMyAgent: (userId: string) => boolean,
): string | undefined {
  const error = messages[index];
  if (!error || !isMyAgent(error.senderId)) return undefined;
  for (let i = index + 1; i < messages.length; i++) {
    const later = messages[i] as Message;
    const speaks = later.senderId === error.senderId && later.status !== 'recalled';
    if (speaks && !kindOf(later)) return undefined;
  }
  return error.id;
}

/** Whether the member is offered a way out; else a quiet line tells of the error. */
export function showsCard(error: {
  readonly isActive: boolean;
  readonly disposal?: { readonly kind: 'switched' | 'resent' };
}): boolean {
  return error.isActive && error.disposal?.kind !== 'resent';
}

/** The member's message that led to the error. */
export function resolveTrigger(
  error: Message,
  chat: { isGroup: boolean; myId: string | undefined; messages: readonly Message[] },
): ChatBerrTrigger {
  const { isGroup, myId, messages } = chat;
  if (!myId) return { kind: 'none' };
  const isMine = (message: Message) => isOwnWords(message, myId);
  const answered = messages.find(({ id }) => id === (error.replyTo?.id || undefined));
  if (answered) return isMine(answered) ? triggerOf(answered) : { kind: 'none' };

  const before = messages.slice(0, Math.max(0, messages.indexOf(error))).reverse();
  if (!isGroup) return triggerOf(before.find(isMine));
  const called = before.find(
    (message) =>
      isMine(message) &&
      message.mentions?.some((userId) => userId === error.senderId || userId === 'all'),
  );
  const near = before
    .slice(0, groupReach.messages)
    .find((message) => isMine(message) && error.ts - message.ts <= groupReach.ms);
  return triggerOf(called ?? near);
}

function triggerOf(message: Message | undefined): ChatBerrTrigger {
  if (!message?.text) return { kind: 'none' };
  const { msgType, text, mentions = [] } = message;
  return msgType === 'text' ? { kind: 'resend', text, mentions } : { kind: 'edit', text };
}

function isBerr(message: Message): boolean {
  return message.status !== 'recalled' && kindOf(message) !== undefined;
}

function isOwnWords({ senderId, status, msgType }: Message, myId: string): boolean {
  const isWords = msgType === 'text' || msgType === 'image' || msgType === 'file';
  return senderId === myId && status !== 'recalled' && isWords;
}
