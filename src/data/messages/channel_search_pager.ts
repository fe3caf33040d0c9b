import { Emitter } from '../../core/notifier';
import type { ChannelSearchFilters, ChannelSearchPage, MsgHit } from '../../protocol/search';

export type ChannelSearchStatus = 'idle' | 'loading' | 'results' | 'error';

/** An end alone finds nothing in particular. */
function hasAnyCondition(filters: ChannelSearchFilters): boolean {
  const { keyword, fromId, startTs, msgType } = filters;
  return !!keyword || !!fromId || startTs !== undefined || msgType !== undefined;
}

/** The first and the last millisecond of the date's day. */
export function dayRangeOf(date: Date): { startTs: number; endTs: number } {
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
  return {
    startTs: new Date(year, month, day).getTime(),
    endTs: new Date(year, month, day + 1).getTime() - 1,
  };
}

interface SearchCalls {
  searchChannelMessages(search: {
    channelId: string;
    userId: string;
    filters: ChannelSearchFilters;
    beforeTs?: number;
    beforeSeq?: number;
  }): Promise<ChannelSearchPage>;
}

interface ChannelSearchPagerSetup {
  channelId: string;
  memberId: () => string | undefined;
  calls: SearchCalls;
}

/** A search for messages in one chat, paged from the newest hit back in time. */
export class ChannelSearchPager {
  /** Tells of every change of the status or the hits. */
  readonly changes = new Emitter();

  readonly #setup: ChannelSearchPagerSetup;
  #filters: ChannelSearchFilters = {};
  #status: ChannelSearchStatus = 'idle';
  #hits: readonly MsgHit[] = [];
  /** The last page, which says where the next one begins. */
  #page?: ChannelSearchPage;
  #loading = false;
  #generation = 0;

  constructor(setup: ChannelSearchPagerSetup) {
    this.#setup = setup;
  }

  get filters(): ChannelSearchFilters {
    return this.#filters;
  }

  get status(): ChannelSearchStatus {
    return this.#status;
  }

  /** A new list after every change. */
  get hits(): readonly MsgHit[] {
    return this.#hits;
  }

  get hasMore(): boolean {
    return this.#page?.hasMore ?? false;
  }

  get loading(): boolean {
    return this.#loading;
  }

  /** Starts anew; filters without a condition only clear what was found. */
  async search(filters: ChannelSearchFilters): Promise<void> {
    const wanted = hasAnyCondition(filters);
    this.#generation++;
    this.#filters = filters;
    this.#hits = [];
    this.#page = undefined;
    this.#loading = wanted;
    this.#setStatus(wanted ? 'loading' : 'idle');
    if (wanted) await this.#fetchPage();
  }

  /** A page that fails changes nothing, so that the next call asks for it again. */
  async loadMore(): Promise<void> {
    if (this.hasMore && !this.#loading) await this.#fetchPage();
  }

  async #fetchPage(): Promise<void> {
    const generation = this.#generation;
    const { channelId, memberId, calls } = this.#setup;
    this.#loading = true;
    const page = await calls
      .searchChannelMessages({
        channelId,
        userId: memberId() ?? '',
        filters: this.#filters,
        beforeTs: this.#page?.nextBeforeTs,
        beforeSeq: this.#page?.nextBeforeSeq,
      })
      .catch(() => undefined);
    if (generation !== this.#generation) return;
    this.#loading = false;
    if (page) {
      this.#page = page;
      this.#hits = [...this.#hits, ...page.hits];
      this.#setStatus('results');
    } else if (!this.#page) {
      this.#setStatus('error');
    }
  }

  #setStatus(status: ChannelSearchStatus): void {
    this.#status = status;
    this.changes.emit();
  }
}
