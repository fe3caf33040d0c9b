import { KelvoApiError } from '../../core/kelvo_api_error';
import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { ChannelPage } from '../../protocol/channel';
import { BadgeReader, type ChannelBadgeClient } from './badge_reader';
import { sortedForList } from './channel_order';
import type { ChannelRepository } from './channel_repository';
import { type ChannelBatchClient, RowBatches } from './row_batches';

export interface ChannelWindowClient extends ChannelBatchClient, ChannelBadgeClient {
  fetchChannelPage(request: { memberId: string; cursor?: string }): Promise<ChannelPage>;
}

interface ChannelWindowSetup {
  client: ChannelWindowClient;
  repository: ChannelRepository;
  currentMemberId: () => string | undefined;
}

/** The lower end: idle, reading a page, or showing that a page failed. */
export type ChannelWindowTail = 'none' | 'loading' | 'failed';

interface ChannelWindowState {
  readonly tail: ChannelWindowTail;
  /** A page above is being read again. */
  readonly loadingPrev: boolean;
  readonly hasMore: boolean;
  readonly atTop: boolean;
  /** Rises when rows came or went above the first one, so that a view can hold its place. */
  readonly headShifts: number;
}

interface WindowPage {
  /** What the page was read with; none for the first of the list. */
  readonly cursor: string | undefined;
  readonly nextCursor: string | undefined;
  /** How many rows it held. */
  readonly count: number;
}

const emptyState: ChannelWindowState = {
  tail: 'none',
  loadingPrev: false,
  hasMore: false,
  atTop: true,
  headShifts: 0,
};

/** Rows that stay loaded, besides those that must. */
const rowLimit = 500;

/**
 * Reads the conversation list from the server, page by page, into the repository. Of a long list
 * only a window stays loaded: whole pages are let go at the far end and read again on the way back.
 */
export class ChannelWindow {
  readonly state = new ValueNotifier(emptyState, sameValue);
  /** Rows that are never let go, besides the guides' chats: that of the open chat page. */
  keepIds?: () => ReadonlySet<string>;

  readonly #client: ChannelWindowClient;
  readonly #repository: ChannelRepository;
  readonly #currentMemberId: () => string | undefined;
  readonly #batches: RowBatches;
  readonly #badge: BadgeReader;

  /** Replaced at each change: a late page continues only the list that it was asked for. */
  #pages: readonly WindowPage[] = [];
  /** Let go above the window; the nearest last. */
  #droppedHead: readonly WindowPage[] = [];
  #tail: ChannelWindowTail = 'none';
  #loadingPrev = false;
  #headShifts = 0;
  /** Raised by each first page and at the end of a sign-in: what began before counts no more. */
  #generation = 0;
  #firstLoad?: Promise<void>;

  constructor({ client, repository, currentMemberId }: ChannelWindowSetup) {
    this.#client = client;
    this.#repository = repository;
    this.#currentMemberId = currentMemberId;
    const generation = () => this.#generation;
    this.#batches = new RowBatches({ client, repository, currentMemberId, generation });
    this.#badge = new BadgeReader({ client, repository, generation });
    repository.attachWindowHooks({
      badgeStale: () => this.#badge.schedule(),
      badgeShifted: () => this.#badge.noteShifted(),
      wantRow: (channelId, head) => this.#batches.want(channelId, head),
      refreshRows: (channelIds) => this.#batches.refresh(channelIds),
    });
  }

  /** Reads the list anew from its first page; fails with the server's error. */
  loadFirst(): Promise<void> {
    const load = this.#loadFirst().finally(() => {
      if (this.#firstLoad === load) this.#firstLoad = undefined;
    });
    this.#firstLoad = load;
    return load;
  }

  /** The first page, unless this sign-in has had its first sync. */
  ensureFirst(): Promise<void> {
    if (this.#firstLoad) return this.#firstLoad;
    return this.#repository.syncSettled ? Promise.resolve() : this.loadFirst();
  }

  async loadMore(): Promise<void> {
    const memberId = this.#currentMemberId();
    const cursor = this.#pages.at(-1)?.nextCursor;
    if (this.#busy || cursor === undefined || !memberId) return;
    this.#tail = 'loading';
    this.#publish();
    const page = await this.#read({ memberId, cursor });
    if (!page) return;
    this.#tail = 'none';
    this.#pages = [...this.#pages, windowPage(cursor, page)];
    this.#take(page, 'down');
  }

  /** Reads the nearest page that was let go above. */
  async loadPrev(): Promise<void> {
    const memberId = this.#currentMemberId();
    const dropped = this.#droppedHead.at(-1);
    if (this.#busy || !dropped || !memberId) return;
    this.#loadingPrev = true;
    this.#publish();
    const page = await this.#read({ memberId, cursor: dropped.cursor });
    if (!page) return;
    this.#loadingPrev = false;
    this.#droppedHead = this.#droppedHead.slice(0, -1);
    this.#pages = [windowPage(dropped.cursor, page), ...this.#pages];
    this.#headShifts += 1;
    this.#take(page, 'up');
  }

  async retryMore(): Promise<void> {
    const first = this.#pages.length === 0;
    if (this.#tail === 'failed') this.#tail = first ? 'loading' : 'none';
    this.#publish();
    // Another failure shows in the state.
    if (first) await this.loadFirst().catch(() => {});
    else await this.loadMore();
  }

  /** Whatever is on its way counts no more. */
  abandon(): void {
    this.#generation += 1;
  }

  /** Reads these rows with the next batch, listed or not; resolves after it. */
  ensure(channelIds: readonly string[]): Promise<void> {
    return this.#batches.ensure(channelIds);
  }

  /** Has the chats of the guide agents listed, though never alone: the first page asks for them again. */
  ensureGuides(): void {
    if (!this.#repository.syncSettled) return;
    const missing = [...this.#repository.guideChannelIdSet].filter(
      (id) => !this.#repository.channelOf(id),
    );
    void this.ensure(missing);
  }

  clearOnLogout(): void {
    this.abandon();
    this.#batches.clear();
    this.#badge.clear();
    this.#firstLoad = undefined;
    this.#pages = [];
    this.#droppedHead = [];
    this.#headShifts = 0;
    this.#settle();
    this.#publish();
  }

  get #busy(): boolean {
    return this.#tail === 'loading' || this.#loadingPrev;
  }

  async #loadFirst(): Promise<void> {
    const memberId = this.#currentMemberId();
    if (!memberId) return;
    this.#generation += 1;
    const generation = this.#generation;
    this.#settle();
    void this.#badge.refresh();
    let page: ChannelPage;
    try {
      page = await this.#client.fetchChannelPage({ memberId });
    } catch (error) {
      if (generation === this.#generation) {
        // Without any page the list would look empty for good.
        if (this.#pages.length === 0) this.#tail = 'failed';
        // A further page that this load cut short must not look as if it were still on its way.
        this.#publish();
      }
      throw error;
    }
    if (generation !== this.#generation) return;
    this.#settle();
    this.#pages = [windowPage(undefined, page)];
    this.#droppedHead = [];
    this.#tellEnds();
    this.#repository.setChannels(page.channels, this.#keptIds());
    this.ensureGuides();
    this.#publish();
  }

  /** A further page; none when it failed or when the list has been read anew meanwhile. */
  async #read(request: { memberId: string; cursor?: string }): Promise<ChannelPage | undefined> {
    const generation = this.#generation;
    const pages = this.#pages;
    const counts = () => generation === this.#generation && pages === this.#pages;
    try {
      const page = await this.#client.fetchChannelPage(request);
      return counts() ? page : undefined;
    } catch (error) {
      if (counts()) this.#recover(error);
      return undefined;
    }
  }

  #recover(error: unknown): void {
    const expired = error instanceof KelvoApiError && error.code === 'CURSOR_INVALID';
    this.#settle();
    if (!expired) this.#tail = 'failed';
    this.#publish();
    // When that fails too, the rows stay and the next scroll tries again.
    if (expired) this.loadFirst().catch(() => {});
  }

  #take(page: ChannelPage, direction: 'up' | 'down'): void {
    this.#tellEnds();
    this.#repository.addRows(page.channels);
    this.#trim(direction);
    this.#publish();
  }

  /** Lets whole pages go at the end that the member moves away from. */
  #trim(direction: 'up' | 'down'): void {
    const kept = this.#keptIds();
    while (this.#pages.length > 1) {
      const rows = sortedForList(this.#repository.channels.filter((row) => !kept.has(row.id)));
      if (rows.length <= rowLimit) return;
      if (direction === 'down') {
        this.#droppedHead = [...this.#droppedHead, ...this.#pages.slice(0, 1)];
        this.#pages = this.#pages.slice(1);
        this.#headShifts += 1;
      } else {
        this.#pages = this.#pages.slice(0, -1);
      }
      const room = this.#pages.reduce((sum, page) => sum + page.count, 0);
      const excess = Math.max(0, rows.length - room);
      const gone = direction === 'down' ? rows.slice(0, excess) : rows.slice(rows.length - excess);
      this.#tellEnds();
      this.#repository.dropRows(new Set(gone.map((row) => row.id)));
    }
  }

  #keptIds(): ReadonlySet<string> {
    return new Set([...this.#repository.guideChannelIdSet, ...(this.keepIds?.() ?? [])]);
  }

  /** No further page is awaited, nor has one failed. */
  #settle(): void {
    this.#tail = 'none';
    this.#loadingPrev = false;
  }

  get #ends(): { atTop: boolean; hasMore: boolean } {
    return {
      atTop: this.#droppedHead.length === 0,
      hasMore: this.#pages.at(-1)?.nextCursor !== undefined,
    };
  }

  #tellEnds(): void {
    this.#repository.setWindowEnds(this.#ends);
  }

  #publish(): void {
    this.state.value = {
      tail: this.#tail,
      loadingPrev: this.#loadingPrev,
      headShifts: this.#headShifts,
      ...this.#ends,
    };
  }
}

function windowPage(cursor: string | undefined, page: ChannelPage): WindowPage {
  return { cursor, nextCursor: page.nextCursor, count: page.channels.length };
}
