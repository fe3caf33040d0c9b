import { Emitter } from '../../core/notifier';
import type { PendingApprovalsPage, PendingApprovalView } from '../../protocol/friend';
import type { ClientFriendUpdatedEnvelope } from '../../protocol/server_envelopes';
import { answerOnce } from '../answer_once';
import type { OwnReads } from '../link/steady_reads';
import { askForFriendship } from './ask_for_friendship';
import type { MeBadgesSource } from './me_badges_source';

export interface FriendSocialClient {
  fetchPendingApprovalsPage(cursor?: string): Promise<PendingApprovalsPage>;
  handleFriendRequest(request: {
    requestId: string;
    userId: string;
    approve: boolean;
  }): Promise<void>;
  handleAgentApproval(approvalId: string, approve: boolean): Promise<void>;
  createFriendRequest(userId: string, toUserId: string): Promise<boolean>;
}

interface FriendSocialSetup {
  client: FriendSocialClient;
  currentMemberId: () => string | undefined;
  contacts: { refreshFriends(): Promise<void> };
  badges: MeBadgesSource;
  reads: OwnReads;
}

/** What waits for the member's yes or no: friend requests, and invitations of own agents. */
export class FriendSocialRepository {
  /** Tells of the counts, too. */
  readonly changes = new Emitter();

  readonly #setup: FriendSocialSetup;
  #pending: readonly PendingApprovalView[] = [];
  #cursor?: string;
  #loaded = false;
  #loadingMore = false;
  #moreFailed = false;
  /** Rises with each first page and at the end of a sign-in: only the last answer counts. */
  #generation = 0;

  constructor(setup: FriendSocialSetup) {
    this.#setup = setup;
    setup.badges.changes.listen(() => this.changes.emit());
  }

  get pending(): readonly PendingApprovalView[] {
    return this.#pending;
  }

  get loaded(): boolean {
    return this.#loaded;
  }

  get hasMore(): boolean {
    return this.#cursor !== undefined;
  }

  get loadingMore(): boolean {
    return this.#loadingMore;
  }

  get moreFailed(): boolean {
    return this.#moreFailed;
  }

  /** All that wait by the server's count, listed here or not. */
  get pendingCount(): number {
    return this.#setup.badges.badges.friendPending;
  }

  /** Reads the list anew each time; fails with the server's error. */
  async ensureLoaded(): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    // A further page on its way no longer counts.
    this.#loadingMore = false;
    if (!this.#setup.currentMemberId()) return;
    const page = await this.#setup.client.fetchPendingApprovalsPage();
    if (generation !== this.#generation) return;
    this.#pending = page.approvals;
    this.#cursor = page.nextCursor;
    this.#loadingMore = false;
    this.#moreFailed = false;
    this.#loaded = true;
    this.changes.emit();
  }

  async more(): Promise<void> {
    const cursor = this.#cursor;
    if (this.#loadingMore || this.#moreFailed || cursor === undefined) return;
    const generation = this.#generation;
    const before = this.#pending;
    this.#loadingMore = true;
    const page = await this.#setup.client.fetchPendingApprovalsPage(cursor).catch(() => undefined);
    // The list may also have been read anew by a load that had begun before.
    if (generation !== this.#generation || before !== this.#pending) return;
    this.#loadingMore = false;
    this.#moreFailed = !page;
    if (page) {
      const known = new Set(before.map((approval) => approval.refId));
      this.#pending = [...before, ...page.approvals.filter(({ refId }) => !known.has(refId))];
      this.#cursor = page.nextCursor;
    }
    this.changes.emit();
  }

  retryMore(): void {
    this.#moreFailed = false;
    this.changes.emit();
    void this.more();
  }

  /** Answers one entry of the list; fails with the server's error. */
  async handleApproval(approval: PendingApprovalView, approve: boolean): Promise<void> {
    const { client, currentMemberId } = this.#setup;
    const userId = this.#memberId();
    const { refId, targetAgent } = approval;
    try {
      const answer = targetAgent
        ? client.handleAgentApproval(refId, approve)
        : client.handleFriendRequest({ requestId: refId, userId, approve });
      await answerOnce(answer, async () => {
        const { approvals, nextCursor } = await client.fetchPendingApprovalsPage();
        return nextCursor !== undefined || approvals.some((one) => one.refId === refId);
      });
    } finally {
      // A refusal, too, may mean that the entry has been answered elsewhere.
      if (currentMemberId() === userId) this.#pendingChanged();
    }
    if (approve && currentMemberId() === userId) this.#refreshFriends();
  }

  /** True when the two are friends at once; fails with the server's error. */
  async sendRequest(toUserId: string): Promise<boolean> {
    const { client, currentMemberId } = this.#setup;
    const userId = this.#memberId();
    const accepted = await askForFriendship(client, userId, toUserId);
    if (accepted && currentMemberId() === userId) this.#refreshFriends();
    return accepted;
  }

  applyFriendUpdated({ action }: ClientFriendUpdatedEnvelope): void {
    this.#pendingChanged();
    if (changesFriends(action)) this.#refreshFriends();
  }

  /** Reads again what is loaded, after a time in which nobody told of changes; fails with the server's error. */
  async refreshLists(): Promise<void> {
    await Promise.all([
      this.#loaded ? this.ensureLoaded() : undefined,
      this.#setup.contacts.refreshFriends(),
    ]);
  }

  refreshBadges(): Promise<void> {
    return this.#setup.badges.refresh();
  }

  clearOnLogout(): void {
    const { reads, contacts } = this.#setup;
    for (const owner of [this, contacts]) reads.stopTrying(owner);
    this.#generation += 1;
    this.#pending = [];
    this.#cursor = undefined;
    this.#loaded = false;
    this.#loadingMore = false;
    this.#moreFailed = false;
    this.changes.emit();
  }

  #memberId(): string {
    const memberId = this.#setup.currentMemberId();
    if (!memberId) throw new Error('未登录');
    return memberId;
  }

  #pendingChanged(): void {
    this.#setup.badges.refreshSoon();
    if (this.#loaded) void this.#setup.reads.readFor(this, () => this.ensureLoaded());
  }

  #refreshFriends(): void {
    const { reads, contacts } = this.#setup;
    void reads.readFor(contacts, () => contacts.refreshFriends());
  }
}

/** Other events are about requests only. */
function changesFriends(action: string): boolean {
  return action === 'accepted' || action === 'removed';
}
