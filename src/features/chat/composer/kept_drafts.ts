import type { Unsubscribe } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import { listOf, type RecordOf, record, text } from '../../../core/record';
import { keepingTexts } from '../../../data/keeping_texts';
import type { KeptTexts } from '../../../data/kept_texts';
import { everyoneId, everyoneName } from '../../../data/messages/mention_rule';
import type {
  MessageRejection,
  MessageRepository,
} from '../../../data/messages/message_repository';
import * as StartProviders from '../../../data/start_providers';
import type { Message } from '../../../protocol/message';

/** A mention as it stands in the text, after its at sign, and whom it means. */
export const PickedMention = record({ name: text(), id: text() });
export type PickedMention = RecordOf<typeof PickedMention>;

const KeptDraft = record({ text: text(), mentions: listOf(PickedMention) });
export type KeptDraft = RecordOf<typeof KeptDraft>;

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
}

export interface OpenComposer {
  readonly channelId: string;
  /** Adds a message that the server refused to what is written. */
  readonly takeBack: (refused: Message, mentions: readonly PickedMention[]) => void;
}

/** What the member is writing, chat by chat: it does not go with the page. */
export class KeptDrafts {
  /** The drafts of the page before this one are in the channel repository. */
  readonly loaded: Promise<void>;
  readonly #setup: KeptDraftsSetup;
  readonly #drafts = new Map<string, KeptDraft>();
  readonly #composers = new Set<OpenComposer>();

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

  /** From now on, messages that the server refuses are for their writer to change. */
  follow(messages: Pick<MessageRepository, 'rejections'>): void {
    messages.rejections.listen((rejection) => this.#takeBack(rejection));
  }

  /** A composer is there, until what is returned is called. */
  noteComposer(composer: OpenComposer): Unsubscribe {
    this.#composers.add(composer);
    return () => this.#composers.delete(composer);
  }

  /** False once the same chat has been opened again, though the page of this one is still there. */
  isNewest(composer: OpenComposer): boolean {
    const newest = this.#composerOf(composer.channelId);
    return newest === undefined || newest === composer;
  }

  clearOnLogout(): Promise<void> {
    this.#drafts.clear();
    return this.#setup.texts.clearOnLogout();
  }

  #composerOf(channelId: string): OpenComposer | undefined {
    return [...this.#composers].findLast((composer) => composer.channelId === channelId);
  }

  #takeBack({ channelId, refused, watched }: MessageRejection): void {
    if (!refused || watched) return;
    const mentions = this.#mentionsOf(refused);
    const composer = this.#composerOf(channelId);
    if (composer) composer.takeBack(refused, mentions);
    if (composer || !refused.text) return;
    const { channels } = this.#setup;
    const written = channels.draftOf(channelId);
    const text = written ? `${written}\n${refused.text}` : refused.text;
    const known = this.draftOf(channelId)?.mentions ?? [];
    this.keep(channelId, { text, mentions: [...known, ...mentions] });
    channels.setDraft(channelId, text);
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
      if (this.#drafts.has(id)) continue;
      const draft = KeptDraft.fromJson(JSON.parse(value));
      this.#drafts.set(id, draft);
      if (!channels.draftOf(id)) channels.setDraft(id, draft.text);
    }
  }
}

export const keptDrafts: Provider<KeptDrafts> = provider('keptDrafts', (ref) => {
  const channels = ref.get(StartProviders.channelRepository);
  const members = ref.get(StartProviders.knownMembers);
  return keepingTexts(ref, (texts) => new KeptDrafts({ texts, channels, members }));
});
