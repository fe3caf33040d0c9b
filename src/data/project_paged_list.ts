import { KelvoApiError } from '../core/kelvo_api_error';
import { LateAnswers } from '../core/late_answers';
import { ChangeNotifier } from '../core/notifier';
import type { ProjectPage } from '../protocol/page';
import type { OwnReads } from './link/steady_reads';

interface PagedListSource<T> {
  /** Loads one page: the first without a cursor, of the server's own length without a limit. */
  fetch: (page: { cursor?: string; limit?: number }) => Promise<ProjectPage<T>>;
  idOf: (item: T) => string;
  /** Sees the items of every page that arrives, before the list shows them. */
  onPage?: (items: readonly T[]) => void;
  readonly reads: OwnReads;
}

const pageLength = 50;
const longestRefresh = 200;

/**
 * A list that the server gives page by page, of projects, people or settings alike. Its operations never throw: what went wrong is in
 * `error` or in the answer of `more`. Pages can be asked for while a refresh runs, and neither undoes the other. A refresh
 * that failed is tried again while somebody looks.
 */
export class ProjectPagedList<T> extends ChangeNotifier {
  readonly #source: PagedListSource<T>;
  #items: readonly T[] = [];
  #nextCursor: string | undefined;
  #loaded = false;
  #lastError: unknown;
  #loadingMore = false;
  #pagedIn = false;
  readonly #late = new LateAnswers<T>();
  /** A refresh was wanted while nobody looked, or failed. */
  #stale = false;
  #refreshing: Promise<void> | undefined;
  #rerun = false;
  /** When the first page was asked for: what was asked for before may be older than the news. */
  #turn = 0;
  #closed = false;

  constructor(source: PagedListSource<T>) {
    super();
    this.#source = source;
  }

  get items(): readonly T[] {
    return this.#items;
  }

  /** There is more to load while this is set. */
  get nextCursor(): string | undefined {
    return this.#nextCursor;
  }

  get loaded(): boolean {
    return this.#loaded;
  }

  get loading(): boolean {
    return this.#refreshing !== undefined;
  }

  get loadingMore(): boolean {
    return this.#loadingMore;
  }

  /** The newest items came with a further page: they have been there all along. */
  get pagedIn(): boolean {
    return this.#pagedIn;
  }

  /** Why the first load failed, while there is nothing to show. */
  get error(): unknown {
    return this.#loaded ? undefined : this.#lastError;
  }

  /** Why the last load from the start failed, also where an older list still shows. */
  get lastError(): unknown {
    return this.#lastError;
  }

  /** Loads what is missing or out of date; for whoever begins to show the list. */
  ensure(): Promise<void> {
    if (this.#refreshing) return this.#refreshing;
    return !this.#loaded || this.#stale ? this.refresh() : Promise.resolve();
  }

  /** Loads the list again from its first page; once more if asked while it does. */
  refresh(): Promise<void> {
    if (this.#closed) return Promise.resolve();
    this.#source.reads.stopTrying(this);
    if (this.#refreshing) this.#rerun = true;
    else this.#refreshing = this.#refreshUntilDone();
    return this.#refreshing;
  }

  /** Something may have changed: a list that nobody looks at waits until someone does. */
  refreshIfActive(): void {
    const wasWanted = this.#loaded || this.#refreshing || this.#lastError !== undefined;
    if (this.#closed || !wasWanted) return;
    if (this.hasListeners) void this.refresh();
    else this.#stale = true;
  }

  /** Loads the next page; false only when that failed. */
  async more(): Promise<boolean> {
    if (this.#closed || this.#loadingMore || this.#nextCursor === undefined) return true;
    this.#loadingMore = true;
    this.notify();
    const isFine = await this.#loadNextPage();
    this.#loadingMore = false;
    // A list that begins anew tells so once it is there.
    if (this.#loaded && !this.#closed) this.notify();
    return isFine;
  }

  /** Puts the item in the place of the one with its id, else at the end. */
  upsert(item: T): void {
    const id = this.#source.idOf(item);
    const at = this.#items.findIndex((other) => this.#source.idOf(other) === id);
    this.#late.note(id, () => item);
    this.#change(at < 0 ? [...this.#items, item] : this.#items.with(at, item));
  }

  remove(id: string): void {
    const left = this.#items.filter((item) => this.#source.idOf(item) !== id);
    if (left.length === this.#items.length) return;
    this.#late.note(id, () => undefined);
    this.#change(left);
  }

  /**
   * For a change of what is listed; fails as it does. The server may have done it all the same, or has something else
   * than is shown: then the list is read again.
   */
  async changing<Result>(change: Promise<Result>): Promise<Result> {
    try {
      return await change;
    } catch (error) {
      this.refreshIfActive();
      throw error;
    }
  }

  /** Ends the list for its owner, while views may still show it. */
  close(): void {
    this.#closed = true;
    this.#source.reads.stopTrying(this);
  }

  override dispose(): void {
    this.close();
    super.dispose();
  }

  #change(items: readonly T[]): void {
    this.#items = items;
    this.#pagedIn = false;
    this.notify();
  }

  async #refreshUntilDone(): Promise<void> {
    do {
      this.#rerun = false;
      await this.#loadFirstPage();
    } while (this.#rerun && !this.#closed);
    this.#refreshing = undefined;
    if (this.#closed) return;
    const { reads } = this.#source;
    if (this.#lastError !== undefined && this.hasListeners && !reads.isTrying(this)) {
      void reads.keepTrying(this, () => this.#tryAgain(), this.#lastError);
    }
    this.notify();
  }

  async #tryAgain(): Promise<void> {
    if (!this.hasListeners) return;
    this.#refreshing ??= this.#refreshUntilDone();
    await this.#refreshing;
    if (this.#lastError !== undefined) throw this.#lastError;
  }

  /** Each item once, as it is by now. */
  async #fetch(wanted: {
    cursor?: string;
    limit?: number;
  }): Promise<ProjectPage<T> & { turn: number }> {
    const { answer, since } = await this.#late.ask(this.#source.fetch(wanted));
    const items = since.upToDate(answer.items, this.#source.idOf);
    return { ...answer, items, turn: since.turn };
  }

  async #loadFirstPage(): Promise<void> {
    const cursor = this.#nextCursor;
    // What had been paged in stays, within reason.
    const shown = Math.min(Math.max(this.#items.length, pageLength), longestRefresh);
    // News that comes from here on may be missing in the reply.
    this.#stale = false;
    try {
      const page = await this.#fetch(this.#loaded ? { limit: shown } : {});
      if (this.#closed) return;
      if (cursor !== this.#nextCursor) {
        // A further page has come meanwhile, and would be gone again.
        this.#rerun = true;
        return;
      }
      this.#source.onPage?.(page.items);
      this.#items = page.items;
      this.#turn = page.turn;
      this.#nextCursor = page.nextCursor;
      this.#pagedIn = false;
      this.#loaded = true;
      this.#lastError = undefined;
    } catch (error) {
      if (this.#closed) return;
      this.#stale = true;
      this.#lastError = error;
    }
  }

  /** Asks again when the list was read anew meanwhile, and may go on elsewhere. */
  async #loadNextPage(): Promise<boolean> {
    const cursor = this.#nextCursor;
    if (this.#closed || cursor === undefined) return true;
    const isElsewhere = () => this.#closed || cursor !== this.#nextCursor;
    try {
      const page = await this.#fetch({ cursor, limit: pageLength });
      if (isElsewhere() || page.turn < this.#turn) return this.#loadNextPage();
      this.#source.onPage?.(page.items);
      this.#append(page);
    } catch (error) {
      if (isElsewhere()) return this.#loadNextPage();
      if (!isInvalidCursor(error)) return false;
      this.#loaded = false;
      this.#lastError = undefined;
      this.#items = [];
      this.#nextCursor = undefined;
      void this.refresh();
    }
    return true;
  }

  #append(page: ProjectPage<T>): void {
    const { idOf } = this.#source;
    const shown = new Set(this.#items.map(idOf));
    this.#items = [...this.#items, ...page.items.filter((item) => !shown.has(idOf(item)))];
    this.#nextCursor = page.nextCursor;
    this.#pagedIn = true;
  }
}

function isInvalidCursor(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'CURSOR_INVALID';
}
