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
import { CardUpdates } from './card_updates';
import { MessageHistory } from './message_history';
import { withPiece } from './pages_on_the_way';
import { isInRecallRange } from './recall_range';
import { compareMessages, scopeKeyOf } from './timeline';
import { localIdOf, type UnsentMessage } from './unsent_messages';

/** The server refused a message of the member. */
export interface MessageRejection {
  readonly channelId: string;
  readonly code: string;
  readonly reason: string;
  /** The message, which the chat no longer shows. */
  readonly refused?: Message;
  /** Whoever sent it waits for the outcome and tells the member. */
  readonly watched: boolean;
}

interface Recall {
  readonly channelId: string;
  readonly byId: string;
  readonly byName: string;
  readonly ts: number;
}

/**
 * The messages of the chats: loaded history, the member's own on their way, and here the live
 * events, merged in the order in which they come.
 */
export class MessageRepository extends MessageHistory {
  readonly rejections = new Emitter<MessageRejection>();

  readonly #cards = new CardUpdates({
    find: (channelId, messageId) => this.#find(channelId, messageId),
    put: (channelId, messageId, cardPayload) => this.#putCard(channelId, messageId, cardPayload),
    fetchCard: (messageId, signal) => this.calls.fetchMessageCard(messageId, signal),
  });

  applyServerMessage({ channelId, message, clientMsgId }: ClientMsgNewEnvelope): void {
    if (!channelId || !message.id) return;
    const own = clientMsgId ? this.unsent.take(localIdOf(clientMsgId)) : undefined;
    const main = this.cache.get(channelId)?.main;
    const echoShown = own !== undefined && main?.remove(own.echo.id) === true;
    const isNew = !main?.has(message.id);
    const echoId = own?.echo.id;

    const scope = this.scopeOf(channelId);
    const scopeKey = scopeKeyOf(message);
    if (isNew && !echoShown && scope !== undefined && scopeKey !== scope) {
      this.sessions?.absorbForeign(channelId, message, scopeKey);
      if (own) this.changes.emit({ channelId, type: 'reset', echoId });
    } else {
      // Sent again long after it had arrived: it stands where it did then.
      const leavesGap = isNew && own !== undefined && this.#isOlderThanHeld(channelId, message);
      const channel = this.cache.touch(channelId);
      channel.main.put(message);
      // The pieces of a reply that follow on this link continue this copy.
      channel.streamSeq.delete(message.id);
      channel.pages.noteMessage(message.id);
      if (echoShown) this.pushFollowers(own.followers, message.ts);
      this.cache.trim(channelId);
      const type = isNew && !echoShown ? 'append' : 'patch';
      this.changes.emit({ channelId, type, messageId: message.id, echoId });
      if (leavesGap) this.closeGapAfter(channelId, message);
    }
    if (own) own.onSettle?.({ serverId: message.id });
    else if (clientMsgId) this.#tellLateWatcher(clientMsgId, message.id);
  }

  /** A piece of a reply that an agent is writing. */
  applyPatch(patch: ClientMsgPatchEnvelope): void {
    const { channelId, messageId, seq, orderSeq, done } = patch;
    const channel = this.cache.get(channelId);
    if (!channel) return;
    channel.pages.notePiece(patch);
    const isNew = seq > (channel.streamSeq.get(messageId) ?? -1);
    const piece = isNew ? { ...patch, text: channel.newTextOf(patch) } : patch;
    const changed = channel.rewrite(messageId, (held) => {
      const placed = orderSeq > 0 && held.orderSeq === 0 ? { ...held, orderSeq } : held;
      // A reply that a page already brought whole, or that was recalled, grows no more.
      return isNew && held.status === 'streaming' ? withPiece(placed, piece) : placed;
    });
    if (!changed) return;
    if (done) channel.streamSeq.delete(messageId);
    else if (isNew) channel.streamSeq.set(messageId, seq);
    // Others may have written since: the list shows the last message, not the last one that grew.
    const last = this.previews.channelOf(channelId)?.lastMessage;
    if (!last || last.id === messageId || compareMessages(changed, last) > 0) {
      this.previews.touchLastMessage(channelId, changed);
    }
    this.changes.emit({ channelId, type: 'patch', messageId });
  }

  /** A refused message leaves the chat; `rejections` says why. */
  applyRejected({ channelId, clientMsgId, code, reason }: ClientMsgRejectedEnvelope): void {
    const refused = clientMsgId
      ? this.unsent.get(localIdOf(clientMsgId))
      : this.#newestSending(channelId);
    const watched = refused?.onSettle !== undefined;
    if (refused) this.dropLocalMessage(refused.echo.id);
    this.rejections.emit({ channelId, code, reason, refused: refused?.echo, watched });
    refused?.onSettle?.({ reason });
  }

  applyRecall(recall: ClientMsgRecalledEnvelope): void {
    const { channelId, messageId } = recall;
    this.#change(channelId, () => {
      if (!this.#recall(messageId, recall)) return;
      this.changes.emit({ channelId, type: 'patch', messageId });
    });
  }

  applyRecallBatch(recall: ClientMsgRecalledBatchEnvelope): void {
    const { channelId } = recall;
    this.#change(channelId, () => {
      const recalled = this.#idsOf(recall).filter((id) => this.#recall(id, recall));
      if (recalled.length > 0) this.changes.emit({ channelId, type: 'reset' });
    });
  }

  applyPurged({ channelId }: ClientMsgPurgedEnvelope): void {
    if (channelId) this.resetChannelTimeline(channelId);
  }

  applyMessageUpdated({ channelId, message }: ClientMessageUpdatedEnvelope): void {
    this.#change(channelId, () => this.#replace(channelId, message));
  }

  applyCardUpdate(update: ClientMsgUpdateEnvelope): void {
    this.#change(update.channelId, () => this.#cards.apply(update));
  }

  override clearOnLogout(): void {
    super.clearOnLogout();
    this.#cards.clear();
  }

  /** Makes a change now, and again when a page comes that is older than it. */
  #change(channelId: string, change: () => void): void {
    this.cache.get(channelId)?.pages.noteChange(change);
    change();
  }

  /** Puts the server's new copy of a message in place of the old one. */
  #replace(channelId: string, message: Message): void {
    const channel = this.cache.get(channelId);
    if (!channel || !message.id) return;
    const { main, window } = channel;
    const inWindow = window?.has(message.id);
    if (inWindow) window?.put(message);
    const inMain = main.has(message.id);
    const scope = this.scopeOf(channelId);
    const inScope = scope === undefined || scopeKeyOf(message) === scope;
    const isMissing = inScope && channel.loaded && !this.#isOlderThanHeld(channelId, message);
    const belongs = inMain || isMissing;
    if (belongs) main.put(message);
    if (!belongs && !inWindow) return;
    const type = belongs && !inMain ? 'append' : 'patch';
    this.changes.emit({ channelId, type, messageId: message.id });
  }

  /**
   * One of older history comes with its page. Put in alone it would hide that others are missing
   * after it, as older pages are asked for from the oldest message held.
   */
  #isOlderThanHeld(channelId: string, message: Message): boolean {
    const oldest = this.messagesOf(channelId).find(({ id }) => !this.unsent.has(id));
    return oldest !== undefined && compareMessages(message, oldest) < 0;
  }

  #tellLateWatcher(clientMsgId: string, serverId: string): void {
    const onArrival = this.lateWatchers.get(clientMsgId);
    this.lateWatchers.delete(clientMsgId);
    onArrival?.(serverId);
  }

  /** Which message a refusal without an id means. One that has failed was told as such, and stays. */
  #newestSending(channelId: string): UnsentMessage | undefined {
    return this.unsent
      .inScope(channelId, this.scopeOf(channelId))
      .filter(({ state }) => state === 'sending')
      .sort((a, b) => compareMessages(a.echo, b.echo))
      .at(-1);
  }

  #idsOf({ channelId, messageIds, range, ts }: ClientMsgRecalledBatchEnvelope): readonly string[] {
    if (!range) return messageIds;
    const channel = this.cache.get(channelId);
    const row = this.previews.channelOf(channelId)?.lastMessage;
    const candidates = [
      ...(channel?.main.messages ?? []),
      ...(channel?.window?.messages ?? []),
      ...(row ? [row] : []),
    ];
    const hit = candidates.filter(
      (message) => !this.unsent.has(message.id) && isInRecallRange(message, range, ts),
    );
    return [...new Set(hit.map(({ id }) => id))];
  }

  /** Marks every copy of the message; whether a chat held one. */
  #recall(messageId: string, { channelId, byId, byName, ts }: Recall): boolean {
    if (!channelId || !messageId) return false;
    this.previews.applyRecalledPreview(channelId, messageId, ts);
    const channel = this.cache.get(channelId);
    const recalled = { status: 'recalled', recalledAt: ts };
    if (!channel?.rewrite(messageId, (held) => ({ ...held, ...recalled }))) return false;
    channel.recalledBy.set(messageId, { byId, byName });
    return true;
  }

  #putCard(channelId: string, messageId: string, cardPayload: unknown): void {
    this.previews.applyCardPreview(channelId, messageId, cardPayload);
    const channel = this.cache.get(channelId);
    if (!channel?.rewrite(messageId, (held) => ({ ...held, cardPayload }))) return;
    this.changes.emit({ channelId, type: 'patch', messageId });
  }

  #find(channelId: string, messageId: string): Message | undefined {
    const row = this.previews.channelOf(channelId)?.lastMessage;
    const copy = this.cache.get(channelId)?.copyOf(messageId);
    return copy ?? (row?.id === messageId ? row : undefined);
  }
}
