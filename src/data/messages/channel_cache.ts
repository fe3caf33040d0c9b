import type { Message } from '../../protocol/message';
import { PagesOnTheWay } from './pages_on_the_way';
import { type Timeline, withoutHoles } from './timeline';

/** Closed chats that stay cached. */
const closedChannels = 30;
/** Messages that a closed chat keeps. */
const closedMessages = 100;
/** An agent still writes one of the last messages, if any. */
const streamingTail = 8;

export interface MessageRecalledBy {
  readonly byId: string;
  readonly byName: string;
}

/** What is held of one chat. It is replaced, never reused, when the chat is forgotten. */
export class CachedChannel {
  readonly main: Timeline;
  /** The messages around one far back; shown in place of `main` while the member reads there. */
  window?: Timeline;
  /** The session whose messages `main` holds. */
  scope?: string;
  /** The newest page has come since the last reconnect. */
  loaded = false;
  /** It has come at some time: what is held is more than single messages from the live link. */
  hasPage = false;
  /** Counts the reconnects and switches of session: an answer to an older question lacks what was missed then. */
  breaks = 0;
  /** The newest page on its way; resolves with whether it was taken. */
  newestLoad?: Promise<boolean>;
  /** All such loads that can still bring it, the newest last: only that one's page is taken. */
  newestTurns: readonly symbol[] = [];
  loadingOlder = false;
  loadingNewer = false;
  /** The member does not look at the newest messages. */
  readsBack = false;
  /** The last piece applied to each message that an agent is writing. */
  readonly streamSeq = new Map<string, number>();
  readonly recalledBy = new Map<string, MessageRecalledBy>();
  readonly pages = new PagesOnTheWay();

  constructor(main: Timeline, scope: string | undefined) {
    this.main = main;
    this.scope = scope;
  }

  copyOf(messageId: string): Message | undefined {
    return this.main.get(messageId) ?? this.window?.get(messageId);
  }

  /**
   * The window shows the same copies of messages that `main` holds, too. Where these don't reach back to its holes, it
   * ends before them, to be paged in anew.
   */
  refreshWindow(): void {
    const { main, window } = this;
    if (!window) return;
    const { doubtFrom, messages } = window;
    const isCovered = doubtFrom && main.has(doubtFrom.id);
    const kept = isCovered ? messages : withoutHoles(messages, doubtFrom);
    this.window = kept.length > 0 ? window : undefined;
    window.doubtFrom = undefined;
    window.replaceAll(kept.map((message) => main.get(message.id) ?? message));
  }

  /** Changes every copy of a message; undefined when none was held or needed it. */
  rewrite(messageId: string, change: (held: Message) => Message): Message | undefined {
    let changed: Message | undefined;
    for (const timeline of [this.window, this.main]) {
      const held = timeline?.get(messageId);
      const next = held && change(held);
      if (!next || next === held) continue;
      timeline?.put(next);
      changed = next;
    }
    return changed;
  }
}

interface ChannelCacheSetup {
  create: (channelId: string) => CachedChannel;
  /** Whether the id is that of a message which the server has not confirmed. */
  isUnsent: (messageId: string) => boolean;
}

/** The chats whose messages are held: all that are open, and the last ones that were not. */
export class ChannelCache {
  readonly #setup: ChannelCacheSetup;
  /** The least recently touched first. */
  readonly #channels = new Map<string, CachedChannel>();
  readonly #openCounts = new Map<string, number>();

  constructor(setup: ChannelCacheSetup) {
    this.#setup = setup;
  }

  get(channelId: string): CachedChannel | undefined {
    return this.#channels.get(channelId);
  }

  values(): Iterable<CachedChannel> {
    return this.#channels.values();
  }

  /** The chat as the most recent one, made when it is not held. */
  touch(channelId: string): CachedChannel {
    const channel = this.#channels.get(channelId) ?? this.#setup.create(channelId);
    this.#channels.delete(channelId);
    this.#channels.set(channelId, channel);
    return channel;
  }

  delete(channelId: string): void {
    this.#channels.delete(channelId);
  }

  clear(): void {
    this.#channels.clear();
  }

  /** One more view shows the chat. */
  open(channelId: string): void {
    this.#openCounts.set(channelId, (this.#openCounts.get(channelId) ?? 0) + 1);
  }

  /** One view less; the last one leaves the chat to the limits of closed ones. */
  close(channelId: string): void {
    const left = (this.#openCounts.get(channelId) ?? 0) - 1;
    if (left > 0) {
      this.#openCounts.set(channelId, left);
      return;
    }
    this.#openCounts.delete(channelId);
    const channel = this.#channels.get(channelId);
    if (!channel) return;
    channel.window = undefined;
    channel.readsBack = false;
    this.touch(channelId);
    this.trim(channelId);
  }

  /** Holds a chat that grew, and the number of chats, to the limits. */
  trim(channelId: string): void {
    this.#trimMessages(channelId);
    let surplus = -closedChannels;
    for (const id of this.#channels.keys()) if (!this.#openCounts.has(id)) surplus++;
    if (surplus <= 0) return;
    for (const [id, channel] of this.#channels) {
      if (this.#isPinned(id, channel)) continue;
      this.#channels.delete(id);
      if (--surplus === 0) return;
    }
  }

  #trimMessages(channelId: string): void {
    const main = this.#channels.get(channelId)?.main;
    if (!main || main.messages.length <= closedMessages || this.#openCounts.has(channelId)) return;
    const old = main.messages.slice(0, -closedMessages);
    const needed = old.some(({ id, status }) => status === 'streaming' || this.#setup.isUnsent(id));
    if (!needed) main.replaceAll(main.messages.slice(-closedMessages));
  }

  #isPinned(channelId: string, { main, newestLoad, loadingOlder }: CachedChannel): boolean {
    return (
      this.#openCounts.has(channelId) ||
      newestLoad !== undefined ||
      loadingOlder ||
      main.messages.slice(-streamingTail).some(({ status }) => status === 'streaming') ||
      main.messages.some(({ id }) => this.#setup.isUnsent(id))
    );
  }
}
