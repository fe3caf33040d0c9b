import { type Provider, provider } from '../../../core/providers';
import { listOf, type RecordOf, record, text } from '../../../core/record';
import { keepingTexts } from '../../../data/keeping_texts';
import type { KeptTexts } from '../../../data/kept_texts';
import * as StartProviders from '../../../data/start_providers';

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
}

/** What the member is writing, chat by chat: it does not go with the page. */
export class KeptDrafts {
  /** The drafts of the page before this one are in the channel repository. */
  readonly loaded: Promise<void>;
  readonly #setup: KeptDraftsSetup;
  readonly #drafts = new Map<string, KeptDraft>();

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

  clearOnLogout(): Promise<void> {
    this.#drafts.clear();
    return this.#setup.texts.clearOnLogout();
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
  return keepingTexts(ref, (texts) => new KeptDrafts({ texts, channels }));
});
