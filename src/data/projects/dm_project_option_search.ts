import type { DmProjectOption } from '../../protocol/dm_project';
import type { ProjectPage } from '../../protocol/page';
import { PagedSearch, type SearchPageRequest } from '../paged_search';
import type { ProjectPagedList } from '../project_paged_list';

export interface DmProjectOptionClient {
  pageChannelProjectOptions(
    channelId: string,
    page: SearchPageRequest,
  ): Promise<ProjectPage<DmProjectOption>>;
}

/** A search among the projects that a direct chat can be assigned to. */
export class DmProjectOptionSearch extends PagedSearch<DmProjectOption> {
  #searchable = false;

  constructor(client: DmProjectOptionClient, channelId: string) {
    super({
      fetch: (page) => client.pageChannelProjectOptions(channelId, page),
      idOf: (option) => option.projectId,
    });
  }

  /** There are so many projects that a search is of use. */
  get searchable(): boolean {
    return this.#searchable;
  }

  protected override take(
    query: string,
    options: ProjectPagedList<DmProjectOption> | undefined,
  ): void {
    if (query === '' && options?.nextCursor !== undefined) this.#searchable = true;
    // Without the whole list, what was found before must not pass for it.
    if (query === '' || options) this.show(options);
  }
}
