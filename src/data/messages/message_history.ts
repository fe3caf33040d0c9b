import type { Message, MessageCardView } from '../../protocol/message';
import type { CachedChannel } from './channel_cache';
import { type MessagePreviews, MessageTimelines } from './message_timelines';
import { mergeNewestPage, pageSize, withLivePieces } from './page_merge';
import type { LiveSince } from './pages_on_the_way';
import { scopeKeyOf, Timeline } from './timeline';

/** A place in a chat's history; every message names its own. */
interface Place {
  readonly ts: number;
  readonly orderSeq: number;
}

export interface ContextWindow {
  readonly messages: readonly Message[];
  /** Newer messages follow the window. */
  readonly hasMoreAfter: boolean;
}

interface ContextTarget {
  channelId: string;
  messageId: string;
  userId: string;
}

/** A page of history that has come. */
interface Answer {
  readonly page: readonly Message[];
  readonly since: LiveSince;
}

/** The server calls that read messages. */
export interface MessageCalls {
  fetchMessages(channelId: string, projectScope?: string): Promise<readonly Message[]>;
  fetchMessagesBefore(older: {
    channelId: string;
    before: Place;
    projectScope?: string;
  }): Promise<readonly Message[]>;
  fetchMessagesAfter(channelId: string, after: Place): Promise<readonly Message[]>;
  fetchMessageContext(around: ContextTarget): Promise<ContextWindow>;
  fetchMessageCard(messageId: string, signal: AbortSignal): Promise<MessageCardView>;
}

/**
 * Loads history page by page. A page counts only for the chat that it was asked for as that was
 * then: not after a sign-out, a purge, a switch of session or a newer page that took its place.
 */
export abstract class MessageHistory extends MessageTimelines {
  protected readonly calls: MessageCalls;
  /** Counts the reconnects. */
  #connection = 0;

  constructor(previews: MessagePreviews, calls: MessageCalls) {
    super(previews);
    this.calls = calls;
  }

  /**
   * Loads the newest page of the chat's present session; whether it was taken. A newer load takes
   * the place of one that still runs, and both end with it. Fails with the server's error.
   */
  refetchHistory(channelId: string): Promise<boolean> {
    const channel = this.cache.touch(channelId);
    channel.newestLoad = this.#loadNewest(channelId, channel, ++channel.newestTurn);
    return channel.newestLoad;
  }

  async #loadNewest(channelId: string, channel: CachedChannel, turn: number): Promise<boolean> {
    const scope = this.scopeOf(channelId);
    const connection = this.#connection;
    // What comes for the old session from now on goes past its timeline.
    if (channel.scope !== scope) this.#markBreak(channel);
    const answer = await channel.pages
      .wait(this.calls.fetchMessages(channelId, scope))
      .catch((error: unknown) => ({ error }));
    if (this.cache.get(channelId) !== channel) return false;
    if (channel.newestTurn !== turn) return channel.newestLoad ?? channel.loaded;
    channel.newestLoad = undefined;
    // The answer is to a question that has changed: a reconnect leaves messages between the page and
    // the new link, and another session has other messages.
    if (connection !== this.#connection || scope !== this.scopeOf(channelId)) {
      return this.refetchHistory(channelId);
    }
    if ('error' in answer) {
      if (channel.scope !== scope) this.#leaveOldScope(channelId, channel);
      throw answer.error;
    }
    this.#takeNewest(channelId, channel, answer);
    return true;
  }

  #takeNewest(channelId: string, channel: CachedChannel, { page, since }: Answer): void {
    const scope = this.scopeOf(channelId);
    const merged = mergeNewestPage({
      held: this.#confirmedOf(channel),
      page,
      pieces: since.pieces,
      scope,
      sameScope: channel.scope === scope,
      unbrokenTo: channel.unbrokenTo,
    });
    channel.main.replaceAll([...merged, ...this.echoesOf(channelId)]);
    channel.scope = scope;
    channel.loaded = true;
    channel.unbrokenTo = undefined;
    channel.window = undefined;
    for (const id of channel.streamSeq.keys()) {
      if (channel.main.get(id)?.status !== 'streaming') channel.streamSeq.delete(id);
    }
    since.replayChanges();
    this.cache.trim(channelId);
    this.changes.emit({ channelId, type: 'reset' });
  }

  /** The new session could not be loaded: the chat must not go on showing the old one. */
  #leaveOldScope(channelId: string, channel: CachedChannel): void {
    const scope = this.scopeOf(channelId);
    const kept = this.#confirmedOf(channel).filter(
      (message) => scope === undefined || scopeKeyOf(message) === scope,
    );
    channel.main.replaceAll([...kept, ...this.echoesOf(channelId)]);
    channel.loaded = false;
    channel.window = undefined;
    this.changes.emit({ channelId, type: 'reset' });
  }

  /** After a reconnect every chat may lack messages: each loads its newest page again. */
  invalidateHistory(): void {
    this.#connection++;
    for (const channel of this.cache.values()) {
      channel.loaded = false;
      this.#markBreak(channel);
      channel.window = undefined;
    }
  }

  /** How many older messages came; undefined when none were asked for, or none of use any more. */
  async loadOlder(channelId: string): Promise<number | undefined> {
    const channel = this.cache.get(channelId);
    const oldest = channel && this.#oldestOf(channel);
    if (!oldest || channel.loadingOlder) return undefined;
    const scope = this.scopeOf(channelId);
    const connection = this.#connection;
    channel.loadingOlder = true;
    try {
      const { page, since } = await channel.pages.wait(
        this.calls.fetchMessagesBefore({ channelId, before: oldest, projectScope: scope }),
      );
      const fits =
        this.cache.get(channelId) === channel &&
        connection === this.#connection &&
        this.scopeOf(channelId) === scope &&
        this.#oldestOf(channel)?.id === oldest.id;
      if (!fits) return undefined;
      const added = this.prependHistory(channelId, withLivePieces(page, since.pieces));
      since.replayChanges();
      return added;
    } finally {
      channel.loadingOlder = false;
    }
  }

  /** Takes messages that join on to those held; how many were new. */
  prependHistory(channelId: string, page: readonly Message[]): number {
    const scope = this.scopeOf(channelId);
    const own = scope === undefined ? page : page.filter((one) => scopeKeyOf(one) === scope);
    const main = this.cache.get(channelId)?.main;
    if (own.every((message) => main?.has(message.id))) return 0;
    const added = this.cache.touch(channelId).main.addMissing(own);
    this.cache.trim(channelId);
    this.changes.emit({ channelId, type: 'reset' });
    return added;
  }

  /** The server's own oldest: one that waits to be sent has no place in its history. */
  #oldestOf(channel: CachedChannel): Message | undefined {
    return this.#confirmedOf(channel)[0] ?? channel.main.messages[0];
  }

  /** From now on messages may be missing after the newest one held. */
  #markBreak(channel: CachedChannel): void {
    channel.unbrokenTo ??= this.#confirmedOf(channel).at(-1);
  }

  #confirmedOf({ main }: CachedChannel): readonly Message[] {
    return main.messages.filter((message) => !this.unsent.has(message.id));
  }

  // The messages around one far back

  fetchContextWindow(target: ContextTarget): Promise<ContextWindow> {
    return this.calls.fetchMessageContext(target);
  }

  /** From now on the chat shows these messages, until they are paged up to the newest ones. */
  enterWindow(channelId: string, messages: readonly Message[]): void {
    this.cache.touch(channelId).window = new Timeline(messages);
    this.changes.emit({ channelId, type: 'reset' });
  }

  exitWindow(channelId: string): void {
    const channel = this.cache.get(channelId);
    if (!channel?.window) return;
    channel.window = undefined;
    this.changes.emit({ channelId, type: 'reset' });
  }

  /** Like `loadOlder`, for the window. */
  async loadOlderWindow(channelId: string): Promise<number | undefined> {
    const channel = this.cache.get(channelId);
    const window = channel?.window;
    const oldest = window?.messages[0];
    if (!window || !oldest || channel.loadingOlder) return undefined;
    channel.loadingOlder = true;
    try {
      const page = await this.calls.fetchMessagesBefore({ channelId, before: oldest });
      if (this.cache.get(channelId)?.window !== window) return undefined;
      return this.#growWindow(channelId, window, page);
    } finally {
      channel.loadingOlder = false;
    }
  }

  async loadNewerWindow(channelId: string): Promise<number | undefined> {
    const channel = this.cache.get(channelId);
    const window = channel?.window;
    const newest = window?.messages.at(-1);
    if (!window || !newest || channel.loadingNewer) return undefined;
    channel.loadingNewer = true;
    try {
      const page = await this.calls.fetchMessagesAfter(channelId, newest);
      if (this.cache.get(channelId)?.window !== window) return undefined;
      if (page.length >= pageSize) return this.#growWindow(channelId, window, page);
      const added = window.addMissing(page);
      channel.window = undefined;
      this.prependHistory(channelId, window.messages);
      this.changes.emit({ channelId, type: 'reset' });
      return added;
    } finally {
      channel.loadingNewer = false;
    }
  }

  #growWindow(channelId: string, window: Timeline, page: readonly Message[]): number {
    const added = window.addMissing(page);
    if (added > 0) this.changes.emit({ channelId, type: 'reset' });
    return added;
  }
}
