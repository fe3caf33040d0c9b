import { Emitter } from '../../core/notifier';
import type { Message } from '../../protocol/message';
import { CachedChannel, ChannelCache } from './channel_cache';
import { scopeKeyOf, Timeline } from './timeline';
import { UnsentMessages } from './unsent_messages';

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

/** What the repository asks of the store of chat sessions. */
export interface SessionHooks {
  /** The session that the chat shows: a project's id or "none"; undefined when it has no sessions. */
  scopeOf(channelId: string): string | undefined;
  /** Takes a live message of another session. */
  absorbForeign(channelId: string, message: Message, scopeKey: string): void;
}

/**
 * What is in memory: the messages of the chats that the member looked at, and the member's own that the server has not
 * confirmed. The parts of `MessageRepository` share it.
 */
export class HeldMessages {
  readonly changes = new Emitter<MessageChange>();
  readonly unsent = new UnsentMessages();
  readonly cache = new ChannelCache({
    create: (channelId) => {
      const scope = this.scopeOf(channelId);
      return new CachedChannel(new Timeline(this.echoesOf(channelId)), scope);
    },
    isUnsent: (messageId) => this.unsent.has(messageId),
  });
  sessions?: SessionHooks;

  scopeOf(channelId: string): string | undefined {
    return this.sessions?.scopeOf(channelId);
  }

  /** Those of the session that the chat shows. */
  inScope(channelId: string, messages: readonly Message[]): readonly Message[] {
    const scope = this.scopeOf(channelId);
    if (scope === undefined) return messages;
    return messages.filter((message) => scopeKeyOf(message) === scope);
  }

  /** The unsent messages that belong into the chat's timeline now. */
  echoesOf(channelId: string): readonly Message[] {
    return this.unsent
      .inScope(channelId, this.scopeOf(channelId))
      .filter(({ isKept, state }) => !isKept || state === 'sending')
      .map(({ echo }) => echo);
  }

  /** Copies in the timeline take the place of what arrived without an answer. */
  settleArrived(channelId: string): void {
    const main = this.cache.get(channelId)?.main;
    const scope = this.scopeOf(channelId);
    const arrived = this.unsent.takeArrived(channelId, scope, main?.messages ?? []);
    for (const { echo } of arrived.keys()) main?.remove(echo.id);
    for (const [{ echo, onSettle }, messageId] of arrived) {
      this.changes.emit({ channelId, type: 'patch', messageId, echoId: echo.id });
      onSettle?.({ serverId: messageId });
    }
  }

  /** Those that the server knows. */
  confirmedOf({ messages }: Timeline): readonly Message[] {
    return messages.filter((message) => !this.unsent.has(message.id));
  }
}
