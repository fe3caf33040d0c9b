import { KelvoApiError } from '../../core/kelvo_api_error';
import type { LateAnswer } from '../../core/late_answers';
import { ValueNotifier } from '../../core/notifier';
import { sameValue } from '../../core/same_value';
import type { ChannelPage, ChannelSummary } from '../../protocol/channel';
import { BadgeReader, type ChannelBadgeClient } from './badge_reader';
import { compareForList, endsAbove, sortedForList } from './channel_order';
import type { ChannelRepository } from './channel_repository';
import type { ListedChannel } from './channel_rows';
import { type ChannelBatchClient, RowBatches } from './row_batches';

export interface ChannelWindowClient extends ChannelBatchClient, ChannelBadgeClient {
  fetchChannelPage(request: { memberId: string; cursor?: string }): Promise<ChannelPage>;
}

interface ChannelWindowSetup {
  client: ChannelWindowClient;
  /** Tries again what could not be read. */
  reads: { read(read: () => Promise<unknown>): Promise<void> };
  repository: ChannelRepository;
  myAgents: { readonly guideChannelIds: ReadonlySet<string> };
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

type LatePart = LateAnswer<LoadedPart, ListedChannel>;

interface WindowPage {
  /** What the page was read with; none for the first of the list. */
  readonly cursor: string | undefined;
  readonly nextCursor: string | undefined;
  /** How many rows it held. */
  readonly count: number;
  readonly last: ChannelSummary | undefined;
}

interface LoadedPart {
  readonly pages: readonly WindowPage[];
  readonly rows: readonly ChannelSummary[];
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
/** Of the pages above the screen, so many are read anew with it. */
const pagesAround = 2;

/**
 * Reads the conversation list from the server, page by page, into the repository. Of a long list
 * only a window stays loaded: whole pages are let go at the far end and read again on the way back.
 */
export class ChannelWindow {
  readonly state = new ValueNotifier(emptyState, sameValue);
  /** Rows that are never let go, besides the guides' chats: that of the open chat page. */
  keepIds?: () => ReadonlySet<string>;
  /** Set by the view: the channel of the lowest row on screen. */
  lowestShown?: () => string | undefined;

  readonly #client: ChannelWindowClient;
  readonly #repository: ChannelRepository;
  readonly #myAgents: ChannelWindowSetup['myAgents'];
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
  /** The member wants to see the beginning of the list. */
  #wantsTop = false;
  /** Are listed though the server's list was not seen to hold them: open chats, which may be deleted ones. */
  #guests = new Set<string>();
  /** Raised by each first page and at the end of a sign-in: what began before counts no more. */
  #generation = 0;
  /** Raised at the end of a sign-in alone. */
  #abandoned = 0;
  /** While it runs. */
  #firstLoad?: Promise<void>;
  /** The last one that was begun, however it ended. */
  #latestLoad?: Promise<void>;

  constructor({ client, reads, repository, myAgents, currentMemberId }: ChannelWindowSetup) {
    this.#client = client;
    this.#repository = repository;
    this.#myAgents = myAgents;
    this.#currentMemberId = currentMemberId;
    const generation = () => this.#generation;
    this.#batches = new RowBatches({ client, reads, repository, currentMemberId, generation });
    this.#badge = new BadgeReader({ client, reads, repository, generation });
    repository.attachWindowHooks({
      badgeStale: () => this.#badge.schedule(),
      badgeShifted: () => this.#badge.noteShifted(),
      wantRow: (channelId, head) => this.#batches.want(channelId, head),
      refreshRows: (channelIds) => this.#batches.refresh(channelIds),
      forgetRow: (channelId) => this.#batches.forget(channelId),
    });
  }

  /** Reads anew what is loaded of the list, at first its first page; fails with the server's error. */
  loadFirst(): Promise<void> {
    const load = this.#loadFirst().finally(() => {
      if (this.#firstLoad !== load) return;
      this.#firstLoad = undefined;
      this.#goOn();
    });
    this.#firstLoad = load;
    this.#latestLoad = load;
    return load;
  }

  /** The list has been read, and not only rows of it. */
  get isRead(): boolean {
    return this.#pages.length > 0;
  }

  /** Has the list read unless it `isRead`, also when that has failed before; fails like `loadFirst`. */
  ensureFirst(): Promise<void> {
    if (this.#firstLoad) return this.#firstLoad;
    return this.isRead ? Promise.resolve() : this.loadFirst();
  }

  async loadMore(): Promise<void> {
    const memberId = this.#currentMemberId();
    const cursor = this.#pages.at(-1)?.nextCursor;
    if (this.#busy || cursor === undefined || !memberId) return;
    this.#tail = 'loading';
    this.#publish();
    if (this.#firstLoad) return;
    const late = await this.#read(memberId, cursor);
    if (!late) return;
    this.#tail = 'none';
    this.#pages = [...this.#pages, ...late.answer.pages];
    this.#take(late, 'down');
  }

  /** Reads the nearest page that was let go above. */
  async loadPrev(): Promise<void> {
    const memberId = this.#currentMemberId();
    const dropped = this.#droppedHead.at(-1);
    if (this.#busy || !dropped || !memberId) return;
    this.#loadingPrev = true;
    this.#publish();
    if (this.#firstLoad) return;
    // Rows that have come up since then may fill more than one page.
    const late = await this.#read(memberId, dropped.cursor, dropped.last);
    if (!late) return;
    this.#loadingPrev = false;
    this.#droppedHead = this.#droppedHead.slice(0, -1);
    this.#pages = [...late.answer.pages, ...this.#pages];
    this.#headShifts += 1;
    this.#take(late, 'up');
  }

  /** Goes back to the first page, whatever part of the list is loaded; fails like `loadFirst`. */
  async loadTop(): Promise<void> {
    if (this.#droppedHead.length === 0) return;
    this.#wantsTop = true;
    await this.loadFirst();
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
    this.#abandoned += 1;
    this.#firstLoad = undefined;
    this.#latestLoad = undefined;
  }

  /** Reads these rows with the next batch, listed or not; resolves after it. */
  ensure(channelIds: readonly string[]): Promise<void> {
    for (const id of channelIds) if (!this.#repository.channelOf(id)) this.#guests.add(id);
    return this.#batches.ensure(channelIds);
  }

  /** The chat is open no more: if that alone kept it in the list, it goes. */
  chatClosed(channelId: string): void {
    if (this.#guests.has(channelId)) this.loadFirst().catch(() => {});
  }

  /**
   * Has the chats of the guide agents listed, though never alone: the first page asks for them again. So it does for
   * the open chat, whose row may have been on its way.
   */
  ensureGuides(): void {
    if (!this.#repository.syncSettled) return;
    const missing = [...this.#keptIds()].filter((id) => !this.#repository.channelOf(id));
    void this.ensure(missing);
  }

  clearOnLogout(): void {
    this.abandon();
    this.#batches.clear();
    this.#badge.clear();
    this.#forgetPages();
    this.#guests.clear();
    this.#headShifts = 0;
    this.#wantsTop = false;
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
    const abandoned = this.#abandoned;
    void this.#badge.refresh();
    this.#batches.forgetHeads();
    const { above, cursor, lowest } = this.#place();
    try {
      const late = await this.#repository.late.ask(this.#readDown(memberId, cursor, lowest));
      const overtaken = generation !== this.#generation;
      if (!overtaken) this.#takeAnew(late, above, this.#keptIds());
      else if (!this.isRead && abandoned === this.#abandoned) {
        // An older list is better than none; it judges nothing that events have brought since.
        this.#takeAnew(late, [], new Set(this.#repository.channels.map(({ id }) => id)));
      }
      // Who waits for this load wants what the newer one brings.
      if (overtaken) return this.#latestLoad;
    } catch (error) {
      if (generation !== this.#generation) return this.#latestLoad;
      if (isExpired(error) && this.#pages.length > 0) {
        this.#forgetPages();
        return this.#loadFirst();
      }
      this.#wantsTop = false;
      // Without any page the list would look empty for good.
      if (this.#pages.length === 0) this.#tail = 'failed';
      this.#publish();
      throw error;
    }
  }

  #takeAnew(
    { answer, since }: LatePart,
    above: readonly WindowPage[],
    keepIds: ReadonlySet<string>,
  ): void {
    // Only pages that were wanted besides are still awaited.
    if (this.#tail === 'failed' || this.#pages.length === 0) this.#tail = 'none';
    this.#wantsTop = false;
    this.#droppedHead = above;
    this.#pages = answer.pages;
    this.#tellEnds();
    this.#repository.setChannels(answer.rows, keepIds, since);
    this.#refreshOthers(answer.rows);
    this.ensureGuides();
    this.#publish();
  }

  /** Where the list is to be read anew: around the rows on screen. `above` is let go. */
  #place(): { above: readonly WindowPage[]; cursor?: string; lowest?: ChannelSummary } {
    if (this.#wantsTop || this.#pages.length === 0) return { above: [] };
    const lowest = this.#repository.channelOf(this.lowestShown?.() ?? '');
    const isPassed = ({ last }: WindowPage) => lowest && last && compareForList(last, lowest) < 0;
    const at = this.#pages.findIndex((page) => !isPassed(page));
    const start = Math.max(0, (at < 0 ? this.#pages.length : at) - pagesAround);
    const above = [...this.#droppedHead, ...this.#pages.slice(0, start)];
    return { above, cursor: this.#pages[start]?.cursor, lowest };
  }

  /** Reads one page, and on to this row. */
  async #readDown(
    memberId: string,
    from: string | undefined,
    lowest: ChannelSummary | undefined,
  ): Promise<LoadedPart> {
    const generation = this.#generation;
    const pages: WindowPage[] = [];
    const rows: ChannelSummary[] = [];
    let cursor = from;
    do {
      const page = await this.#client.fetchChannelPage({ memberId, cursor });
      pages.push(windowPage(cursor, page));
      rows.push(...page.channels);
      cursor = page.nextCursor;
    } while (cursor !== undefined && generation === this.#generation && endsAbove(rows, lowest));
    return { pages, rows };
  }

  /** Reads what stayed or came though the pages do not hold it. */
  #refreshOthers(rows: readonly ChannelSummary[]): void {
    const read = new Set(rows.map(({ id }) => id));
    const others = this.#repository.channels.map(({ id }) => id).filter((id) => !read.has(id));
    this.#guests = new Set(others);
    if (others.length > 0) this.#batches.refresh(others);
  }

  /** A further page that was wanted while the list was read anew follows on what is loaded now. */
  #goOn(): void {
    const wantsMore = this.#tail === 'loading' && this.#pages.length > 0;
    const wantsPrev = this.#loadingPrev;
    if (this.#tail === 'loading') this.#tail = 'none';
    this.#loadingPrev = false;
    if (wantsPrev) void this.loadPrev();
    else if (wantsMore) void this.loadMore();
    this.#publish();
  }

  /** What follows on the list; none when it failed or when the list has been read anew meanwhile. */
  async #read(
    memberId: string,
    cursor: string | undefined,
    lowest?: ChannelSummary,
  ): Promise<LatePart | undefined> {
    const generation = this.#generation;
    try {
      const late = await this.#repository.late.ask(this.#readDown(memberId, cursor, lowest));
      return generation === this.#generation ? late : undefined;
    } catch (error) {
      if (generation === this.#generation) this.#recover(error);
      return undefined;
    }
  }

  #recover(error: unknown): void {
    this.#settle();
    if (isExpired(error)) this.#forgetPages();
    else this.#tail = 'failed';
    this.#publish();
    // When that fails too, the rows stay and the member can try again.
    if (isExpired(error)) this.loadFirst().catch(() => {});
  }

  /** The next first load begins at the top of the list. */
  #forgetPages(): void {
    this.#pages = [];
    this.#droppedHead = [];
  }

  #take({ answer, since }: LatePart, direction: 'up' | 'down'): void {
    this.#tellEnds();
    this.#repository.addRows(answer.rows, { since });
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
    return new Set([...this.#myAgents.guideChannelIds, ...(this.keepIds?.() ?? [])]);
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
    const { atTop, hasMore } = this.#ends;
    this.#repository.setWindowEnds({ atTop, end: hasMore ? this.#pages.at(-1)?.last : undefined });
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

function isExpired(error: unknown): boolean {
  return error instanceof KelvoApiError && error.code === 'CURSOR_INVALID';
}

function windowPage(cursor: string | undefined, page: ChannelPage): WindowPage {
  return {
    cursor,
    nextCursor: page.nextCursor,
    count: page.channels.length,
    last: page.channels.at(-1),
  };
}
