import { Emitter } from '../../core/notifier';
import type { Message, MessageMedia } from '../../protocol/message';
import { CachedChannel, ChannelCache, type MessageRecalledBy } from './channel_cache';
import { Timeline } from './timeline';
import {
  localIdOf,
  type SendSettle,
  type SendState,
  type StagedFile,
  type UnsentMessage,
  UnsentMessages,
} from './unsent_messages';

/**
 * "reset": the chat's list must be read again; "append": a message was added; "patch": one message
 * changed, or the server's copy took the place of what the member wrote.
 */
export interface MessageChange {
  readonly channelId: string;
  readonly type: 'reset' | 'append' | 'patch';
  /** Of "append" and "patch": the id that is now in the list. */
  readonly messageId?: string;
  /** The id that the member's own message had here until the server confirmed it just now. */
  readonly echoId?: string;
}

/** The conversation list, whose rows show the last message of each chat. */
export interface MessagePreviews {
  channelOf(channelId: string): { readonly lastMessage?: Message } | undefined;
  touchLastMessage(channelId: string, message: Message): void;
  /** The message is no longer there; `previous` is the chat's last one, as far as it is known. */
  withdrawLastMessage(channelId: string, messageId: string, previous?: Message): void;
  applyCardPreview(channelId: string, messageId: string, cardPayload: unknown): void;
  applyRecalledPreview(channelId: string, messageId: string, recalledAt: number): void;
}

/** What the repository asks of the store of chat sessions. */
export interface SessionHooks {
  /** The session that the chat shows: a project's id or "none"; undefined when it has no sessions. */
  scopeOf(channelId: string): string | undefined;
  /** Takes a live message of another session. */
  absorbForeign(channelId: string, message: Message, scopeKey: string): void;
}

/**
 * The messages of the chats that the member looked at, in memory, and the member's own that the
 * server has not confirmed. The ground of `MessageRepository`: what is held and how it is read.
 */
export abstract class MessageTimelines {
  readonly changes = new Emitter<MessageChange>();

  protected readonly previews: MessagePreviews;
  protected readonly unsent = new UnsentMessages();
  protected readonly cache = new ChannelCache({
    create: (channelId) => {
      const scope = this.scopeOf(channelId);
      return new CachedChannel(new Timeline(this.echoesOf(channelId)), scope);
    },
    isUnsent: (messageId) => this.unsent.has(messageId),
  });
  /** Wait for messages that were given up as failed and may still arrive, by client message id. */
  protected readonly lateWatchers = new Map<string, (serverId: string) => void>();
  protected sessions?: SessionHooks;

  constructor(previews: MessagePreviews) {
    this.previews = previews;
  }

  attachSessionHooks(sessions: SessionHooks): void {
    this.sessions = sessions;
  }

  // Readers. A list stays the same object until it changes, and is never changed itself.

  messagesOf(channelId: string): readonly Message[] {
    return this.cache.get(channelId)?.main.messages ?? [];
  }

  /** What the chat shows: the messages around one far back, or the newest ones. */
  viewMessagesOf(channelId: string): readonly Message[] {
    const channel = this.cache.get(channelId);
    return (channel?.window ?? channel?.main)?.messages ?? [];
  }

  isWindowMode(channelId: string): boolean {
    return this.cache.get(channelId)?.window !== undefined;
  }

  isHistoryLoaded(channelId: string): boolean {
    return this.cache.get(channelId)?.loaded ?? false;
  }

  /** False while all that is held came over the live link, or is the member's own. */
  hasPage(channelId: string): boolean {
    return this.cache.get(channelId)?.hasPage ?? false;
  }

  /** Undefined for a message that the server has confirmed. */
  sendStateOf(messageId: string): SendState | undefined {
    return this.unsent.get(messageId)?.state;
  }

  /** The file of the member's own message that is not uploaded yet. */
  localFileOf(messageId: string): Blob | undefined {
    return this.unsent.get(messageId)?.staged?.file;
  }

  recalledByOf(channelId: string, messageId: string): MessageRecalledBy | undefined {
    return this.cache.get(channelId)?.recalledBy.get(messageId);
  }

  // Views that show a chat

  openChannel(channelId: string): void {
    this.cache.open(channelId);
  }

  closeChannel(channelId: string): void {
    this.cache.close(channelId);
  }

  /** While the member reads further up, what they read stays, however much was missed since. */
  noteReadingBack(channelId: string, readsBack: boolean): void {
    const channel = this.cache.get(channelId);
    if (channel) channel.readsBack = readsBack;
  }

  // The member's own messages on their way

  unsentOf(localId: string): Readonly<UnsentMessage> | undefined {
    return this.unsent.get(localId);
  }

  /** Shows a message that is about to be sent. */
  appendLocalMessage(
    echo: Message,
    sending: { clientMsgId: string; replyToId?: string; staged?: StagedFile },
  ): void {
    const { channelId } = echo;
    const scope = this.scopeOf(channelId);
    this.unsent.add({ ...sending, echo, scope, state: 'sending', followers: [] });
    this.cache.touch(channelId).main.put(echo);
    this.cache.trim(channelId);
    this.previews.touchLastMessage(channelId, echo);
    this.changes.emit({ channelId, type: 'append', messageId: echo.id });
  }

  markSending(localId: string): void {
    const message = this.unsent.get(localId);
    if (!message) return;
    message.state = 'sending';
    this.#emitPatch(message.echo);
  }

  markSendFailed(localId: string): void {
    const message = this.unsent.get(localId);
    if (!message) return;
    const { onSettle } = message;
    message.state = 'failed';
    message.followers = [];
    message.onSettle = undefined;
    this.#emitPatch(message.echo);
    onSettle?.({});
  }

  /** The file is uploaded: from now on the message shows the server's copy. */
  updateLocalMedia(localId: string, media: MessageMedia): void {
    const message = this.unsent.get(localId);
    if (!message) return;
    message.staged = undefined;
    this.#replaceEcho(message, { ...message.echo, media });
    this.#emitPatch(message.echo);
  }

  dropLocalMessage(localId: string): void {
    const message = this.unsent.take(localId);
    if (!message) return;
    const { channelId } = message.echo;
    const main = this.cache.get(channelId)?.main;
    const wasShown = main?.remove(localId);
    this.previews.withdrawLastMessage(channelId, localId, main?.messages.at(-1));
    if (wasShown) this.changes.emit({ channelId, type: 'reset' });
  }

  /** Keeps the messages of a batch in this order while the server's copies come back one by one. */
  chainLocalOrder(localIds: readonly string[]): void {
    for (const [index, localId] of localIds.entries()) {
      const message = this.unsent.get(localId);
      if (message) message.followers = localIds.slice(index + 1);
    }
  }

  /** Calls `onSettle` once, when the server took or refused the message or no answer came. */
  watchSettle(clientMsgId: string, onSettle: (settle: SendSettle) => void): void {
    const message = this.unsent.get(localIdOf(clientMsgId));
    if (message) message.onSettle = onSettle;
  }

  watchLate(clientMsgId: string, onArrival: (serverId: string) => void): void {
    this.lateWatchers.set(clientMsgId, onArrival);
  }

  unwatchLate(clientMsgId: string): void {
    this.lateWatchers.delete(clientMsgId);
  }

  // The end of what is held

  /** Forgets a chat's history; what the member has not sent yet stays. */
  resetChannelTimeline(channelId: string): void {
    this.cache.delete(channelId);
    if (this.echoesOf(channelId).length > 0) this.cache.touch(channelId);
    this.changes.emit({ channelId, type: 'reset' });
  }

  clearOnLogout(): void {
    this.cache.clear();
    const unsent = this.unsent.takeAll();
    // Whoever waits for an answer would wait for ever.
    for (const { onSettle } of unsent) onSettle?.({});
    this.lateWatchers.clear();
  }

  protected scopeOf(channelId: string): string | undefined {
    return this.sessions?.scopeOf(channelId);
  }

  /** The unsent messages that belong into the chat's timeline now. */
  protected echoesOf(channelId: string): readonly Message[] {
    return this.unsent.inScope(channelId, this.scopeOf(channelId)).map(({ echo }) => echo);
  }

  /** Keeps the rest of a batch below the message that the server placed at `ts`. */
  protected pushFollowers(followers: readonly string[], ts: number): void {
    let last = ts;
    for (const localId of followers) {
      const message = this.unsent.get(localId);
      if (!message) continue;
      last = Math.max(message.echo.ts, last + 1);
      if (last !== message.echo.ts) this.#replaceEcho(message, { ...message.echo, ts: last });
    }
  }

  #replaceEcho(message: UnsentMessage, echo: Message): void {
    message.echo = echo;
    const main = this.cache.get(echo.channelId)?.main;
    if (main?.has(echo.id)) main.put(echo);
  }

  #emitPatch({ channelId, id: messageId }: Message): void {
    this.changes.emit({ channelId, type: 'patch', messageId });
  }
}
