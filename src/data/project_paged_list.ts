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
 * `error` or in the answer of `more`. A reply that a later refresh has overtaken changes nothing, and
 * a refresh that failed is tried again while somebody looks.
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
  /** Moves on with every refresh and at the end, which leaves earlier replies behind. */
  #generation = 0;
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
    const cursor = this.#nextCursor;
    if (this.#closed || this.#loadingMore || this.#refreshing || cursor === undefined) return true;
    const generation = this.#generation;
    this.#loadingMore = true;
    this.notify();
    try {
      const page = await this.#fetch({ cursor, limit: pageLength });
      if (generation !== this.#generation) return true;
      this.#source.onPage?.(page.items);
      this.#append(page);
    } catch (error) {
      if (generation !== this.#generation) return true;
      if (!isInvalidCursor(error)) {
        this.#endMore();
        return false;
      }
      this.#loaded = false;
      this.#lastError = undefined;
      this.#items = [];
      this.#nextCursor = undefined;
      this.#loadingMore = false;
      void this.refresh();
      return true;
    }
    this.#endMore();
    return true;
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
    this.#generation += 1;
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
    // A page request that this refresh has overtaken leaves its mark behind.
    this.#loadingMore = false;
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
  async #fetch(wanted: { cursor?: string; limit?: number }): Promise<ProjectPage<T>> {
    const { answer, since } = await this.#late.ask(this.#source.fetch(wanted));
    return { ...answer, items: since.upToDate(answer.items, this.#source.idOf) };
  }

  async #loadFirstPage(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    // What had been paged in stays, within reason.
    const shown = Math.min(Math.max(this.#items.length, pageLength), longestRefresh);
    // News that comes from here on may be missing in the reply.
    this.#stale = false;
    try {
      const page = await this.#fetch(this.#loaded ? { limit: shown } : {});
      if (generation !== this.#generation) return;
      this.#source.onPage?.(page.items);
      this.#items = page.items;
      this.#nextCursor = page.nextCursor;
      this.#pagedIn = false;
      this.#loaded = true;
      this.#lastError = undefined;
    } catch (error) {
      if (generation !== this.#generation) return;
      this.#stale = true;
      this.#lastError = error;
    }
  }

  #append(page: ProjectPage<T>): void {
    const { idOf } = this.#source;
    const shown = new Set(this.#items.map(idOf));
    this.#items = [...this.#items, ...page.items.filter((item) => !shown.has(idOf(item)))];
    this.#nextCursor = page.nextCursor;
    this.#pagedIn = true;
  }

  #endMore(): void {
    this.#loadingMore = false;
    this.notify();
  }
}

function isInvalidCursor(error: unknown): boolean {
  return error instanceof KelvoApiError && error.status === 400 && error.code === 'CURSOR_INVALID';
}
