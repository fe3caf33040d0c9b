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
import type { CachedChannel } from './channel_cache';
import { MessageHistory } from './message_history';
import { isInRecallRange } from './recall_range';
import { compareMessages, scopeKeyOf } from './timeline';
import { localIdOf, type UnsentMessage } from './unsent_messages';

/** The server refused a message of the member. */
export interface MessageRejection {
  readonly channelId: string;
  readonly code: string;
  readonly reason: string;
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
    const held = this.cache.get(channelId)?.main;
    const echoShown = own !== undefined && held?.remove(own.echo.id) === true;

    const scope = this.scopeOf(channelId);
    const scopeKey = scopeKeyOf(message);
    if (!echoShown && !held?.has(message.id) && scope !== undefined && scopeKey !== scope) {
      this.sessions?.absorbForeign(channelId, message, scopeKey);
    } else {
      const channel = this.cache.touch(channelId);
      channel.main.put(message);
      // The pieces of a reply that follow on this link continue this copy.
      channel.streamSeq.delete(message.id);
      channel.pages.noteMessage(message.id);
      if (echoShown) this.pushFollowers(own.followers, message.ts);
      this.cache.trim(channelId);
      this.changes.emit({ channelId, type: 'append', messageId: message.id });
    }
    if (own) own.onSettle?.({ serverId: message.id });
    else if (clientMsgId) this.#tellLateWatcher(clientMsgId, message.id);
  }

  /** A piece of a reply that an agent is writing. */
  applyPatch(patch: ClientMsgPatchEnvelope): void {
    const { channelId, messageId, seq, orderSeq } = patch;
    const channel = this.cache.get(channelId);
    channel?.pages.notePiece(patch);
    const held = channel?.main.get(messageId);
    if (!channel || !held) return;
    let next = orderSeq > 0 && held.orderSeq === 0 ? { ...held, orderSeq } : held;
    // Late pieces of a reply that a page already brought whole, or that was recalled, add nothing.
    if (held.status === 'streaming' && seq > (channel.streamSeq.get(messageId) ?? -1)) {
      next = { ...next, text: next.text + patch.text };
      if (patch.done) {
        next = { ...next, status: 'done', cardPayload: patch.cardPayload ?? next.cardPayload };
        channel.streamSeq.delete(messageId);
      } else {
        channel.streamSeq.set(messageId, seq);
      }
    }
    if (next === held) return;
    channel.main.put(next);
    // Others may have written since: the list shows the last message, not the last one that grew.
    const last = this.previews.channelOf(channelId)?.lastMessage;
    if (!last || last.id === messageId || compareMessages(next, last) > 0) {
      this.previews.touchLastMessage(channelId, next);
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
    this.rejections.emit({ channelId, code, reason, watched });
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
    const belongs = inMain || this.#belongsInto(channelId, channel, message);
    if (belongs) main.put(message);
    if (!belongs && !inWindow) return;
    const type = belongs && !inMain ? 'append' : 'patch';
    this.changes.emit({ channelId, type, messageId: message.id });
  }

  /** Whether a message that is not held has its place among those that are. */
  #belongsInto(channelId: string, { main }: CachedChannel, message: Message): boolean {
    const scope = this.scopeOf(channelId);
    if (scope !== undefined && scopeKeyOf(message) !== scope) return false;
    // One of older history comes with its page; alone it would hide the gap that it leaves.
    const oldest = main.messages.find(({ id }) => !this.unsent.has(id));
    return !oldest || compareMessages(message, oldest) > 0;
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
    const changed = this.#rewrite(channelId, messageId, { status: 'recalled', recalledAt: ts });
    if (changed) this.cache.get(channelId)?.recalledBy.set(messageId, { byId, byName });
    this.previews.applyRecalledPreview(channelId, messageId, ts);
    return changed;
  }

  #putCard(channelId: string, messageId: string, cardPayload: unknown): void {
    if (this.#rewrite(channelId, messageId, { cardPayload })) {
      this.changes.emit({ channelId, type: 'patch', messageId });
    }
    this.previews.applyCardPreview(channelId, messageId, cardPayload);
  }

  /** Changes every copy that a chat holds of the message; whether there was one. */
  #rewrite(channelId: string, messageId: string, values: Partial<Message>): boolean {
    const channel = this.cache.get(channelId);
    let found = false;
    for (const timeline of [channel?.main, channel?.window]) {
      const held = timeline?.get(messageId);
      if (!held) continue;
      timeline?.put({ ...held, ...values });
      found = true;
    }
    return found;
  }

  #find(channelId: string, messageId: string): Message | undefined {
    const channel = this.cache.get(channelId);
    const row = this.previews.channelOf(channelId)?.lastMessage;
    return (
      channel?.main.get(messageId) ??
      channel?.window?.get(messageId) ??
      (row?.id === messageId ? row : undefined)
    );
  }
}
