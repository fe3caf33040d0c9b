import { ChangeNotifier, type Unsubscribe } from '../core/notifier';
import type { ProjectPage } from '../protocol/page';
import { SteadyReads } from './link/steady_reads';
import { ProjectPagedList } from './project_paged_list';

export interface SearchPageRequest {
  cursor?: string;
  limit?: number;
  q?: string;
  signal?: AbortSignal;
}

interface PagedSearchSource<T> {
  fetch: (page: SearchPageRequest) => Promise<ProjectPage<T>>;
  idOf: (item: T) => string;
}

const typingPause = 150;
const nothing: readonly never[] = [];

/** A view's search, page by page, while the member types; without a query it finds everything. */
export abstract class PagedSearch<T> extends ChangeNotifier {
  readonly #source: PagedSearchSource<T>;
  readonly #reads = new SteadyReads();
  #query?: string;
  #settled = false;
  #failed = false;
  /** What is in view: the answer to the last query that had one. */
  #shown?: ProjectPagedList<T>;
  #unlisten?: Unsubscribe;
  #timer?: ReturnType<typeof setTimeout>;
  /** Of the current query; aborted once there is another one. */
  #request = new AbortController();

  constructor(source: PagedSearchSource<T>) {
    super();
    this.#source = source;
  }

  /** Of the last query that had an answer. */
  get items(): readonly T[] {
    return this.#shown?.items ?? nothing;
  }

  /** The same, but nothing once the current query has failed: earlier results must not pass for its own. */
  get found(): readonly T[] {
    return this.#failed ? nothing : this.items;
  }

  get paging(): boolean {
    return this.#shown?.loadingMore ?? false;
  }

  get hasMore(): boolean {
    return this.#shown?.nextCursor !== undefined;
  }

  /** The current query has its answer, if only a failure. */
  get settled(): boolean {
    return this.#settled;
  }

  /** The current query did. */
  get failed(): boolean {
    return this.#failed;
  }

  ask(text: string): void {
    const query = text.trim();
    if (query === this.#query) return;
    this.pause();
    this.#query = query;
    this.#settled = false;
    this.#failed = false;
    this.#request = new AbortController();
    if (query === '') void this.#load(query);
    else this.#timer = setTimeout(() => void this.#load(query), typingPause);
  }

  retry(): void {
    const query = this.#query ?? '';
    this.pause();
    this.ask(query);
  }

  /** Loads the next page; false when that failed. */
  async more(): Promise<boolean> {
    return (await this.#shown?.more()) ?? true;
  }

  /** Drops what is on its way; asking the same again starts anew. */
  pause(): void {
    clearTimeout(this.#timer);
    this.#request.abort();
    this.#query = undefined;
  }

  override dispose(): void {
    this.pause();
    this.show(undefined);
    super.dispose();
  }

  protected listOf(query: string, signal: AbortSignal): ProjectPagedList<T> {
    const { fetch, idOf } = this.#source;
    return new ProjectPagedList({
      reads: this.#reads,
      fetch: ({ cursor, limit }) =>
        fetch({
          cursor,
          limit,
          q: query || undefined,
          // Only the first page is a race with what is typed next.
          signal: cursor === undefined ? signal : undefined,
        }),
      idOf,
    });
  }

  /** The query has its answer; none when it failed: then the results before it stay. */
  protected take(_query: string, list: ProjectPagedList<T> | undefined): void {
    if (list) this.show(list);
  }

  protected show(list: ProjectPagedList<T> | undefined): void {
    const old = this.#shown;
    if (list === old) return;
    this.#unlisten?.();
    this.#shown = list;
    this.#unlisten = list?.listen(() => this.notify());
    if (old) this.release(old);
  }

  /** The list is not shown, or no longer. */
  protected release(list: ProjectPagedList<T>): void {
    list.dispose();
  }

  async #load(query: string): Promise<void> {
    const { signal } = this.#request;
    const list = this.listOf(query, signal);
    await list.ensure();
    if (signal.aborted) {
      this.release(list);
      return;
    }
    this.#settled = true;
    this.#failed = !list.loaded;
    if (!list.loaded) this.release(list);
    this.take(query, list.loaded ? list : undefined);
    this.notify();
  }
}
