import { ChangeNotifier, type Unsubscribe } from '../../core/notifier';
import type { ChannelMemberLite } from '../../protocol/channel_member';
import { ProjectPagedList } from '../project_paged_list';
import type { ChannelMemberDirectory } from './channel_member_directory';

type Pager = ProjectPagedList<ChannelMemberLite>;

const typingPause = 150;

/** A view's search among the members of one channel; without a query it shows all of them. */
export class ChannelMemberSearch extends ChangeNotifier {
  readonly #directory: ChannelMemberDirectory;
  readonly #channelId: string;
  #query?: string;
  #settled = false;
  /** The results in view: those of the last query that was answered. */
  #shown?: Pager;
  /** The directory's own list, which is not ours to end. */
  #base?: Pager;
  #unlisten?: Unsubscribe;
  #timer?: ReturnType<typeof setTimeout>;
  #request?: AbortController;
  /** Rises with each query: an answer to an earlier one is dropped. */
  #epoch = 0;

  constructor(directory: ChannelMemberDirectory, channelId: string) {
    super();
    this.#directory = directory;
    this.#channelId = channelId;
  }

  get items(): readonly ChannelMemberLite[] {
    return this.#shown?.items ?? [];
  }

  get paging(): boolean {
    return this.#shown?.loadingMore ?? false;
  }

  get hasMore(): boolean {
    return this.#shown?.nextCursor !== undefined;
  }

  /** The current query has had its first answer. */
  get settled(): boolean {
    return this.#settled;
  }

  ask(text: string): void {
    const query = text.trim();
    if (query === this.#query) return;
    this.pause();
    this.#query = query;
    this.#settled = false;
    if (query === '') {
      this.#base = this.#directory.pagesOf(this.#channelId);
      void this.#land(this.#base);
    } else {
      this.#timer = setTimeout(() => void this.#land(this.#pagerFor(query)), typingPause);
    }
  }

  /** Loads the next page; false when that failed. */
  async more(): Promise<boolean> {
    return (await this.#shown?.more()) ?? true;
  }

  /** Drops what is on its way; asking the same again starts anew. */
  pause(): void {
    clearTimeout(this.#timer);
    this.#request?.abort();
    this.#epoch += 1;
    this.#query = undefined;
  }

  override dispose(): void {
    this.pause();
    this.#show(undefined);
    super.dispose();
  }

  #pagerFor(query: string): Pager {
    const request = new AbortController();
    this.#request = request;
    return new ProjectPagedList({
      fetch: ({ cursor, limit }) => {
        // Only the first page is a race with what is typed next.
        const signal = cursor === undefined ? request.signal : undefined;
        return this.#directory.search(this.#channelId, { q: query, cursor, limit, signal });
      },
      idOf: (member) => member.id,
    });
  }

  async #land(pager: Pager): Promise<void> {
    const epoch = this.#epoch;
    await pager.ensure();
    if (epoch !== this.#epoch) {
      this.#release(pager);
      return;
    }
    this.#settled = true;
    // When a query fails, the results before it stay.
    if (pager.loaded) this.#show(pager);
    else this.#release(pager);
    this.notify();
  }

  #show(pager: Pager | undefined): void {
    const old = this.#shown;
    if (pager === old) return;
    this.#unlisten?.();
    this.#shown = pager;
    this.#unlisten = pager?.listen(() => this.notify());
    if (old) this.#release(old);
  }

  #release(pager: Pager): void {
    if (pager !== this.#base && pager !== this.#shown) pager.dispose();
  }
}
