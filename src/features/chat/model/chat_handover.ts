import type { Unsubscribe } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';

/** What an open conversation offers to the one that takes its place. */
export interface ChatInLayout {
  /** Stores what the member has written so far. */
  flushDraft(): void;
  /** How far the list is scrolled away from the newest message. */
  readOffset(): number;
  /** What it shows, maybe far back, stays in hand until the function is called. */
  hold(): Unsubscribe;
}

/**
 * When the window changes its form, the open conversation is made anew in another layout. This lets it begin
 * where the old one was, and tells the home shell that it shows the conversation now.
 */
export class ChatHandover {
  readonly #open = new Map<string, ChatInLayout>();
  readonly #shells = new Set<{ onExpandToChat: () => void }>();
  #pending?: { readonly channelId: string; readonly offset: number; readonly letGo: Unsubscribe };

  /** The page of the channel; a newer one takes its place, and ending the old one then changes nothing. */
  registerActive(channelId: string, chat: ChatInLayout): Unsubscribe {
    this.#open.set(channelId, chat);
    if (this.#pending?.channelId === channelId) this.#endPending();
    return () => {
      if (this.#open.get(channelId) === chat) this.#open.delete(channelId);
    };
  }

  /** Has the open conversation keep its draft, and its place for the page that comes next. */
  capture(channelId: string): void {
    const chat = this.#open.get(channelId);
    if (!chat) return;
    chat.flushDraft();
    const offset = chat.readOffset();
    if (offset <= 0) return;
    this.#endPending();
    // The old page may be gone for a while before the new one stands.
    this.#pending = { channelId, offset, letGo: chat.hold() };
  }

  /** Where the new page begins, told until it is there; undefined at the newest message. */
  placeOf(channelId: string): number | undefined {
    return this.#pending?.channelId === channelId ? this.#pending.offset : undefined;
  }

  /** `onExpandToChat`: a conversation that covered the shell is about to become a pane of it. */
  attachHomeShell(onExpandToChat: () => void): Unsubscribe {
    const shell = { onExpandToChat };
    this.#shells.add(shell);
    return () => this.#shells.delete(shell);
  }

  get hasHomeShell(): boolean {
    return this.#shells.size > 0;
  }

  notifyExpandedToChat(): void {
    for (const { onExpandToChat } of [...this.#shells]) onExpandToChat();
  }

  #endPending(): void {
    this.#pending?.letGo();
    this.#pending = undefined;
  }
}

/** Here, and not beside the views' providers: the home shell needs it before any chat's code is loaded. */
export const chatHandover: Provider<ChatHandover> = provider(
  'chatHandover',
  () => new ChatHandover(),
);
