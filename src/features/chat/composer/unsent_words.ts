import type { Unsubscribe } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import { integer, listOf, optionalText, type RecordOf, record, text } from '../../../core/record';
import { nowMs } from '../../../core/time_stamp_util';
import { keepingTexts } from '../../../data/keeping_texts';
import type { KeptTexts } from '../../../data/kept_texts';
import type { MessageChange } from '../../../data/messages/held_messages';
import { everyoneId, everyoneName } from '../../../data/messages/mention_rule';
import type {
  MessageRejection,
  MessageRepository,
} from '../../../data/messages/message_repository';
import * as StartProviders from '../../../data/start_providers';
import type { Message } from '../../../protocol/message';
import { type KeptDraft, type KeptDrafts, keptDrafts, PickedMention } from './kept_drafts';

/** The words of a message that the server has not confirmed. */
const SentWords = record({
  channelId: text(),
  text: text(),
  mentions: listOf(PickedMention),
  replyToId: optionalText(),
  /** The session that they were written in, where the chat has several. */
  scope: optionalText(),
  ts: integer(),
});
type SentWords = RecordOf<typeof SentWords>;

interface UnsentWordsSetup {
  readonly texts: KeptTexts;
  readonly drafts: KeptDrafts;
  /** Holds the drafts for the conversation list. */
  readonly channels: {
    draftOf(channelId: string): string;
    setDraft(channelId: string, text: string): void;
  };
  readonly members: {
    memberOf(channelId: string, userId: string): { readonly name: string } | undefined;
  };
  readonly memberId: () => string | undefined;
}

export interface OpenComposer {
  readonly channelId: string;
  /** Puts the words of a message that never went out back to what is written. */
  readonly takeBack: (words: KeptDraft, replyTarget: Message | undefined) => void;
}

/** Milliseconds after which a message that has not arrived is given up; before, it may still be on its way. */
const flightTime = 12_000;
/** How far the clocks of the device and the server may differ. */
const clockDifference = 10_000;

/** What the member sent without success: it goes back to what they are writing, also after the page has gone. */
export class UnsentWords {
  readonly #setup: UnsentWordsSetup;
  /** Local ids of this page's messages on their way. */
  readonly #onTheirWay = new Set<string>();
  /** What earlier pages did not see arrive, by local id. */
  readonly #unsent = new Map<string, SentWords>();
  readonly #composers = new Set<OpenComposer>();
  #messages?: MessageRepository;
  #nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(setup: UnsentWordsSetup) {
    this.#setup = setup;
    this.#load().catch((error) => {
      console.warn('[draft] what was not sent cannot be read', error);
    });
  }

  /** The message is on its way: should the page go before it arrives, the next one has its words. */
  keepSent(localId: string, words: Omit<SentWords, 'scope' | 'ts'>): void {
    if (!words.text) return;
    this.#onTheirWay.add(localId);
    const scope = this.#messages?.unsentOf(localId)?.scope;
    this.#setup.texts.put(localId, JSON.stringify({ ...words, scope, ts: nowMs() }));
  }

  /** Before, nothing is given back. */
  follow(messages: MessageRepository): void {
    this.#messages = messages;
    messages.changes.listen((change) => this.messagesChanged(change));
    messages.rejections.listen((rejection) => this.takeBack(rejection));
    this.#giveBack();
  }

  messagesChanged({ type, echoId }: MessageChange): void {
    if (echoId) this.#settle(echoId);
    if (type === 'reset') this.#giveBack();
  }

  /** A composer is there, until what is returned is called. */
  noteComposer(composer: OpenComposer): Unsubscribe {
    this.#composers.add(composer);
    this.#giveBack();
    return () => this.#composers.delete(composer);
  }

  /** False once the same chat has been opened again, though the page of this one is still there. */
  isNewest(composer: OpenComposer): boolean {
    const newest = this.#composerOf(composer.channelId);
    return newest === undefined || newest === composer;
  }

  /** Without a composer to take them back, the words that the server refused are the chat's draft again. */
  takeBack({ channelId, refused, watched }: MessageRejection): void {
    if (refused) this.#settle(refused.id);
    if (!refused?.text || watched || this.#composerOf(channelId)) return;
    const { channels, drafts } = this.#setup;
    const written = channels.draftOf(channelId);
    const text = written ? `${written}\n${refused.text}` : refused.text;
    const mentions = drafts.draftOf(channelId)?.mentions ?? [];
    drafts.keep(channelId, { text, mentions: [...mentions, ...this.#mentionsOf(refused)] });
    channels.setDraft(channelId, text);
  }

  clearOnLogout(): Promise<void> {
    clearTimeout(this.#nextLook);
    this.#onTheirWay.clear();
    this.#unsent.clear();
    return this.#setup.texts.clearOnLogout();
  }

  #composerOf(channelId: string): OpenComposer | undefined {
    return [...this.#composers].findLast((composer) => composer.channelId === channelId);
  }

  /** Only the chat's history tells which of them arrived after all. */
  #giveBack(): void {
    const messages = this.#messages;
    if (!messages) return;
    for (const [localId, words] of this.#unsent) {
      if (messages.unsentOf(localId)) {
        // The message is there again, and has them.
        this.#unsent.delete(localId);
        this.#onTheirWay.add(localId);
        continue;
      }
      const { channelId, replyToId, scope, ts } = words;
      const composer = this.#composerOf(channelId);
      if (!composer || !messages.history.isHistoryLoaded(channelId, scope)) continue;
      const age = Math.abs(nowMs() - ts);
      if (age < flightTime) {
        clearTimeout(this.#nextLook);
        this.#nextLook = setTimeout(() => this.#giveBack(), flightTime - age);
        continue;
      }
      this.#unsent.delete(localId);
      const history = messages.messagesOf(channelId);
      if (!history.some((message) => this.#isCopy(message, words))) {
        composer.takeBack(
          words,
          history.find(({ id }) => id === replyToId),
        );
      }
      this.#forget(localId);
    }
  }

  #isCopy({ senderId, text, ts }: Message, sent: SentWords): boolean {
    const isOwn = senderId === this.#setup.memberId();
    return isOwn && text === sent.text && ts > sent.ts - clockDifference;
  }

  /** The server has answered. */
  #settle(localId: string): void {
    if (this.#onTheirWay.delete(localId)) this.#forget(localId);
  }

  #forget(localId: string): void {
    this.#setup.texts.put(localId, '');
  }

  #mentionsOf({ channelId, mentions = [] }: Message): readonly PickedMention[] {
    return mentions.flatMap((id) => {
      const { members } = this.#setup;
      const name = id === everyoneId ? everyoneName : members.memberOf(channelId, id)?.name;
      return name ? { id, name } : [];
    });
  }

  async #load(): Promise<void> {
    const { texts, drafts } = this.#setup;
    // What was written later stands first.
    const [left] = await Promise.all([texts.load(), drafts.loaded]);
    for (const [localId, words] of left) {
      this.#unsent.set(localId, SentWords.fromJson(JSON.parse(words)));
    }
    this.#giveBack();
  }
}

export const unsentWords: Provider<UnsentWords> = provider('unsentWords', (ref) => {
  const auth = ref.get(StartProviders.authStore);
  const others = {
    drafts: ref.get(keptDrafts),
    channels: ref.get(StartProviders.channelRepository),
    members: ref.get(StartProviders.channelMemberDirectory),
    memberId: () => auth.value.memberId,
  };
  return keepingTexts(ref, (texts) => new UnsentWords({ texts, ...others }), 'unsent.');
});
