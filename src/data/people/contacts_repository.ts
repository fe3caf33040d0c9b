import { Emitter } from '../../core/notifier';
import type { GuideAgentLite, MyAgentsPage } from '../../protocol/guide_agent';
import type { OrgSummaryLite } from '../../protocol/organisation';
import type { UserCard, UserUpdatedUser } from '../../protocol/user_card';
import type { UserDetailResult } from '../../protocol/user_detail';
import { answerOnce, answerOrRead } from '../answer_once';
import type { UserCardCache } from '../channels/user_card_cache';
import { type FriendListClient, FriendWindow } from './friend_window';
import type { OrgMemberWalk, OrgNodeClient } from './org_member_walk';
import { OrgWalks } from './org_walks';

export interface ContactsClient extends FriendListClient, OrgNodeClient {
  listMyOrgs(): Promise<readonly OrgSummaryLite[]>;
  fetchMyAgentsPage(page?: { cursor?: string }): Promise<MyAgentsPage>;
  openDm(userId: string, targetUserId: string): Promise<string>;
  setFriendRemark(friendId: string, remark: string): Promise<string | undefined>;
  removeFriend(userId: string, friendId: string): Promise<void>;
  fetchUserDetail(userId: string): Promise<Pick<UserDetailResult, 'user' | 'isFriend'>>;
}

interface ContactsSetup {
  client: ContactsClient;
  cards: UserCardCache;
  currentMemberId: () => string | undefined;
  /** The member's agents as they were last read for the conversation list. */
  knownAgents: () => MyAgentsPage | undefined;
  /** The member has another name for somebody. */
  onRemark: (userId: string, remark: string | undefined) => void;
}

/**
 * The people around the member: organisations, own agents and friends, and through `cards` the
 * name and picture of every user whom the app shows.
 */
export class ContactsRepository {
  /** One event for all changes of a moment. */
  readonly changes = new Emitter();
  readonly cards: UserCardCache;
  readonly friendWindow: FriendWindow;

  readonly #client: ContactsClient;
  readonly #currentMemberId: () => string | undefined;
  readonly #knownAgents: () => MyAgentsPage | undefined;
  readonly #onRemark: ContactsSetup['onRemark'];
  readonly #walks: OrgWalks;

  #loaded = false;
  #load?: Promise<void>;
  #orgs: readonly OrgSummaryLite[] = [];
  /** Organisations that somebody else has read meanwhile. */
  #primedOrgs?: readonly OrgSummaryLite[];
  #myAgents: readonly GuideAgentLite[] = [];
  #agentsCursor?: string;
  /** They never come back, whatever a late answer tells. */
  readonly #deletedAgents = new Set<string>();
  #loadingMoreAgents = false;
  #moreAgentsFailed = false;
  /** Direct chats by user id, from the moment when they are asked for. */
  readonly #dms = new Map<string, { opening: Promise<string>; channelId?: string }>();
  #publishing = false;
  /** Rises at the end of a sign-in: answers from before are dropped. */
  #signIn = 0;

  constructor({ client, cards, currentMemberId, knownAgents, onRemark }: ContactsSetup) {
    this.#client = client;
    this.#currentMemberId = currentMemberId;
    this.#knownAgents = knownAgents;
    this.#onRemark = onRemark;
    this.#walks = new OrgWalks(client);
    this.cards = cards;
    this.cards.changes.listen(() => this.#publish());
    this.friendWindow = new FriendWindow({
      client,
      writeCards: (cards) => this.cards.writeAll(cards),
      onChanged: () => this.#publish(),
    });
  }

  // What a user id stands for. These are functions of their own, to be handed on as such.

  /** The member's own name for the user, else the user's. */
  readonly nameOf = (userId: string): string | undefined => this.cards.nameOf(userId);

  readonly avatarOf = (userId: string): string | undefined =>
    this.cards.read(userId)?.avatar || undefined;

  /** Nothing while it is not known. */
  readonly isAgentMember = (userId: string): boolean | undefined => this.cards.isAgent(userId);

  accountOf(userId: string): string | undefined {
    return this.cards.read(userId)?.account || undefined;
  }

  /** Who owns the agent. */
  ownerIdOf(userId: string): string | undefined {
    return this.cards.read(userId)?.ownerId;
  }

  /** The card if it is there; fetches nothing. */
  peekCard(userId: string): UserCard | undefined {
    return this.cards.peek(userId);
  }

  // The contacts tab

  get loaded(): boolean {
    return this.#loaded;
  }

  get orgs(): readonly OrgSummaryLite[] {
    return this.#orgs;
  }

  /** Known as soon as the member's organisations have been read for any reason. */
  orgNameOf(orgId: string): string | undefined {
    const orgs = [...this.#orgs, ...(this.#primedOrgs ?? [])];
    return orgs.find(({ id }) => id === orgId)?.name;
  }

  get myAgents(): readonly GuideAgentLite[] {
    return this.#myAgents;
  }

  get hasMoreAgents(): boolean {
    return this.#agentsCursor !== undefined;
  }

  get loadingMoreAgents(): boolean {
    return this.#loadingMoreAgents;
  }

  get moreAgentsFailed(): boolean {
    return this.#moreAgentsFailed;
  }

  /** Fails with the server's error. With `force`, everything is read again from the server. */
  ensureLoaded({ force = false } = {}): Promise<void> {
    if (this.#loaded && !force) return Promise.resolve();
    if (this.#load) return this.#load;
    const load = this.#loadAll(force).finally(() => {
      if (this.#load === load) this.#load = undefined;
    });
    this.#load = load;
    return load;
  }

  async loadMoreAgents(): Promise<void> {
    const cursor = this.#agentsCursor;
    if (cursor === undefined || this.#loadingMoreAgents) return;
    const signIn = this.#signIn;
    this.#loadingMoreAgents = true;
    this.#moreAgentsFailed = false;
    this.#publish();
    const page = await this.#client.fetchMyAgentsPage({ cursor }).catch(() => undefined);
    if (signIn !== this.#signIn) return;
    // Otherwise the agents have been read anew meanwhile.
    if (page && cursor === this.#agentsCursor) {
      this.#myAgents = [...this.#myAgents, ...this.#alive(page.agents)];
      this.#agentsCursor = page.nextCursor;
    }
    this.#moreAgentsFailed = !page;
    this.#loadingMoreAgents = false;
    this.#publish();
  }

  /** Somebody else has read the organisations: that saves a request here. */
  primeOrgs(orgs: readonly OrgSummaryLite[]): void {
    this.#primedOrgs = orgs;
    if (this.#loaded) this.#takeOrgs(orgs);
    this.changes.emit();
  }

  /** The member's agents were read anew for the conversation list. */
  refreshAgents(): void {
    const page = this.#knownAgents();
    if (!this.#loaded || !page) return;
    this.#takeAgents(page);
    this.changes.emit();
  }

  /** The member deleted an agent. */
  forgetAgent(agentId: string): void {
    this.#deletedAgents.add(agentId);
    this.#myAgents = this.#alive(this.#myAgents);
    this.changes.emit();
  }

  /** After a change of an organisation's members; fails with the server's error. */
  async refreshOrgs(): Promise<void> {
    const isUsed = this.#loaded || this.#primedOrgs !== undefined || !this.#walks.isEmpty;
    if (!isUsed || !this.#currentMemberId()) return;
    const signIn = this.#signIn;
    const orgs = await this.#client.listMyOrgs();
    if (signIn !== this.#signIn) return;
    // The contacts tab may open only later, and begins with these.
    this.#primedOrgs = orgs;
    this.#orgs = orgs.filter(isAlive);
    this.changes.emit();
  }

  /** After a change of friends; fails with the server's error. */
  async refreshFriends(): Promise<void> {
    if (this.#loaded) await this.friendWindow.refresh();
  }

  /** The organisation's members, department by department. */
  orgWalk(orgId: string): OrgMemberWalk {
    return this.#walks.walkOf(orgId);
  }

  /** The organisation's page opens: has its members read when they may have changed. */
  enterOrgWalk(orgId: string): Promise<void> {
    return this.#walks.enter(
      orgId,
      this.#orgs.find((org) => org.id === orgId),
    );
  }

  // What the member does

  /** The direct chat with the user, if it was opened from here. */
  dmChannelOf(userId: string): string | undefined {
    return this.#dms.get(userId)?.channelId;
  }

  /** Opens the direct chat with the user and returns its channel id; asks the server once. */
  openDm(userId: string): Promise<string> {
    const known = this.#dms.get(userId);
    if (known) return known.opening;
    const memberId = this.#currentMemberId();
    if (!memberId) return Promise.reject(new Error('未登录'));
    const dm: { opening: Promise<string>; channelId?: string } = {
      opening: this.#client.openDm(memberId, userId),
    };
    this.#dms.set(userId, dm);
    dm.opening.then(
      (channelId) => {
        dm.channelId = channelId;
      },
      () => {
        // The next tap asks again.
        if (this.#dms.get(userId) === dm) this.#dms.delete(userId);
      },
    );
    return dm.opening;
  }

  /** Returns the remark as the server stored it; fails with the server's error. */
  async setFriendRemark(userId: string, text: string): Promise<string | undefined> {
    const signIn = this.#signIn;
    const { remark } = await answerOrRead<Pick<UserCard, 'remark'>>(
      this.#client.setFriendRemark(userId, text).then((remark) => ({ remark })),
      async () => (await this.#client.fetchUserDetail(userId)).user,
      ({ remark = '' }) => remark === text,
    );
    if (signIn === this.#signIn) {
      this.friendWindow.patch(userId, (card) => ({ ...card, remark }));
      this.#onRemark(userId, remark);
      await this.#friendChanged(userId);
    }
    return remark;
  }

  /** Fails with the server's error. */
  async removeFriend(userId: string): Promise<void> {
    const memberId = this.#currentMemberId();
    if (!memberId) throw new Error('未登录');
    const signIn = this.#signIn;
    await answerOnce(this.#client.removeFriend(memberId, userId), async () => {
      const { isFriend } = await this.#client.fetchUserDetail(userId);
      return isFriend !== false;
    });
    if (signIn !== this.#signIn) return;
    // The server forgets it with the friendship.
    this.#onRemark(userId, undefined);
    await this.#friendChanged(userId);
  }

  // Live changes

  applyUserUpdated(user: UserUpdatedUser): void {
    const { id, displayName, avatar } = user;
    if (!id) return;
    this.cards.applyUserUpdated(user);
    this.friendWindow.patch(id, (card) => ({ ...card, name: displayName ?? card.name, avatar }));
    const agent = this.#myAgents.find((other) => other.id === id);
    if (!agent) return;
    const next = { ...agent, name: displayName ?? agent.name, avatar };
    if (next.name === agent.name && next.avatar === agent.avatar) return;
    this.#myAgents = this.#myAgents.map((other) => (other === agent ? next : other));
    this.#publish();
  }

  setBackground(background: boolean): void {
    this.cards.setBackground(background);
  }

  clearOnLogout(): void {
    this.#signIn += 1;
    this.#loaded = false;
    this.#load = undefined;
    this.#orgs = [];
    this.#primedOrgs = undefined;
    this.#walks.clear();
    this.friendWindow.clear();
    this.cards.clear();
    this.#myAgents = [];
    this.#agentsCursor = undefined;
    this.#loadingMoreAgents = false;
    this.#moreAgentsFailed = false;
    this.#dms.clear();
    this.changes.emit();
  }

  async #loadAll(force: boolean): Promise<void> {
    if (!this.#currentMemberId()) return;
    const signIn = this.#signIn;
    const before = this.#primedOrgs;
    const knownAgents = force ? undefined : this.#knownAgents();
    const [orgs, agents] = await Promise.all([
      (!force && before) || this.#client.listMyOrgs(),
      // Without its agents the tab is still worth showing.
      knownAgents ??
        this.#client
          .fetchMyAgentsPage()
          .catch((): MyAgentsPage => ({ agents: [], nextCursor: undefined })),
      this.#loaded ? this.friendWindow.refresh() : this.friendWindow.loadFirst(),
    ]);
    if (signIn !== this.#signIn) return;
    // Others may have read them anew meanwhile.
    const newer = this.#primedOrgs === before ? undefined : this.#primedOrgs;
    this.#takeOrgs(newer ?? orgs);
    this.#takeAgents(agents);
    this.#loaded = true;
    this.changes.emit();
  }

  #takeOrgs(orgs: readonly OrgSummaryLite[]): void {
    this.#orgs = orgs.filter(isAlive);
    this.#walks.keepOnly(this.#orgs);
  }

  #takeAgents({ agents, nextCursor }: MyAgentsPage): void {
    this.#myAgents = this.#alive(agents);
    this.#agentsCursor = nextCursor;
    this.#moreAgentsFailed = false;
  }

  #alive(agents: readonly GuideAgentLite[]): readonly GuideAgentLite[] {
    return agents.filter(({ id, status }) => status === 'active' && !this.#deletedAgents.has(id));
  }

  /** What the server has done is done: a list that can't be read again does not undo it. */
  async #friendChanged(userId: string): Promise<void> {
    this.cards.invalidate(userId);
    await this.refreshFriends().catch(() => {});
  }

  #publish(): void {
    if (!this.#loaded || this.#publishing) return;
    this.#publishing = true;
    queueMicrotask(() => {
      this.#publishing = false;
      if (this.#loaded) this.changes.emit();
    });
  }
}

function isAlive(org: OrgSummaryLite): boolean {
  return org.status !== 'dissolved';
}
