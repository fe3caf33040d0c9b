/*
 * Searches the members of one channel. A written query goes through the paged search to the
 * directory, while the empty query shows the directory's own member list. That list is remembered
 * so that release can pass it over.
 */
import type { ChannelMemberLite } from '../../protocol/channel_member';
import { PagedSearch } from '../paged_search';
import type { ProjectPagedList } from '../project_paged_list';
import type { ChannelMemberDirectory } from './channel_member_directory';

type Members = ProjectPagedList<ChannelMemberLite>;

/** A search among the members of one channel. */
export class ChannelMemberSearch extends PagedSearch<ChannelMemberLite> {
  readonly #allMembers: () => Members;
  /** The directory's own list, which is not ours to end. */
  #all?: Members;

  constructor(directory: ChannelMemberDirectory, channelId: string) {
    super({
      fetch: (page) => directory.search(channelId, page),
      idOf: (member) => member.id,
    });
    // Asked anew at each empty query, since the directory may have let its earlier list go.
    this.#allMembers = () => directory.pagesOf(channelId);
  }

  protected override listOf(query: string, signal: AbortSignal): Members {
    if (query !== '') return super.listOf(query, signal);
    this.#all = this.#allMembers();
    return this.#all;
  }

  protected override release(list: Members): void {
    if (list !== this.#all) super.release(list);
  }
}
