import { ChangeNotifier, type Unsubscribe } from '../../core/notifier';
import type { DmProjectOption } from '../../protocol/dm_project';
import type { ProjectPage } from '../../protocol/page';
import { ProjectPagedList } from '../project_paged_list';

interface OptionsClient {
  pageChannelProjectOptions(
    channelId: string,
    page: { cursor?: string; limit?: number; q?: string; signal?: AbortSignal },
  ): Promise<ProjectPage<DmProjectOption>>;
}

const typingPause = 150;

/** The projects that a direct chat can be assigned to, as the member searches them. */
export class DmProjectOptionSearch extends ChangeNotifier {
  readonly #client: OptionsClient;
  readonly #channelId: string;
  #query?: string;
  #settled = false;
  #searchable = false;
  /** What is in view: the answer to the last query that had one. */
  #shown?: ProjectPagedList<DmProjectOption>;
  #unlisten?: Unsubscribe;
  #timer?: ReturnType<typeof setTimeout>;
  /** Of the current query; aborted once there is another one. */
  #request = new AbortController();

  constructor(client: OptionsClient, channelId: string) {
    super();
    this.#client = client;
    this.#channelId = channelId;
  }

  get items(): readonly DmProjectOption[] {
    return this.#shown?.items ?? [];
  }

  get hasMore(): boolean {
    return this.#shown?.nextCursor !== undefined;
  }

  get paging(): boolean {
    return this.#shown?.loadingMore ?? false;
  }

  /** The current query has its answer, if only a failure. */
  get settled(): boolean {
    return this.#settled;
  }

  /** There are so many projects that a search is of use. */
  get searchable(): boolean {
    return this.#searchable;
  }

  ask(text: string): void {
    const query = text.trim();
    if (query !== this.#query) this.#start(query);
  }

  retry(): void {
    this.#start(this.#query ?? '');
  }

  /** Loads the next page; false when that failed. */
  async more(): Promise<boolean> {
    return (await this.#shown?.more()) ?? true;
  }

  override dispose(): void {
    this.#drop();
    this.#show(undefined);
    super.dispose();
  }

  #start(query: string): void {
    this.#drop();
    this.#query = query;
    this.#settled = false;
    this.#request = new AbortController();
    if (query === '') void this.#load(query);
    else this.#timer = setTimeout(() => void this.#load(query), typingPause);
  }

  #drop(): void {
    clearTimeout(this.#timer);
    this.#request.abort();
  }

  async #load(query: string): Promise<void> {
    const { signal } = this.#request;
    const options = new ProjectPagedList<DmProjectOption>({
      fetch: ({ cursor, limit }) =>
        this.#client.pageChannelProjectOptions(this.#channelId, {
          cursor,
          limit,
          q: query || undefined,
          // Only the first page is a race with what is typed next.
          signal: cursor === undefined ? signal : undefined,
        }),
      idOf: (option) => option.projectId,
    });
    await options.ensure();
    if (signal.aborted) {
      options.dispose();
      return;
    }
    this.#settled = true;
    if (options.loaded) {
      if (query === '' && options.nextCursor !== undefined) this.#searchable = true;
      this.#show(options);
    } else {
      options.dispose();
      // After a failed search the results before it stay.
      if (query === '') this.#show(undefined);
    }
    this.notify();
  }

  #show(options: ProjectPagedList<DmProjectOption> | undefined): void {
    this.#unlisten?.();
    this.#shown?.dispose();
    this.#shown = options;
    this.#unlisten = options?.listen(() => this.notify());
  }
}
