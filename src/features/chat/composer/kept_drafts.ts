import type { Unsubscribe } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';
import { listOf, type RecordOf, record, text } from '../../../core/record';
import * as DataProviders from '../../../data/data_providers';
import { everyoneId, everyoneName } from '../../../data/messages/mention_rule';
import type { MessageRejection } from '../../../data/messages/message_repository';
import * as PlatformProviders from '../../../data/platform_providers';
import { inBackground } from '../../../platform/app_lifecycle';
import type { KeyValueStorage } from '../../../platform/key_value_storage';
import type { Message } from '../../../protocol/message';

/** A mention as it stands in the text, after its at sign, and whom it means. */
const PickedMention = record({ name: text(), id: text() });
export type PickedMention = RecordOf<typeof PickedMention>;

const KeptDraft = record({ text: text(), mentions: listOf(PickedMention) });
export type KeptDraft = RecordOf<typeof KeptDraft>;

interface KeptDraftsSetup {
  readonly storage: KeyValueStorage;
  /** Of the browser's tab. It stores at once, but unsealed: only for what would be lost otherwise. */
  readonly tab: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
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

const anyDraft = 'kelvo.draft.';
const lateDrafts = 'kelvo.drafts';

/**
 * What the member is writing, chat by chat, where it outlives the page. It is stored at every change, since a page
 * may go at any moment; what is not stored by then waits in the tab for the next page.
 */
export class KeptDrafts {
  /** The drafts of the page before this one are in the channel repository. */
  readonly loaded: Promise<void>;
  readonly #setup: KeptDraftsSetup;
  readonly #drafts = new Map<string, KeptDraft>();
  readonly #unstored = new Map<string, KeptDraft>();
  /** Those on screen, each with the id of its chat. */
  readonly #composers = new Map<symbol, string>();
  #storing = false;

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
    this.#unstored.set(channelId, draft);
    if (!this.#storing) void this.#store();
  }

  /** A composer is there for the chat, until what is returned is called. */
  noteComposer(channelId: string): Unsubscribe {
    const composer = Symbol();
    this.#composers.set(composer, channelId);
    return () => this.#composers.delete(composer);
  }

  /** Without a composer to take them back, the words that the server refused are the chat's draft again. */
  takeBack({ channelId, refused, watched }: MessageRejection): void {
    if (!refused?.text || watched || [...this.#composers.values()].includes(channelId)) return;
    const { channels } = this.#setup;
    const written = channels.draftOf(channelId);
    const text = written ? `${written}\n${refused.text}` : refused.text;
    const mentions = this.draftOf(channelId)?.mentions ?? [];
    this.keep(channelId, { text, mentions: [...mentions, ...this.#mentionsOf(refused)] });
    channels.setDraft(channelId, text);
  }

  pageGoes(): void {
    if (this.#unstored.size === 0) return;
    const late = [...this.#unstored].map(([id, draft]) => [this.#keyOf(id), JSON.stringify(draft)]);
    this.#setup.tab.setItem(lateDrafts, JSON.stringify(late));
  }

  /** It has come back as it was. */
  pageStays(): void {
    this.#setup.tab.removeItem(lateDrafts);
  }

  async clearOnLogout(): Promise<void> {
    const { storage } = this.#setup;
    this.#drafts.clear();
    this.#unstored.clear();
    const keys = [...(await storage.readAll()).keys()];
    const ours = keys.filter((key) => key.startsWith(anyDraft));
    await Promise.all(ours.map((key) => storage.delete(key)));
  }

  #mentionsOf({ channelId, mentions = [] }: Message): readonly PickedMention[] {
    return mentions.flatMap((id) => {
      const { members } = this.#setup;
      const name = id === everyoneId ? everyoneName : members.memberOf(channelId, id)?.name;
      return name ? { id, name } : [];
    });
  }

  async #load(): Promise<void> {
    const { storage, tab, memberId } = this.#setup;
    const member = memberId();
    const late = JSON.parse(tab.getItem(lateDrafts) ?? '[]');
    tab.removeItem(lateDrafts);
    this.#take(late);
    for (const [channelId, draft] of this.#drafts) this.keep(channelId, draft);
    const stored = await storage.readAll();
    if (memberId() === member) this.#take(stored);
  }

  /** Those that are the member's own, where no newer one is there. */
  #take(stored: Iterable<readonly [key: string, value: string]>): void {
    const { channels } = this.#setup;
    const own = this.#keyOf('');
    for (const [key, value] of stored) {
      const channelId = key.slice(own.length);
      if (!key.startsWith(own) || this.#drafts.has(channelId)) continue;
      const draft = KeptDraft.fromJson(JSON.parse(value));
      this.#drafts.set(channelId, draft);
      if (!channels.draftOf(channelId)) channels.setDraft(channelId, draft.text);
    }
  }

  /** One at a time, so that what is typed meanwhile costs one more and not many. */
  async #store(): Promise<void> {
    const { storage } = this.#setup;
    this.#storing = true;
    for (let [next] = this.#unstored; next; [next] = this.#unstored) {
      const [channelId, draft] = next;
      const key = this.#keyOf(channelId);
      const storing = draft.text.trim()
        ? storage.write(key, JSON.stringify(draft))
        : storage.delete(key);
      await storing.catch((error) => console.warn('[draft] cannot be stored', error));
      if (this.#unstored.get(channelId) === draft) this.#unstored.delete(channelId);
    }
    this.#storing = false;
  }

  #keyOf(channelId: string): string {
    return `${anyDraft}${this.#setup.memberId()}.${channelId}`;
  }
}

export const keptDrafts: Provider<KeptDrafts> = provider('keptDrafts', (ref) => {
  const auth = ref.get(DataProviders.authStore);
  const drafts = new KeptDrafts({
    storage: ref.get(PlatformProviders.storage),
    tab: sessionStorage,
    channels: ref.get(DataProviders.channelRepository),
    members: ref.get(DataProviders.channelMemberDirectory),
    memberId: () => auth.value.memberId,
  });
  const { rejections } = ref.get(DataProviders.messageRepository);
  ref.onDispose(rejections.listen((rejection) => drafts.takeBack(rejection)));
  ref.onDispose(
    ref.get(PlatformProviders.lifecycle).state.listen((state) => {
      if (state === 'detached') drafts.pageGoes();
      else if (!inBackground(state)) drafts.pageStays();
    }),
  );
  ref.onDispose(
    auth.listen(({ loggedIn }) => {
      if (loggedIn) return;
      drafts.clearOnLogout().catch((error) => {
        console.warn('[draft] the stored drafts cannot be deleted', error);
      });
    }),
  );
  return drafts;
});
