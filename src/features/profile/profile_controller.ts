import { ValueNotifier } from '../../core/notifier';
import { askForFriendship } from '../../data/people/ask_for_friendship';
import { type AgentModelView, deactivated } from '../../protocol/model';
import { orgLineText } from '../../protocol/organisation';
import type { UserCard } from '../../protocol/user_card';
import type { UserDetailResult } from '../../protocol/user_detail';

export type ProfileStatus = 'loading' | 'error' | 'loaded';

export interface ProfileHumanData {
  readonly kind: 'human';
  readonly user: UserCard;
  readonly signature?: string;
  readonly isFriend: boolean;
  /** The member's own name for the friend. */
  readonly remark?: string;
  /** The place in an organisation that the member shares; empty without one. */
  readonly orgLine: string;
}

export interface ProfileAgentData {
  readonly kind: 'agent';
  readonly agent: AgentModelView;
  readonly orgLine: string;
}

export type ProfileData = ProfileHumanData | ProfileAgentData;

/** Whom the card shows now. */
export interface ProfileView {
  readonly subjectId: string;
  readonly source?: string;
  readonly status: ProfileStatus;
  /** Only once it is loaded. */
  readonly data?: ProfileData;
  /** How many steps the card has taken from one subject to the next, this one included. */
  readonly depth: number;
  /** The member has sent a friend request from this card. */
  readonly reqSent: boolean;
}

interface ProfileStackEntry {
  readonly id: string;
  /** Where the member came upon them. */
  readonly source?: string;
  /** Unknown until it is loaded, unless the caller knew. */
  isAgent?: boolean;
  data?: ProfileData;
}

interface ProfileSetup {
  readonly memberId: string;
  readonly client: {
    getAgent(agentId: string): Promise<AgentModelView>;
    fetchUserDetail(userId: string, options: { orgLine: boolean }): Promise<UserDetailResult>;
    createFriendRequest(userId: string, toUserId: string): Promise<boolean>;
  };
  readonly contacts: {
    isAgentMember(userId: string): boolean | undefined;
    ensureLoaded(options: { force: boolean }): Promise<void>;
    setFriendRemark(userId: string, remark: string): Promise<string | undefined>;
    removeFriend(userId: string): Promise<void>;
  };
}

/** What a profile card knows: of the person or agent that it was opened for, and of those it has stepped to since. */
export class ProfileController {
  readonly view: ValueNotifier<ProfileView>;
  readonly #setup: ProfileSetup;
  readonly #stack: ProfileStackEntry[];
  readonly #requested = new Set<string>();
  #status: ProfileStatus = 'loading';
  /** Of the newest load; older ones change nothing. */
  #generation = 0;

  constructor(setup: ProfileSetup, first: Pick<ProfileStackEntry, 'id' | 'source' | 'isAgent'>) {
    this.#setup = setup;
    this.#stack = [{ ...first }];
    this.view = new ValueNotifier(this.#look());
  }

  /** Loads the current subject, at first and after a failure. */
  async load(): Promise<void> {
    this.#show('loading');
    await this.#load({ silent: false });
  }

  /** Steps on to another person. */
  async navigate(id: string, source?: string): Promise<void> {
    if (id === this.#current.id) return;
    this.#stack.push({ id, source, isAgent: false });
    await this.load();
  }

  /** Shows the subject before at once, as it was, and reads it anew. */
  async back(): Promise<void> {
    if (this.#stack.length <= 1) return;
    this.#stack.pop();
    if (!this.#current.data) return this.load();
    this.#show('loaded');
    await this.#load({ silent: true });
  }

  /** Whether they are friends at once; fails with the server's error. */
  async addFriend(): Promise<boolean> {
    const entry = this.#current;
    const { memberId, client, contacts } = this.#setup;
    this.#requested.add(entry.id);
    this.#publish();
    try {
      const accepted = await askForFriendship(client, memberId, entry.id);
      if (accepted) {
        patchHuman(entry, { isFriend: true });
        // The friendship stands, whether or not the lists can be read again.
        contacts.ensureLoaded({ force: true }).catch(() => {});
      }
      return accepted;
    } catch (error) {
      this.#requested.delete(entry.id);
      throw error;
    } finally {
      this.#publish();
    }
  }

  /** An empty remark takes it away; fails with the server's error. */
  async setRemark(text: string): Promise<void> {
    const entry = this.#current;
    const remark = await this.#setup.contacts.setFriendRemark(entry.id, text);
    patchHuman(entry, { remark });
    this.#publish();
  }

  removeFriend(): Promise<void> {
    return this.#setup.contacts.removeFriend(this.#current.id);
  }

  /** The agent has another model now. */
  applyModelUpdate(agent: AgentModelView): void {
    const entry = this.#current;
    if (entry.data?.kind !== 'agent' || entry.data.agent.id !== agent.id) return;
    entry.data = { ...entry.data, agent };
    this.#publish();
  }

  isMine({ agent }: ProfileAgentData): boolean {
    return agent.ownerId === this.#setup.memberId;
  }

  dispose(): void {
    this.#generation += 1;
    this.view.dispose();
  }

  get #current(): ProfileStackEntry {
    return this.#stack.at(-1) as ProfileStackEntry;
  }

  async #load({ silent }: { silent: boolean }): Promise<void> {
    this.#generation += 1;
    const generation = this.#generation;
    const entry = this.#current;
    const data = await this.#read(entry).catch(() => undefined);
    if (generation !== this.#generation) return;
    if (data) {
      entry.isAgent = data.kind === 'agent';
      entry.data = data;
      this.#show('loaded');
    } else if (!silent) this.#show('error');
  }

  async #read({ id, isAgent }: ProfileStackEntry): Promise<ProfileData> {
    const { client, contacts } = this.#setup;
    const detailOf = () => client.fetchUserDetail(id, { orgLine: true });
    if (isAgent ?? contacts.isAgentMember(id)) {
      const [agent, detail] = await Promise.all([
        client.getAgent(id),
        // Without it the agent is still worth showing.
        detailOf().catch(() => undefined),
      ]);
      return agentData(agent, detail);
    }
    const detail = await detailOf();
    if (detail.user.memberType === 'agent') return agentData(await client.getAgent(id), detail);
    const { user, signature, isFriend = false, orgLine } = detail;
    return {
      kind: 'human',
      user,
      signature,
      isFriend,
      remark: user.remark || undefined,
      orgLine: orgLine ? orgLineText(orgLine, user.title) : '',
    };
  }

  #show(status: ProfileStatus): void {
    this.#status = status;
    this.#publish();
  }

  #publish(): void {
    this.view.value = this.#look();
  }

  #look(): ProfileView {
    const { id, source, data } = this.#current;
    return {
      subjectId: id,
      source,
      status: this.#status,
      data: this.#status === 'loaded' ? data : undefined,
      depth: this.#stack.length,
      reqSent: this.#requested.has(id),
    };
  }
}

/** The account does not exist any more. */
export function isGone(data: ProfileData): boolean {
  return data.kind === 'human' ? data.user.deactivated === true : deactivated(data.agent);
}

export function displayNameOf(data: ProfileData): string {
  return data.kind === 'human' ? data.remark || data.user.name : (data.agent.name ?? '');
}

function agentData(agent: AgentModelView, detail: UserDetailResult | undefined): ProfileAgentData {
  return { kind: 'agent', agent, orgLine: detail?.orgLine ? orgLineText(detail.orgLine) : '' };
}

function patchHuman(
  entry: ProfileStackEntry,
  change: Partial<Pick<ProfileHumanData, 'isFriend' | 'remark'>>,
): void {
  if (entry.data?.kind === 'human') entry.data = { ...entry.data, ...change };
}
