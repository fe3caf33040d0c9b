import { type Unsubscribe, ValueNotifier } from '../../../core/notifier';
import { ChannelSearchPager, dayRangeOf } from '../../../data/messages/channel_search_pager';
import type {
  ChannelSearchFilters,
  ChannelSearchPage,
  GlobalSearchResult,
  MsgHit,
} from '../../../protocol/search';

interface SearchCalls {
  globalSearch(search: {
    userId: string;
    q: string;
    signal?: AbortSignal;
  }): Promise<GlobalSearchResult>;
  searchChannelMessages(search: {
    channelId: string;
    userId: string;
    filters: ChannelSearchFilters;
    beforeTs?: number;
    beforeSeq?: number;
  }): Promise<ChannelSearchPage>;
}

interface ChatSearchSetup {
  readonly calls: SearchCalls;
  readonly memberId: () => string | undefined;
  /** The chat to search in; everywhere when absent. */
  readonly scopeChannelId?: string;
}

/** What narrows a search in one chat. */
export interface SearchFilters {
  readonly msgType?: 'file' | 'image';
  readonly sender?: { readonly id: string; readonly name: string };
  /** Any moment of the day. */
  readonly day?: Date;
}

/** What stands below the search field. `fresh` are the keys of the rows that the results before did not have. */
export type SearchFindings =
  | { readonly kind: 'nothing' }
  | { readonly kind: 'waiting' }
  | { readonly kind: 'failed' }
  | {
      readonly kind: 'everywhere';
      readonly query: string;
      readonly result: GlobalSearchResult;
      readonly fresh: ReadonlySet<string>;
    }
  | {
      readonly kind: 'inChat';
      /** What was searched for: the same object for all pages of one search. */
      readonly filters: ChannelSearchFilters;
      readonly hits: readonly MsgHit[];
      readonly hasMore: boolean;
      readonly fresh: ReadonlySet<string>;
    };

const typingPause = 250;

/**
 * One search as long as its page is there: for people, chats and messages everywhere, or for messages in one chat
 * until the member leaves it. Results stay until there are newer ones.
 */
export class ChatSearch {
  readonly query = new ValueNotifier('');
  readonly scope: ValueNotifier<string | undefined>;
  readonly filters = new ValueNotifier<SearchFilters>({});
  readonly findings = new ValueNotifier<SearchFindings>({ kind: 'nothing' });
  /** Newer results than those on show are on their way. */
  readonly refreshing = new ValueNotifier(false);
  readonly loadingMore = new ValueNotifier(false);

  readonly #setup: ChatSearchSetup;
  #pager?: ChannelSearchPager;
  #leavePager?: Unsubscribe;
  #timer?: ReturnType<typeof setTimeout>;
  #request?: AbortController;

  constructor(setup: ChatSearchSetup) {
    const { scopeChannelId, calls, memberId } = setup;
    this.#setup = setup;
    this.scope = new ValueNotifier(scopeChannelId);
    if (scopeChannelId === undefined) return;
    const pager = new ChannelSearchPager({ channelId: scopeChannelId, memberId, calls });
    this.#pager = pager;
    this.#leavePager = pager.changes.listen(() => this.#follow(pager));
  }

  /** Searches once the member pauses. */
  type(text: string): void {
    const query = text.trim();
    if (query === this.query.value) return;
    this.query.value = query;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.run(), typingPause);
  }

  clear(): void {
    this.query.value = '';
    this.run();
  }

  narrow(filters: SearchFilters): void {
    this.filters.value = { ...this.filters.value, ...filters };
    this.run();
  }

  /** From now on searches everywhere, for the same text. */
  leaveScope(): void {
    if (!this.#pager) return;
    this.#leavePager?.();
    this.#pager = undefined;
    this.scope.value = undefined;
    this.filters.value = {};
    this.#show({ kind: 'nothing' });
    this.run();
  }

  run(): void {
    clearTimeout(this.#timer);
    const keyword = this.query.value;
    if (!this.#pager) {
      void this.#searchEverywhere(keyword);
      return;
    }
    const { msgType, sender, day } = this.filters.value;
    void this.#pager.search({
      keyword: keyword || undefined,
      fromId: sender?.id,
      ...(day && dayRangeOf(day)),
      msgType,
    });
  }

  /** Loads the next page of a chat's hits, if there is one. When that fails, the next call tries again. */
  async more(): Promise<void> {
    const pager = this.#pager;
    if (!pager?.hasMore || pager.loading) return;
    const before = this.findings.value;
    this.loadingMore.value = true;
    await pager.loadMore();
    // Otherwise the new results have ended it.
    if (before === this.findings.value) this.loadingMore.value = false;
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#request?.abort();
    this.#leavePager?.();
  }

  async #searchEverywhere(query: string): Promise<void> {
    this.#request?.abort();
    if (query === '') {
      this.#show({ kind: 'nothing' });
      return;
    }
    const request = new AbortController();
    this.#request = request;
    this.#wait();
    const { calls, memberId } = this.#setup;
    const result = await calls
      .globalSearch({ userId: memberId() ?? '', q: query, signal: request.signal })
      .catch(() => undefined);
    if (request.signal.aborted) return;
    if (!result) {
      this.#show({ kind: 'failed' });
      return;
    }
    const fresh = this.#freshOf(keysOfResult(result));
    this.#show({ kind: 'everywhere', query, result, fresh });
  }

  #follow(pager: ChannelSearchPager): void {
    const { status, hits, hasMore, filters } = pager;
    if (status === 'loading') this.#wait();
    else if (status === 'idle') this.#show({ kind: 'nothing' });
    else if (status === 'error') this.#show({ kind: 'failed' });
    else {
      const fresh = this.#freshOf(hits.map(keyOfHit));
      this.#show({ kind: 'inChat', filters, hits, hasMore, fresh });
    }
  }

  #wait(): void {
    const { kind } = this.findings.value;
    if (kind === 'everywhere' || kind === 'inChat') this.refreshing.value = true;
    else this.findings.value = { kind: 'waiting' };
  }

  #show(findings: SearchFindings): void {
    this.findings.value = findings;
    this.refreshing.value = false;
    this.loadingMore.value = false;
  }

  #freshOf(keys: readonly string[]): ReadonlySet<string> {
    const shown = new Set(keysOf(this.findings.value));
    return new Set(keys.filter((key) => !shown.has(key)));
  }
}

export function keyOfHit({ message }: MsgHit): string {
  return `m:${message.id}`;
}

function keysOf(findings: SearchFindings): readonly string[] {
  if (findings.kind === 'everywhere') return keysOfResult(findings.result);
  return findings.kind === 'inChat' ? findings.hits.map(keyOfHit) : [];
}

function keysOfResult({ contacts, channels, messages }: GlobalSearchResult): readonly string[] {
  return [
    ...contacts.map(({ id }) => `u:${id}`),
    ...channels.map(({ id }) => `c:${id}`),
    ...messages.map(keyOfHit),
  ];
}
