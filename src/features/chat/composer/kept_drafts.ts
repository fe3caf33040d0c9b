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

/** A mention as it stands in the text, after its at sign, and whom it means. */
const PickedMention = record({ name: text(), id: text() });
export type PickedMention = RecordOf<typeof PickedMention>;

const KeptDraft = record({ text: text(), mentions: listOf(PickedMention) });
export type KeptDraft = RecordOf<typeof KeptDraft>;

/** The words of a message that the server has not confirmed. */
const UnsentWords = record({
  channelId: text(),
  text: text(),
  mentions: listOf(PickedMention),
  replyToId: optionalText(),
  ts: integer(),
});
type UnsentWords = RecordOf<typeof UnsentWords>;

interface KeptDraftsSetup {
  readonly texts: KeptTexts;
  /** Holds the same words for the conversation list. */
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

/** Begins the id of what is kept of a message; that of a draft is its chat's. */
const unsentMark = 'unsent.';
/** Milliseconds after which a message that has not arrived is given up; before, another tab may still be sending it. */
const flightTime = 12_000;
/** How far the clocks of the device and the server may differ. */
const clockDifference = 10_000;

/** What the member is writing, chat by chat, and what they sent without success: neither goes with the page. */
export class KeptDrafts {
  /** The drafts of the page before this one are in the channel repository. */
  readonly loaded: Promise<void>;
  readonly #setup: KeptDraftsSetup;
  readonly #drafts = new Map<string, KeptDraft>();
  /** Local ids of this page's messages on their way. */
  readonly #onTheirWay = new Set<string>();
  /** What earlier pages did not see arrive, by local id. */
  readonly #unsent = new Map<string, UnsentWords>();
  readonly #composers = new Set<OpenComposer>();
  #messages?: MessageRepository;
  #nextLook: ReturnType<typeof setTimeout> | undefined;

  constructor(setup: KeptDraftsSetup) {
    this.#setup = setup;
    this.loaded = this.#load().catch((error) => {
      console.warn('[draft] the stored drafts cannot be read', error);
    });
  }

  draftOf(channelId: string): KeptDraft | undefined {
    return this.#drafts.get(channelId);
  }

  keep(channelId: string, draft: KeptDraft): void {
    this.#drafts.set(channelId, draft);
    this.#setup.texts.put(channelId, draft.text.trim() && JSON.stringify(draft));
  }

  /** The message is on its way: should the page go before it arrives, the next one has its words. */
  keepSent(localId: string, words: Omit<UnsentWords, 'ts'>): void {
    if (!words.text) return;
    this.#onTheirWay.add(localId);
    this.#setup.texts.put(unsentMark + localId, JSON.stringify({ ...words, ts: nowMs() }));
  }

  /** The drafts are there before any messages are. */
  follow(messages: MessageRepository): void {
    this.#messages = messages;
    messages.changes.listen((change) => this.messagesChanged(change));
    messages.rejections.listen((rejection) => this.takeBack(rejection));
    this.#giveUnsentBack();
  }

  messagesChanged({ type, echoId }: MessageChange): void {
    if (echoId) this.#settle(echoId);
    if (type === 'reset') this.#giveUnsentBack();
  }

  /** A composer is there, until what is returned is called. */
  noteComposer(composer: OpenComposer): Unsubscribe {
    this.#composers.add(composer);
    this.#giveUnsentBack();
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
    const { channels } = this.#setup;
    const written = channels.draftOf(channelId);
    const text = written ? `${written}\n${refused.text}` : refused.text;
    const mentions = this.draftOf(channelId)?.mentions ?? [];
    this.keep(channelId, { text, mentions: [...mentions, ...this.#mentionsOf(refused)] });
    channels.setDraft(channelId, text);
  }

  clearOnLogout(): Promise<void> {
    clearTimeout(this.#nextLook);
    this.#drafts.clear();
    this.#onTheirWay.clear();
    this.#unsent.clear();
    return this.#setup.texts.clearOnLogout();
  }

  #composerOf(channelId: string): OpenComposer | undefined {
    return [...this.#composers].findLast((composer) => composer.channelId === channelId);
  }

  /** Only the chat's history tells which of them arrived after all. */
  #giveUnsentBack(): void {
    const messages = this.#messages;
    if (!messages) return;
    for (const [localId, words] of this.#unsent) {
      const { channelId, replyToId, ts } = words;
      const composer = this.#composerOf(channelId);
      if (!composer || !messages.history.isHistoryLoaded(channelId)) continue;
      const age = Math.abs(nowMs() - ts);
      if (age < flightTime) {
        clearTimeout(this.#nextLook);
        this.#nextLook = setTimeout(() => this.#giveUnsentBack(), flightTime - age);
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

  #isCopy({ senderId, text, ts }: Message, sent: UnsentWords): boolean {
    const isOwn = senderId === this.#setup.memberId();
    return isOwn && text === sent.text && ts > sent.ts - clockDifference;
  }

  /** The server has answered. */
  #settle(localId: string): void {
    if (this.#onTheirWay.delete(localId)) this.#forget(localId);
  }

  #forget(localId: string): void {
    this.#setup.texts.put(unsentMark + localId, '');
  }

  #mentionsOf({ channelId, mentions = [] }: Message): readonly PickedMention[] {
    return mentions.flatMap((id) => {
      const { members } = this.#setup;
      const name = id === everyoneId ? everyoneName : members.memberOf(channelId, id)?.name;
      return name ? { id, name } : [];
    });
  }

  async #load(): Promise<void> {
    const { texts, channels } = this.#setup;
    for (const [id, value] of await texts.load()) {
      const json = JSON.parse(value);
      if (id.startsWith(unsentMark)) {
        this.#unsent.set(id.slice(unsentMark.length), UnsentWords.fromJson(json));
      } else if (!this.#drafts.has(id)) {
        const draft = KeptDraft.fromJson(json);
        this.#drafts.set(id, draft);
        if (!channels.draftOf(id)) channels.setDraft(id, draft.text);
      }
    }
    this.#giveUnsentBack();
  }
}

export const keptDrafts: Provider<KeptDrafts> = provider('keptDrafts', (ref) => {
  const auth = ref.get(StartProviders.authStore);
  const others = {
    channels: ref.get(StartProviders.channelRepository),
    members: ref.get(StartProviders.channelMemberDirectory),
    memberId: () => auth.value.memberId,
  };
  return keepingTexts(ref, (texts) => new KeptDrafts({ texts, ...others }));
});
