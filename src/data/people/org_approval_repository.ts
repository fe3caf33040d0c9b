import { Emitter } from '../../core/notifier';
import type {
  OrgJoinRequestsPage,
  OrgJoinRequestView,
  OrgSummaryLite,
} from '../../protocol/organisation';
import type { ClientOrgUpdatedEnvelope } from '../../protocol/server_envelopes';
import { answerOnce } from '../answer_once';
import type { OwnReads } from '../link/steady_reads';
import type { MeBadgesSource } from './me_badges_source';

export interface OrgApprovalClient {
  listMyOrgs(): Promise<readonly OrgSummaryLite[]>;
  fetchJoinRequestsPage(orgId: string, cursor?: string): Promise<OrgJoinRequestsPage>;
  handleJoinRequest(request: {
    orgId: string;
    requestId: string;
    userId: string;
    approve: boolean;
  }): Promise<void>;
}

interface OrgApprovalSetup {
  client: OrgApprovalClient;
  currentMemberId: () => string | undefined;
  contacts: {
    primeOrgs(orgs: readonly OrgSummaryLite[]): void;
    refreshOrgs(): Promise<void>;
  };
  badges: MeBadgesSource;
  reads: OwnReads;
}

/** One organisation's waiting requests, as far as they are loaded. */
interface PendingPages {
  items: readonly OrgJoinRequestView[];
  cursor?: string;
  loading: boolean;
  failed: boolean;
  loaded: boolean;
  /** Rises with each first page: answers from before are dropped. */
  generation: number;
}

/** Requests to join the organisations that the member administers. */
export class OrgApprovalRepository {
  readonly changes = new Emitter();

  readonly #setup: OrgApprovalSetup;
  #adminOrgIds: ReadonlySet<string> = new Set();
  #loaded = false;
  #load?: Promise<void>;
  /** Rises with each load of the organisations and at the end of a sign-in. */
  #generation = 0;
  readonly #pages = new Map<string, PendingPages>();
  /** Organisations whose requests are on screen. */
  readonly #open = new Set<string>();

  constructor(setup: OrgApprovalSetup) {
    this.#setup = setup;
    setup.badges.changes.listen(() => this.changes.emit());
  }

  /** Reads which organisations the member administers; fails with the server's error. */
  ensureLoaded({ force = false } = {}): Promise<void> {
    if (!force && this.#load) return this.#load;
    if (!force && this.#loaded) return Promise.resolve();
    const load = this.#loadOrgs().finally(() => {
      if (this.#load === load) this.#load = undefined;
    });
    this.#load = load;
    return load;
  }

  reload(): Promise<void> {
    return this.ensureLoaded({ force: true });
  }

  isAdminOf(orgId: string): boolean {
    return this.#adminOrgIds.has(orgId);
  }

  /** The organisation's requests come on screen: reads them, and again when they change. */
  loadPending(orgId: string): Promise<void> {
    this.#open.add(orgId);
    return this.#readFirst(orgId);
  }

  closePending(orgId: string): void {
    this.#open.delete(orgId);
  }

  morePending(orgId: string): void {
    const pages = this.#pages.get(orgId);
    if (!pages || pages.loading || pages.failed || pages.cursor === undefined) return;
    void this.#read(orgId, pages, pages.cursor);
  }

  retryPending(orgId: string): void {
    const pages = this.#pages.get(orgId);
    if (pages) pages.failed = false;
    this.changes.emit();
    if (pages?.cursor === undefined) void this.#readFirst(orgId);
    else this.morePending(orgId);
  }

  async refreshOpenPending(): Promise<void> {
    await Promise.all([...this.#open].map((orgId) => this.#readFirst(orgId)));
  }

  pendingOf(orgId: string): readonly OrgJoinRequestView[] {
    return this.#pages.get(orgId)?.items ?? [];
  }

  /** The first of them have been read, or are not the member's to answer. */
  pendingKnown(orgId: string): boolean {
    return this.#loaded && (!this.isAdminOf(orgId) || this.#pages.get(orgId)?.loaded === true);
  }

  pendingHasMore(orgId: string): boolean {
    return this.#pages.get(orgId)?.cursor !== undefined;
  }

  pendingFailed(orgId: string): boolean {
    return this.#pages.get(orgId)?.failed ?? false;
  }

  pendingCountOf(orgId: string): number {
    return this.#setup.badges.badges.orgPending.get(orgId) ?? 0;
  }

  /** Lets the applicant in or not; fails with the server's error. */
  async handleRequest(request: OrgJoinRequestView, approve: boolean): Promise<void> {
    const { client, currentMemberId } = this.#setup;
    const userId = currentMemberId();
    if (!userId) throw new Error('未登录');
    const { orgId, id: requestId } = request;
    try {
      const answer = client.handleJoinRequest({ orgId, requestId, userId, approve });
      await answerOnce(answer, async () => {
        const { requests, nextCursor } = await client.fetchJoinRequestsPage(orgId);
        return nextCursor !== undefined || requests.some(({ id }) => id === requestId);
      });
    } finally {
      // A refusal, too, may mean that somebody else was faster.
      if (currentMemberId() === userId) {
        this.#requestsChanged(orgId);
        if (approve) this.#membersChanged();
      }
    }
  }

  applyOrgUpdated({ orgId, action }: ClientOrgUpdatedEnvelope): void {
    if (action !== 'request_created' && action !== 'request_handled') return;
    this.#setup.badges.refreshSoon();
    if (this.#open.has(orgId)) void this.#readFirst(orgId);
    // Another administrator may have let somebody in.
    if (action === 'request_handled') this.#membersChanged();
  }

  clearOnLogout(): void {
    this.#setup.reads.stopTrying(this);
    this.#generation += 1;
    this.#load = undefined;
    this.#loaded = false;
    this.#adminOrgIds = new Set();
    this.#pages.clear();
    this.#open.clear();
    this.changes.emit();
  }

  async #loadOrgs(): Promise<void> {
    const { client, currentMemberId, contacts } = this.#setup;
    if (!currentMemberId()) return;
    this.#generation += 1;
    const generation = this.#generation;
    const orgs = await client.listMyOrgs();
    // Who waits for this load wants what the newer one brings.
    if (generation !== this.#generation) return this.#load;
    contacts.primeOrgs(orgs);
    this.#adminOrgIds = new Set(orgs.filter(isAdministered).map((org) => org.id));
    for (const orgId of [...this.#pages.keys()]) {
      if (!this.isAdminOf(orgId)) this.#pages.delete(orgId);
    }
    this.#loaded = true;
    this.changes.emit();
  }

  #requestsChanged(orgId: string): void {
    this.#setup.badges.refreshSoon();
    void this.#readFirst(orgId);
  }

  /** With the new counts of the organisations, their members are read again, too. */
  #membersChanged(): void {
    const { reads, contacts } = this.#setup;
    void reads.readFor(this, () => contacts.refreshOrgs());
  }

  /** Never fails: see `pendingFailed`. */
  async #readFirst(orgId: string): Promise<void> {
    await this.ensureLoaded().catch(() => {});
    if (!this.isAdminOf(orgId)) return;
    const pages = this.#pages.get(orgId) ?? {
      items: [],
      loading: false,
      failed: false,
      loaded: false,
      generation: 0,
    };
    this.#pages.set(orgId, pages);
    pages.generation += 1;
    await this.#read(orgId, pages, undefined);
  }

  async #read(orgId: string, pages: PendingPages, cursor: string | undefined): Promise<void> {
    const { generation } = pages;
    pages.loading = true;
    const page = await this.#setup.client
      .fetchJoinRequestsPage(orgId, cursor)
      .catch(() => undefined);
    if (generation !== pages.generation || this.#pages.get(orgId) !== pages) return;
    pages.loading = false;
    if (!page) {
      // A first load that fails is tried again by the next event.
      pages.failed = pages.loaded;
      this.changes.emit();
      return;
    }
    const before = cursor === undefined ? [] : pages.items;
    const known = new Set(before.map((request) => request.id));
    // Invitations wait for somebody else's answer.
    const requests = page.requests.filter(
      ({ id, requestType }) => requestType !== 'invite' && !known.has(id),
    );
    pages.items = [...before, ...requests];
    pages.cursor = page.nextCursor;
    pages.failed = false;
    pages.loaded = true;
    this.changes.emit();
    if (pages.items.length === 0 && pages.cursor !== undefined) {
      await this.#read(orgId, pages, pages.cursor);
    }
  }
}

function isAdministered({ status, myRole }: OrgSummaryLite): boolean {
  return status !== 'dissolved' && (myRole === 'owner' || myRole === 'admin');
}
