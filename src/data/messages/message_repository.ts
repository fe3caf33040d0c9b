import { Emitter } from '../../core/notifier';
import type { Message } from '../../protocol/message';
import type {
  ClientMessageUpdatedEnvelope,
  ClientMsgNewEnvelope,
  ClientMsgPatchEnvelope,
  ClientMsgPurgedEnvelope,
  ClientMsgRecalledBatchEnvelope,
  ClientMsgRecalledEnvelope,
  ClientMsgRejectedEnvelope,
  ClientMsgUpdateEnvelope,
} from '../../protocol/server_envelopes';
import { SteadyReads } from '../link/steady_reads';
import { CardUpdates } from './card_updates';
import type { MessageRecalledBy } from './channel_cache';
import { HeldMessages, type SessionHooks } from './held_messages';
import { type MessageCalls, MessageHistory } from './message_history';
import { type LastMessages, OwnMessages } from './own_messages';
import { withPiece } from './pages_on_the_way';
import { isInRecallRange } from './recall_range';
import { compareMessages, scopeKeyOf } from './timeline';
import type { SendState, UnsentMessage } from './unsent_messages';

/** The server refused a message of the member. */
export interface MessageRejection {
  readonly channelId: string;
  readonly code: string;
  readonly reason: string;
  /** The message, which the chat no longer shows unless it `stays`. */
  readonly refused?: UnsentMessage;
  /** It waits in the chat as failed: its file was refused, and nothing was sent. */
  readonly stays?: boolean;
  /** Whoever sent it waits for the outcome and tells the member. */
  readonly watched: boolean;
}

interface Recall {
  readonly channelId: string;
  readonly byId: string;
  readonly byName: string;
  readonly ts: number;
}

export interface MessagePreviews extends LastMessages {
  channelOf(channelId: string): { readonly lastMessage?: Message } | undefined;
  applyCardPreview(channelId: string, messageId: string, cardPayload: unknown): void;
  applyRecall(channelId: string, messageId: string, recalledAt: number): void;
}

/**
 * The messages of the chats. Its parts load history and hold the member's own on their way; here the live events are
 * merged in the order in which they come.
 */
export class MessageRepository {
  readonly rejections = new Emitter<MessageRejection>();
  readonly history: MessageHistory;
  readonly own: OwnMessages;
  readonly #held = new HeldMessages();
  readonly changes = this.#held.changes;
  /** A message of the member that came, changed or went, until the server has confirmed it. */
  readonly unsentChanges = this.#held.unsent.changes;
  readonly #previews: MessagePreviews;
  readonly #cards: CardUpdates;

  constructor(
    previews: MessagePreviews,
    calls: MessageCalls,
    reads: Pick<SteadyReads, 'read'> = new SteadyReads(),
  ) {
    this.#previews = previews;
    this.history = new MessageHistory(this.#held, calls, reads);
    this.own = new OwnMessages(this.#held, previews);
    this.#cards = new CardUpdates({
      find: (channelId, messageId) => this.#find(channelId, messageId),
      put: (channelId, messageId, cardPayload) => this.#putCard(channelId, messageId, cardPayload),
      fetchCard: (messageId, signal) => calls.fetchMessageCard(messageId, signal),
    });
  }

  attachSessionHooks(sessions: SessionHooks): void {
    this.#held.sessions = sessions;
  }

  // Readers. A list stays the same object until it changes, and is never changed itself.

  messagesOf(channelId: string): readonly Message[] {
    return this.#held.cache.get(channelId)?.main.messages ?? [];
  }

  /** What the chat shows: the messages around one far back, or the newest ones. */
  viewMessagesOf(channelId: string): readonly Message[] {
    const channel = this.#held.cache.get(channelId);
    return (channel?.window ?? channel?.main)?.messages ?? [];
  }

  unsentOf(localId: string): Readonly<UnsentMessage> | undefined {
    return this.#held.unsent.get(localId);
  }

  /** Undefined for a message that the server has confirmed. */
  sendStateOf(messageId: string): SendState | undefined {
    return this.#held.unsent.get(messageId)?.state;
  }

  /** Whether a message that was written in this session of the chat waits to be sent again. */
  hasFailed(channelId: string, scope: string): boolean {
    return this.#held.unsent.hasFailed(channelId, scope);
  }

  /** The file of the member's own message that is not uploaded yet. */
  localFileOf(messageId: string): Blob | undefined {
    return this.#held.unsent.get(messageId)?.staged?.file;
  }

  recalledByOf(channelId: string, messageId: string): MessageRecalledBy | undefined {
    return this.#held.cache.get(channelId)?.recalledBy.get(messageId);
  }

  // Views that show a chat

  openChannel(channelId: string): void {
    this.#held.cache.open(channelId);
  }

  closeChannel(channelId: string): void {
    this.#held.cache.close(channelId);
  }

  // Live events

  applyServerMessage({ channelId, message, clientMsgId }: ClientMsgNewEnvelope): void {
    if (!channelId || !message.id) return;
    const { cache, changes, sessions } = this.#held;
    const { echoId, wasShown, settle } = this.own.confirm(clientMsgId, message);
    const held = cache.get(channelId)?.main.get(message.id);
    const isNew = !held;
    const scope = this.#held.scopeOf(channelId);
    const scopeKey = scopeKeyOf(message);
    const isForeign = isNew && scope !== undefined && scopeKey !== scope;
    if (isForeign) sessions?.absorbForeign(channelId, message, scopeKey);
    // What the member has seen in the chat stays until that shows the other session.
    if (isForeign && !wasShown) {
      if (echoId) changes.emit({ channelId, type: 'reset', echoId });
    } else {
      // Sent again long after it had arrived: it stands where it did then.
      const leavesGap = isNew && echoId !== undefined && this.#isOlderThanHeld(channelId, message);
      const channel = cache.touch(channelId);
      if (!held || !isBeginningOf(held, message)) {
        channel.main.put(message);
        // The pieces of a reply that follow on this link continue this copy.
        channel.streamSeq.delete(message.id);
        channel.pages.noteMessage(message.id);
      }
      cache.trim(channelId);
      const type = isNew && !wasShown ? 'append' : 'patch';
      changes.emit({ channelId, type, messageId: message.id, echoId });
      if (leavesGap) this.history.closeGapAfter(channelId, message);
    }
    settle();
  }

  /** A piece of a reply that an agent is writing. */
  applyPatch(patch: ClientMsgPatchEnvelope): void {
    const { channelId, messageId, seq, orderSeq, done } = patch;
    const channel = this.#held.cache.get(channelId);
    if (!channel) return;
    channel.pages.notePiece(patch);
    const isNew = seq > (channel.streamSeq.get(messageId) ?? -1);
    const joined = isNew ? channel.pages.joinedWith(patch) : undefined;
    const changed = channel.rewrite(messageId, (held) => {
      const placed = orderSeq > 0 && held.orderSeq === 0 ? { ...held, orderSeq } : held;
      // A reply that a page already brought whole, or that was recalled, grows no more.
      return isNew && held.status === 'streaming' ? withPiece(placed, patch, joined) : placed;
    });
    if (!changed) return;
    if (done && joined !== undefined) this.history.readEndedReply(channelId);
    if (done) channel.streamSeq.delete(messageId);
    else if (isNew) channel.streamSeq.set(messageId, seq);
    // Others may have written since: the list shows the last message, not the last one that grew.
    const last = this.#previews.channelOf(channelId)?.lastMessage;
    if (!last || last.id === messageId || compareMessages(changed, last) > 0) {
      this.#previews.touchLastMessage(channelId, changed);
    }
    this.#held.changes.emit({ channelId, type: 'patch', messageId });
  }

  /** A refused message leaves the chat; `rejections` says why. */
  applyRejected({ channelId, clientMsgId, code, reason }: ClientMsgRejectedEnvelope): void {
    const refused = this.own.refusedOf(channelId, clientMsgId);
    const watched = refused?.onSettle !== undefined;
    if (refused) this.own.dropLocalMessage(refused.echo.id);
    this.rejections.emit({ channelId, code, reason, refused, watched });
    refused?.onSettle?.({ reason });
  }

  applyRecall(recall: ClientMsgRecalledEnvelope): void {
    const { channelId, messageId } = recall;
    this.#change(channelId, () => {
      if (!this.#recall(messageId, recall)) return;
      this.#held.changes.emit({ channelId, type: 'patch', messageId });
    });
  }

  applyRecallBatch(recall: ClientMsgRecalledBatchEnvelope): void {
    const { channelId } = recall;
    this.#change(channelId, () => {
      const recalled = this.#idsOf(recall).filter((id) => this.#recall(id, recall));
      if (recalled.length > 0) this.#held.changes.emit({ channelId, type: 'reset' });
    });
  }

  applyPurged({ channelId }: ClientMsgPurgedEnvelope): void {
    if (channelId) this.resetChannelTimeline(channelId);
  }

  /** Forgets a chat's history; what the member has not sent yet stays. */
  resetChannelTimeline(channelId: string): void {
    const { cache, changes } = this.#held;
    cache.delete(channelId);
    if (this.#held.echoesOf(channelId).length > 0) cache.touch(channelId);
    changes.emit({ channelId, type: 'reset' });
  }

  applyMessageUpdated({ channelId, message }: ClientMessageUpdatedEnvelope): void {
    this.#change(channelId, () => this.#replace(channelId, message));
  }

  applyCardUpdate(update: ClientMsgUpdateEnvelope): void {
    this.#change(update.channelId, () => this.#cards.apply(update));
  }

  clearOnLogout(): void {
    this.#held.cache.clear();
    this.own.clearOnLogout();
    this.#cards.clear();
  }

  /** Makes a change now, and again when a page comes that is older than it. */
  #change(channelId: string, change: () => void): void {
    this.#held.cache.get(channelId)?.pages.noteChange(change);
    change();
  }

  /** Puts the server's new copy of a message in place of the old one. */
  #replace(channelId: string, message: Message): void {
    const channel = this.#held.cache.get(channelId);
    if (!channel || !message.id) return;
    const { main, window } = channel;
    const inWindow = window?.has(message.id);
    if (inWindow) window?.put(message);
    const inMain = main.has(message.id);
    const scope = this.#held.scopeOf(channelId);
    const inScope = scope === undefined || scopeKeyOf(message) === scope;
    const isMissing = inScope && channel.loaded && !this.#isOlderThanHeld(channelId, message);
    const belongs = inMain || isMissing;
    if (belongs) main.put(message);
    if (!belongs && !inWindow) return;
    const type = belongs && !inMain ? 'append' : 'patch';
    this.#held.changes.emit({ channelId, type, messageId: message.id });
  }

  /**
   * One of older history comes with its page. Put in alone it would hide that others are missing
   * after it, as older pages are asked for from the oldest message held.
   */
  #isOlderThanHeld(channelId: string, message: Message): boolean {
    const oldest = this.messagesOf(channelId).find(({ id }) => !this.#held.unsent.has(id));
    return oldest !== undefined && compareMessages(message, oldest) < 0;
  }

  #idsOf({ channelId, messageIds, range, ts }: ClientMsgRecalledBatchEnvelope): readonly string[] {
    if (!range) return messageIds;
    const channel = this.#held.cache.get(channelId);
    const row = this.#previews.channelOf(channelId)?.lastMessage;
    const candidates = [
      ...(channel?.main.messages ?? []),
      ...(channel?.window?.messages ?? []),
      ...(row ? [row] : []),
    ];
    const hit = candidates.filter(
      (message) => !this.#held.unsent.has(message.id) && isInRecallRange(message, range, ts),
    );
    return [...new Set(hit.map(({ id }) => id))];
  }

  /** Marks every copy of the message; whether a chat held one. */
  #recall(messageId: string, { channelId, byId, byName, ts }: Recall): boolean {
    if (!channelId || !messageId) return false;
    this.#previews.applyRecall(channelId, messageId, ts);
    const channel = this.#held.cache.get(channelId);
    const recalled = { status: 'recalled', recalledAt: ts };
    if (!channel?.rewrite(messageId, (held) => ({ ...held, ...recalled }))) return false;
    channel.recalledBy.set(messageId, { byId, byName });
    return true;
  }

  #putCard(channelId: string, messageId: string, cardPayload: unknown): void {
    this.#previews.applyCardPreview(channelId, messageId, cardPayload);
    const channel = this.#held.cache.get(channelId);
    if (!channel?.rewrite(messageId, (held) => ({ ...held, cardPayload }))) return;
    this.#held.changes.emit({ channelId, type: 'patch', messageId });
  }

  #find(channelId: string, messageId: string): Message | undefined {
    const row = this.#previews.channelOf(channelId)?.lastMessage;
    const copy = this.#held.cache.get(channelId)?.copyOf(messageId);
    return copy ?? (row?.id === messageId ? row : undefined);
  }
}

/** The server tells once more of a reply as it was begun, and it has grown since. */
function isBeginningOf(held: Message, { status, text }: Message): boolean {
  return status === 'streaming' && text.length < held.text.length && held.text.startsWith(text);
}
