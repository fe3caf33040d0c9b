import type { Listenable, Unsubscribe } from '../../core/notifier';
import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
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
  /** Reads the conversations. Without it there may be some all the same, like that of the guide. */
  list: {
    readonly isRead: boolean;
    ensureFirst(): Promise<void>;
    loadMore(): Promise<void>;
  };
  search: (query: string, signal: AbortSignal) => Promise<Pick<GlobalSearchResult, 'channels'>>;
}

const typingPause = 300;

/** The list of conversations from which the member chooses where something goes, and the search in it. */
export class SharePicker {
  readonly load = new ValueNotifier<'loading' | 'failed' | 'ready'>('ready');
  /** Trimmed. */
  readonly query = new ValueNotifier('');
  readonly rows = new ValueNotifier<readonly SharePickerRule.SharePickRow[]>([], sameValue);
  readonly pump: ChatMosaicPump;
  readonly #setup: SharePickerSetup;
  readonly #subscriptions: readonly Unsubscribe[];
  #found: readonly ChannelSummary[] = [];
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
    this.#subscriptions = setup.sources.map((source) => source.listen(() => this.#updateSoon()));
    this.#update();
    if (!setup.list.isRead) void this.retry();
  }

  /** Reads the conversations; also when that has failed before. */
  async retry(): Promise<void> {
    if (this.load.value !== 'failed') this.load.value = 'loading';
    const { list } = this.#setup;
    await list.ensureFirst().catch(() => {});
    if (this.#disposed) return;
    this.load.value = list.isRead ? 'ready' : 'failed';
    this.#update();
  }

  type(text: string): void {
    const query = text.trim();
    if (query === this.query.value) return;
    this.query.value = query;
    clearTimeout(this.#timer);
    this.#searching.abort();
    if (query !== '') this.#timer = setTimeout(() => void this.#search(query), typingPause);
    else this.#found = [];
    this.#updateSoon();
  }

  /** The end of the list is near. What a search has found is all there is. */
  loadMore(): void {
    if (this.query.value === '') void this.#setup.list.loadMore();
  }

  dispose(): void {
    this.#disposed = true;
    clearTimeout(this.#timer);
    this.#searching.abort();
    this.pump.dispose();
    for (const end of this.#subscriptions) end();
    for (const notifier of [this.load, this.query, this.rows]) notifier.dispose();
  }

  async #search(query: string): Promise<void> {
    this.#searching = new AbortController();
    const { signal } = this.#searching;
    // What fails has found nothing.
    const hits = await this.#setup.search(query, signal).then(
      ({ channels }) => channels,
      () => [],
    );
    if (signal.aborted) return;
    const groups = hits.filter(({ channelType }) => channelType !== 'dm');
    this.#setup.mosaics.seed(new Map(groups.map((hit) => [hit.id, mosaicOf(hit)])));
    this.#found = hits.map((hit) => this.#setup.channels.channelOf(hit.id) ?? summaryOf(hit));
    this.#updateSoon();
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
    if (this.load.value !== 'ready' && this.#setup.list.isRead) this.load.value = 'ready';
    const query = this.query.value;
    const channels = query === '' ? this.#setup.channels.channels : this.#found;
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
