import { KelvoApiError } from '../../core/kelvo_api_error';
import type { Emitter } from '../../core/notifier';
import type { ChannelMemberLite } from '../../protocol/channel_member';
import type { ProjectPage } from '../../protocol/page';
import type { UserUpdatedUser } from '../../protocol/user_card';
import type { OwnReads } from '../link/steady_reads';
import { ProjectPagedList } from '../project_paged_list';
import type { KnownMembers } from './known_members';

interface MemberPageRequest {
  limit?: number;
  cursor?: string;
  q?: string;
  ids?: readonly string[];
  signal?: AbortSignal;
}

type MemberPage = ProjectPage<ChannelMemberLite>;

export interface ChannelMemberClient {
  fetchChannelMemberPage(channelId: string, page: MemberPageRequest): Promise<MemberPage>;
  fetchChannelAgents(channelId: string, userId: string): Promise<MemberPage>;
}

interface ChannelMemberDirectorySetup {
  client: ChannelMemberClient;
  reads: OwnReads;
  known: KnownMembers;
  currentMemberId: () => string | undefined;
}

const channelLimit = 30;
const noMembers: MemberPage = { items: [], nextCursor: undefined };

/** Who is in which channel: a paged list for each, and every member that was seen on the way. */
export class ChannelMemberDirectory {
  readonly #client: ChannelMemberClient;
  readonly #reads: OwnReads;
  readonly #currentMemberId: () => string | undefined;
  /** By channel, the last used at the end. */
  readonly #pagers = new Map<string, ProjectPagedList<ChannelMemberLite>>();
  readonly #known: KnownMembers;
  readonly #agents = new Map<string, readonly ChannelMemberLite[]>();
  readonly #agentFetches = new Map<string, Promise<MemberPage>>();
  /** How many pages show each channel's settings. */
  readonly #openSettings = new Map<string, number>();
  /** Rises at the end of a sign-in: answers from before are dropped. */
  #signIn = 0;

  constructor({ client, reads, known, currentMemberId }: ChannelMemberDirectorySetup) {
    this.#client = client;
    this.#reads = reads;
    this.#known = known;
    this.#currentMemberId = currentMemberId;
  }

  /** The channel of which something new is known. */
  get changes(): Emitter<string> {
    return this.#known.changes;
  }

  /** The channel's members, page by page. */
  pagesOf(channelId: string): ProjectPagedList<ChannelMemberLite> {
    const pager = this.#pagers.get(channelId) ?? this.#newPager(channelId);
    this.#pagers.delete(channelId);
    this.#pagers.set(channelId, pager);
    if (this.#pagers.size > channelLimit) this.#forgetUnseenPager(channelId);
    return pager;
  }

  loadedOf(channelId: string): readonly ChannelMemberLite[] {
    return this.#pagers.get(channelId)?.items ?? [];
  }

  memberOf(channelId: string, userId: string): ChannelMemberLite | undefined {
    return this.#known.memberOf(channelId, userId);
  }

  knownOf(channelId: string): readonly ChannelMemberLite[] {
    return this.#known.of(channelId);
  }

  /** Nothing until `ensureAgents` has read them. */
  agentsOf(channelId: string): readonly ChannelMemberLite[] | undefined {
    return this.#agents.get(channelId);
  }

  /** The channel's agents, read once for all who ask; fails with the server's error. */
  async ensureAgents(channelId: string): Promise<readonly ChannelMemberLite[]> {
    const known = this.#agents.get(channelId);
    if (known) return known;
    const running = this.#agentFetches.get(channelId);
    if (running) return (await running).items;
    const memberId = this.#currentMemberId();
    if (!memberId) return [];

    const fetching = this.#client.fetchChannelAgents(channelId, memberId);
    this.#agentFetches.set(channelId, fetching);
    // Neither a change of members nor a sign-out has made the answer worthless.
    const counts = () => this.#agentFetches.get(channelId) === fetching;
    try {
      const { items } = await fetching;
      if (counts()) {
        this.#agents.set(channelId, items);
        this.#known.absorb(channelId, items);
        this.changes.emit(channelId);
      }
      return items;
    } finally {
      if (counts()) this.#agentFetches.delete(channelId);
    }
  }

  /** One page of the members that match; fails with the server's error. */
  async search(channelId: string, request: MemberPageRequest): Promise<MemberPage> {
    const signIn = this.#signIn;
    const page = await this.#client.fetchChannelMemberPage(channelId, request);
    if (signIn === this.#signIn && this.#known.absorb(channelId, page.items)) {
      this.changes.emit(channelId);
    }
    return page;
  }

  /** Gets to know one member; a failure leaves them unknown. */
  async lookup(channelId: string, userId: string): Promise<void> {
    await this.search(channelId, { limit: 1, ids: [userId] }).catch(() => {});
  }

  openSettings(channelId: string): void {
    this.#openSettings.set(channelId, (this.#openSettings.get(channelId) ?? 0) + 1);
  }

  closeSettings(channelId: string): void {
    const left = (this.#openSettings.get(channelId) ?? 0) - 1;
    if (left > 0) this.#openSettings.set(channelId, left);
    else this.#openSettings.delete(channelId);
  }

  refreshOpenSettings(): void {
    for (const channelId of this.#openSettings.keys()) {
      void this.#pagers.get(channelId)?.refresh();
    }
  }

  /** Somebody came to the channel or left it. */
  invalidate(channelId: string): void {
    const pager = this.#pagers.get(channelId);
    const hadAgents = this.#agents.delete(channelId);
    const wereComing = this.#agentFetches.delete(channelId);
    pager?.refreshIfActive();
    if (pager || hadAgents || wereComing) this.changes.emit(channelId);
  }

  applyUserUpdated(user: UserUpdatedUser): void {
    this.#known.applyUserUpdated(user, (channelId, member) => {
      const pager = this.#pagers.get(channelId);
      if (pager?.items.some(({ id }) => id === member.id)) pager.upsert(member);
    });
  }

  clearOnLogout(): void {
    this.#signIn += 1;
    for (const pager of this.#pagers.values()) pager.close();
    this.#pagers.clear();
    this.#known.clear();
    this.#agents.clear();
    this.#agentFetches.clear();
    this.#openSettings.clear();
  }

  #newPager(channelId: string): ProjectPagedList<ChannelMemberLite> {
    return new ProjectPagedList({
      reads: this.#reads,
      fetch: (page) => this.#fetchPage(channelId, page),
      idOf: (member) => member.id,
      onPage: (members) => {
        this.#known.absorb(channelId, members);
        this.changes.emit(channelId);
      },
    });
  }

  #forgetUnseenPager(exceptChannelId: string): void {
    for (const [channelId, pager] of this.#pagers) {
      if (channelId === exceptChannelId || pager.hasListeners) continue;
      this.#pagers.delete(channelId);
      pager.dispose();
      return;
    }
  }

  async #fetchPage(channelId: string, page: MemberPageRequest): Promise<MemberPage> {
    if (!this.#currentMemberId()) return noMembers;
    try {
      return await this.#client.fetchChannelMemberPage(channelId, page);
    } catch (error) {
      // Who may not see the members sees none.
      if (error instanceof KelvoApiError && error.status === 403) return noMembers;
      throw error;
    }
  }
}
