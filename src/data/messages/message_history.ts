import { Message, type MessageCardView } from '../../protocol/message';
import type { SteadyReads } from '../link/steady_reads';
import type { CachedChannel } from './channel_cache';
import type { HeldMessages } from './held_messages';
import { mergeNewestPage, pageSize } from './page_merge';
import { LiveSince } from './pages_on_the_way';
import { compareMessages, Timeline, withoutHoles } from './timeline';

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
interface PageAnswer<T = readonly Message[]> {
  readonly answer: T;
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
export class MessageHistory {
  readonly #held: HeldMessages;
  readonly #calls: MessageCalls;
  readonly #reads: Pick<SteadyReads, 'read'>;
  /** By the messages around one, what the live link brought while they were on their way. */
  readonly #sinceOf = new WeakMap<readonly Message[], LiveSince>();

  constructor(held: HeldMessages, calls: MessageCalls, reads: Pick<SteadyReads, 'read'>) {
    this.#held = held;
    this.#calls = calls;
    this.#reads = reads;
  }

  /** With a `scope`: whether what is loaded tells of that session. */
  isHistoryLoaded(channelId: string, scope?: string): boolean {
    const channel = this.#held.cache.get(channelId);
    if (!channel?.loaded) return false;
    return scope === undefined || [undefined, scope].includes(channel.scope);
  }

  /** False while all that is held came over the live link, or is the member's own. */
  hasPage(channelId: string): boolean {
    return this.#held.cache.get(channelId)?.hasPage ?? false;
  }

  isWindowMode(channelId: string): boolean {
    return this.#held.cache.get(channelId)?.window !== undefined;
  }

  /** While the member reads further up, what they read stays, however much was missed since. */
  noteReadingBack(channelId: string, readsBack: boolean): void {
    const channel = this.#held.cache.get(channelId);
    if (channel) channel.readsBack = readsBack;
  }

  /**
   * Loads the newest page of the chat's present session; whether it was taken. A newer load takes
   * the place of one that still runs, unless it fails first. Fails with the server's error.
   */
  refetchHistory(channelId: string): Promise<boolean> {
    const channel = this.#held.cache.touch(channelId);
    const turn = Symbol();
    channel.newestTurns = [...channel.newestTurns, turn];
    channel.newestLoad = this.#loadNewest(channelId, channel, turn);
    return channel.newestLoad;
  }

  async #loadNewest(channelId: string, channel: CachedChannel, turn: symbol): Promise<boolean> {
    const scope = this.#held.scopeOf(channelId);
    // What comes for the old session from now on goes past its timeline.
    if (channel.scope !== scope) this.#markBreak(channel);
    const { breaks } = channel;
    const page = await channel.pages
      .wait(this.#calls.fetchMessages(channelId, scope))
      .catch((error: unknown) => ({ error }));
    if (this.#held.cache.get(channelId) !== channel) return false;
    const isNewest = channel.newestTurns.at(-1) === turn;
    channel.newestTurns = channel.newestTurns.filter((one) => one !== turn);
    if (!isNewest) return channel.newestLoad ?? channel.loaded;
    channel.newestLoad = undefined;
    // The answer is to a question that has changed: a reconnect leaves messages between the page and
    // the new link, and another session has other messages.
    if (breaks !== channel.breaks || scope !== this.#held.scopeOf(channelId)) {
      return this.refetchHistory(channelId);
    }
    if ('error' in page) {
      if (!channel.loaded) this.#keepToScope(channelId, channel);
      throw page.error;
    }
    channel.newestTurns = [];
    this.#takeNewest(channelId, channel, page, channel.readsBack);
    return true;
  }

  /** With `keepsPlace`, what the member reads stays on show when messages are missing after it. */
  #takeNewest(
    channelId: string,
    channel: CachedChannel,
    { answer, since }: PageAnswer,
    keepsPlace = false,
  ): void {
    const scope = this.#held.scopeOf(channelId);
    const sameScope = channel.scope === scope;
    const { messages, past } = mergeNewestPage({
      held: this.#held.inScope(channelId, this.#held.confirmedOf(channel.main)),
      page: answer,
      since,
      sameScope,
      doubtFrom: channel.main.doubtFrom,
    });
    for (const { id, status } of messages) if (status !== 'streaming') channel.streamSeq.delete(id);
    channel.main.replaceAll([...messages, ...this.#held.echoesOf(channelId)]);
    channel.scope = scope;
    channel.loaded = true;
    channel.hasPage = true;
    channel.main.doubtFrom = undefined;
    const read = channel.window?.messages ?? [];
    // It is of another session.
    if (this.#held.inScope(channelId, read).length < read.length) channel.window = undefined;
    // A single message is no place to read.
    if (keepsPlace && past.length > 1) channel.window ??= new Timeline(past);
    channel.refreshWindow();
    since.replayChanges();
    this.#held.settleArrived(channelId);
    this.#held.cache.trim(channelId);
    this.#held.changes.emit({ channelId, type: 'reset' });
    if (since.hasEnded) this.readEndedReply(channelId);
  }

  /** A page brought the reply half-written: only one that has all of it tells for sure what it says. */
  readEndedReply(channelId: string): void {
    if (!this.isHistoryLoaded(channelId)) return;
    void this.#reads.read(() => this.refetchHistory(channelId));
  }

  /** A session that could not be loaded shows what is held of it, and nothing of another one. */
  #keepToScope(channelId: string, channel: CachedChannel): void {
    const kept = this.#held.inScope(channelId, this.#held.confirmedOf(channel.main));
    channel.main.replaceAll([...kept, ...this.#held.echoesOf(channelId)]);
    channel.hasPage &&= kept.length > 0;
    channel.window = undefined;
    this.#held.changes.emit({ channelId, type: 'reset' });
  }

  /** Until when nothing is unread for whoever sees all that is held of a chat with so many unread messages. */
  heldUntil(channelId: string, unreadCount: number): number {
    const main = this.#held.cache.get(channelId)?.main;
    if (!main) return 0;
    const held = this.#held.confirmedOf(main);
    const whole = withoutHoles(held, main.doubtFrom);
    // When as many came after the place of doubt, none is missing there.
    const isWhole = held.length - whole.length >= unreadCount;
    return (isWhole ? held : whole).at(-1)?.ts ?? 0;
  }

  /** After a reconnect every chat may lack messages: each loads its newest page again. */
  invalidateHistory(): void {
    for (const channel of this.#held.cache.values()) this.#markBreak(channel);
    // Only history tells whether a message without an answer has arrived.
    for (const channelId of this.#held.unsent.noteNewLink()) {
      void this.refetchHistory(channelId).catch(() => false);
    }
  }

  /** Others may be missing after this message, which is older than all that was held. */
  closeGapAfter(channelId: string, message: Message): void {
    const channel = this.#held.cache.touch(channelId);
    channel.main.doubtFrom = message;
    channel.loaded = false;
    // Without an answer the chat loads when it is opened, or after the next reconnect.
    void this.refetchHistory(channelId).catch(() => false);
  }

  /**
   * How many older messages came; undefined when none were asked for, or none of use any more. A
   * chat needs its newest page first: until then, what it holds may have holes.
   */
  async loadOlder(channelId: string): Promise<number | undefined> {
    const channel = this.#held.cache.get(channelId);
    const oldest = channel?.loaded ? this.#oldestOf(channel) : undefined;
    if (!channel || !oldest || channel.loadingOlder) return undefined;
    const scope = this.#held.scopeOf(channelId);
    channel.loadingOlder = true;
    try {
      const { answer, since } = await this.#pageBefore(channelId, channel, oldest);
      const fits =
        this.#held.cache.get(channelId) === channel &&
        this.#held.scopeOf(channelId) === scope &&
        this.#oldestOf(channel)?.id === oldest.id;
      if (!fits) return undefined;
      const older = this.#held.inScope(channelId, answer).map((message) => since.grown(message));
      const added = channel.main.addMissing(older);
      since.replayChanges();
      this.#held.cache.trim(channelId);
      if (added > 0) this.#held.changes.emit({ channelId, type: 'reset' });
      return added;
    } finally {
      channel.loadingOlder = false;
    }
  }

  #pageBefore(channelId: string, channel: CachedChannel, before: Message): Promise<PageAnswer> {
    const projectScope = this.#held.scopeOf(channelId);
    return this.#read(channelId, channel, () =>
      this.#calls.fetchMessagesBefore({ channelId, before, projectScope }),
    );
  }

  /** Asks again when the answer lacks what was missed meanwhile; not once another session is on show. */
  async #read<T>(
    channelId: string,
    channel: CachedChannel,
    ask: () => Promise<T>,
  ): Promise<PageAnswer<T>> {
    const { breaks } = channel;
    const scope = this.#held.scopeOf(channelId);
    const read = await channel.pages.wait(ask());
    const isWhole = breaks === channel.breaks || scope !== this.#held.scopeOf(channelId);
    return isWhole ? read : this.#read(channelId, channel, ask);
  }

  /** Takes messages that reach up to the newest one; how many were new. */
  prependHistory(
    channelId: string,
    messages: readonly Message[],
    since = this.#sinceOf.get(messages) ?? new LiveSince(),
  ): number {
    const main = this.#held.cache.get(channelId)?.main;
    const answer = this.#held.inScope(channelId, messages);
    const missing = answer.filter(({ id }) => !main?.has(id));
    if (missing.length === 0) return 0;
    this.#takeNewest(channelId, this.#held.cache.touch(channelId), { answer, since });
    return missing.length;
  }

  /** The server's own oldest: one that waits to be sent has no place in its history. */
  #oldestOf(channel: CachedChannel): Message | undefined {
    return this.#held.confirmedOf(channel.main)[0] ?? channel.main.messages[0];
  }

  /** Until the newest page comes, messages may be missing, and pieces of replies. */
  #markBreak(channel: CachedChannel): void {
    channel.loaded = false;
    channel.breaks++;
    for (const timeline of [channel.main, channel.window]) {
      if (!timeline) continue;
      const held = this.#held.confirmedOf(timeline);
      const growing = held.find(({ status }) => status === 'streaming');
      // Where nothing is held, all that comes follows a hole.
      const first = growing ?? held.at(-1) ?? Message.of({});
      const { doubtFrom = first } = timeline;
      timeline.doubtFrom = compareMessages(first, doubtFrom) < 0 ? first : doubtFrom;
    }
  }

  // The messages around one far back

  async fetchContextWindow(target: ContextTarget): Promise<ContextWindow> {
    const { channelId } = target;
    const channel = this.#held.cache.touch(channelId);
    const { answer, since } = await this.#read(channelId, channel, () =>
      this.#calls.fetchMessageContext(target),
    );
    if (this.#held.cache.get(channelId) !== channel)
      throw new Error('the chat was emptied meanwhile');
    const messages = answer.messages.map((message) => since.grown(message));
    this.#sinceOf.set(messages, since);
    return { messages, hasMoreAfter: answer.hasMoreAfter };
  }

  /** From now on the chat shows these messages, until they are paged up to the newest ones. */
  enterWindow(channelId: string, messages: readonly Message[]): void {
    this.#held.cache.touch(channelId).window = new Timeline(
      this.#held.inScope(channelId, messages),
    );
    this.#sinceOf.get(messages)?.replayChanges();
    this.#held.changes.emit({ channelId, type: 'reset' });
  }

  exitWindow(channelId: string): void {
    const channel = this.#held.cache.get(channelId);
    if (!channel?.window) return;
    channel.window = undefined;
    this.#held.changes.emit({ channelId, type: 'reset' });
  }

  /** Like `loadOlder`, for the window. */
  async loadOlderWindow(channelId: string): Promise<number | undefined> {
    const channel = this.#held.cache.get(channelId);
    const window = channel?.window;
    const oldest = window?.messages[0];
    if (!window || !oldest || channel.loadingOlder) return undefined;
    channel.loadingOlder = true;
    try {
      const page = await this.#pageBefore(channelId, channel, oldest);
      if (this.#held.cache.get(channelId)?.window !== window) return undefined;
      return this.#growWindow(channelId, window, page);
    } finally {
      channel.loadingOlder = false;
    }
  }

  /** Adds what follows the window; once it reaches the newest message, the chat shows all again. */
  async loadNewerWindow(channelId: string): Promise<number | undefined> {
    const channel = this.#held.cache.get(channelId);
    const window = channel?.window;
    if (!window || channel.loadingNewer) return undefined;
    channel.loadingNewer = true;
    let passed: Message | undefined;
    try {
      for (;;) {
        // The newest page shows where the window has holes.
        if (!channel.loaded) await (channel.newestLoad ?? this.refetchHistory(channelId));
        const after = passed ?? window.messages.at(-1);
        if (this.#held.cache.get(channelId)?.window !== window || !after) return undefined;
        const { breaks } = channel;
        const page = await channel.pages.wait(this.#calls.fetchMessagesAfter(channelId, after));
        if (this.#held.cache.get(channelId)?.window !== window) return undefined;
        passed = undefined;
        if (breaks !== channel.breaks) continue;
        const added = this.#growWindow(channelId, window, page);
        if (page.answer.length < pageSize) {
          this.prependHistory(channelId, window.messages, page.since);
          this.exitWindow(channelId);
          return added;
        }
        if (added > 0) return added;
        // All of it was of other sessions.
        passed = page.answer.toSorted(compareMessages).at(-1);
      }
    } finally {
      channel.loadingNewer = false;
    }
  }

  #growWindow(channelId: string, window: Timeline, { answer, since }: PageAnswer): number {
    const inScope = this.#held.inScope(channelId, answer);
    const added = window.addMissing(inScope.map((message) => since.grown(message)));
    since.replayChanges();
    if (added > 0) this.#held.changes.emit({ channelId, type: 'reset' });
    return added;
  }
}
