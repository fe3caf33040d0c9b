import type { Listenable, Unsubscribe, ValueListenable } from '../../core/notifier';
import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { ProjectPagedList } from '../../data/project_paged_list';
import { ChannelMosaic, ChannelSummary } from '../../protocol/channel';
import type { GlobalSearchResult, SearchChannelHit } from '../../protocol/search';
import { ChatMosaicPump } from '../chat_list/model/chat_mosaic_pump';
import * as SharePickerRule from './share_picker_rule';

interface SharePickerSetup {
  /** Tell that a row may look different. */
  sources: readonly Listenable[];
  channels: {
    readonly channels: readonly ChannelSummary[];
    channelOf(channelId: string): ChannelSummary | undefined;
  };
  /** What the rows are made of, apart from the conversations themselves. */
  facts: () => Omit<SharePickerRule.SharePickInputs, 'channels'>;
  mosaics: ConstructorParameters<typeof ChatMosaicPump>[0]['directory'] & {
    seed(mosaics: ReadonlyMap<string, ChannelMosaic>): void;
  };
  /**
   * The conversation list behind, which stays where the member left it. Before it `isRead` there may be some
   * conversations all the same, like that of the guide.
   */
  list: {
    readonly isRead: boolean;
    readonly state: ValueListenable<{ atTop: boolean; hasMore: boolean }>;
    ensureFirst(): Promise<void>;
  };
  /** The same conversations from the first on, to read on in. */
  pages: ProjectPagedList<ChannelSummary>;
  search: (query: string, signal: AbortSignal) => Promise<Pick<GlobalSearchResult, 'channels'>>;
}

const typingPause = 300;

/** The list of conversations from which the member chooses where something goes, and the search in it. */
export class SharePicker {
  readonly load = new ValueNotifier<'loading' | 'failed' | 'ready'>('ready');
  /** Trimmed. */
  readonly query = new ValueNotifier('');
  readonly searched = new ValueNotifier<'waiting' | 'failed' | 'ready'>('ready');
  readonly rows = new ValueNotifier<readonly SharePickerRule.SharePickRow[]>([], sameValue);
  readonly pump: ChatMosaicPump;
  readonly #setup: SharePickerSetup;
  readonly #subscriptions: readonly Unsubscribe[];
  /** The beginning of the list behind, as last seen there. */
  #newest: readonly ChannelSummary[] = [];
  #found: readonly ChannelSummary[] = [];
  #readingOn = false;
  #searching = new AbortController();
  #timer: ReturnType<typeof setTimeout> | undefined;
  #scheduled = false;
  #disposed = false;

  constructor(setup: SharePickerSetup) {
    this.#setup = setup;
    const rowOf = (key: string) => this.rows.value.find(({ vm }) => vm.key === key)?.vm;
    this.pump = new ChatMosaicPump({
      directory: setup.mosaics,
      keys: () => this.rows.value.map(({ vm }) => vm.key),
      rowOf,
    });
    const sources = [...setup.sources, setup.pages];
    this.#subscriptions = sources.map((source) => source.listen(() => this.#updateSoon()));
    this.#update();
    if (!this.#isRead) void this.retry();
  }

  /** Reads the conversations; also when that has failed before. */
  async retry(): Promise<void> {
    if (this.load.value !== 'failed') this.load.value = 'loading';
    const { list, pages } = this.#setup;
    await (list.isRead ? pages.ensure() : list.ensureFirst().catch(() => {}));
    if (this.#disposed) return;
    this.load.value = this.#isRead ? 'ready' : 'failed';
    this.#update();
  }

  type(text: string): void {
    const query = text.trim();
    if (query === this.query.value) return;
    this.query.value = query;
    clearTimeout(this.#timer);
    this.#searching.abort();
    this.searched.value = query === '' ? 'ready' : 'waiting';
    if (query !== '') this.#timer = setTimeout(() => void this.search(), typingPause);
    else this.#found = [];
    this.#updateSoon();
  }

  /** Looks for what was typed; also when that has failed before. */
  async search(): Promise<void> {
    this.#searching = new AbortController();
    const { signal } = this.#searching;
    const result = await this.#setup.search(this.query.value, signal).catch(() => undefined);
    if (signal.aborted) return;
    // Earlier results must not pass for those of a search that failed.
    const hits = result?.channels ?? [];
    const groups = hits.filter(({ channelType }) => channelType !== 'dm');
    this.#setup.mosaics.seed(new Map(groups.map((hit) => [hit.id, mosaicOf(hit)])));
    this.#found = hits.map((hit) => this.#setup.channels.channelOf(hit.id) ?? summaryOf(hit));
    this.#update();
    this.searched.value = result ? 'ready' : 'failed';
  }

  /** The end of the list is near. What a search has found is all there is. */
  async loadMore(): Promise<void> {
    if (this.query.value !== '' || this.#readingOn || !this.#hasMore) return;
    this.#readingOn = true;
    const { pages } = this.#setup;
    const known = this.#conversations.length;
    let isRead = true;
    // The first pages may hold nothing but what the list behind has shown already.
    while (isRead && !this.#disposed && this.#hasMore && this.#conversations.length <= known) {
      const wasLoaded = pages.loaded;
      await pages.ensure();
      isRead = pages.loaded && (!wasLoaded || (await pages.more()));
    }
    this.#readingOn = false;
  }

  dispose(): void {
    this.#disposed = true;
    clearTimeout(this.#timer);
    this.#searching.abort();
    this.pump.dispose();
    for (const end of this.#subscriptions) end();
    this.#setup.pages.dispose();
    for (const notifier of [this.load, this.query, this.searched, this.rows]) notifier.dispose();
  }

  /** The newest conversations are there. */
  get #isRead(): boolean {
    return this.#newest.length > 0 || this.#setup.pages.loaded || this.#isAtTop;
  }

  get #isAtTop(): boolean {
    const { isRead, state } = this.#setup.list;
    return isRead && state.value.atTop;
  }

  get #hasMore(): boolean {
    const { list, pages } = this.#setup;
    if (pages.loaded) return pages.nextCursor !== undefined;
    return !this.#isAtTop || list.state.value.hasMore;
  }

  get #conversations(): readonly ChannelSummary[] {
    const { channels, pages } = this.#setup;
    const shown = new Set(this.#newest.map(({ id }) => id));
    const others = pages.items.filter(({ id }) => !shown.has(id));
    return [...this.#newest, ...others].map((row) => channels.channelOf(row.id) ?? row);
  }

  #updateSoon(): void {
    if (this.#scheduled) return;
    this.#scheduled = true;
    queueMicrotask(() => {
      this.#scheduled = false;
      if (!this.#disposed) this.#update();
    });
  }

  #update(): void {
    // Further down, the list behind has let them go.
    if (this.#isAtTop) this.#newest = this.#setup.channels.channels;
    if (this.load.value !== 'ready' && this.#isRead) this.load.value = 'ready';
    const query = this.query.value;
    const channels = query === '' ? this.#conversations : this.#found;
    this.rows.value = SharePickerRule.build({ ...this.#setup.facts(), channels }, query);
    this.pump.poke();
  }
}

function mosaicOf({ mosaic: members, memberCount }: SearchChannelHit): ChannelMosaic {
  return ChannelMosaic.of({ members, memberCount });
}

/** A conversation that the list has not loaded. */
function summaryOf(hit: SearchChannelHit): ChannelSummary {
  const { id, channelType, creatorId, name, avatar, memberCount, peerId, remark } = hit;
  const known = { id, channelType, creatorId, name, avatar, memberCount, peerId, remark };
  return ChannelSummary.of(known);
}
