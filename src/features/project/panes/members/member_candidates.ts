/*
 * Gathers the people and agents who could be added to a project into one list. The contacts are
 * loaded first, because they name the organisations to ask; then agents, friends and each
 * organisation are queried side by side. Their differing records are mapped to one shape and
 * reduced to one entry per id. Nothing is kept between calls.
 */
import type { GuideAgentLite, MyAgentsPage } from '../../../../protocol/guide_agent';
import type { OrgMembersPageResult, OrgSummaryLite } from '../../../../protocol/organisation';
import type { UserCard } from '../../../../protocol/user_card';
import type { Person } from '../../../../widgets/chat_row/person_avatar';

/**
 * Names just the parts of each source that are read here, so other objects of this shape fit as
 * well.
 */
interface CandidateSources {
  readonly client: {
    fetchMyAgentsPage(page: { q?: string; limit: number }): Promise<MyAgentsPage>;
    fetchFriendsPage(page: {
      q?: string;
      limit: number;
    }): Promise<{ readonly friends: readonly UserCard[] }>;
    fetchOrgMembersPage(orgId: string, q?: string): Promise<OrgMembersPageResult>;
  };
  readonly contacts: {
    ensureLoaded(): Promise<void>;
    readonly orgs: readonly OrgSummaryLite[];
  };
  readonly myAgents: { readonly guides: readonly GuideAgentLite[] };
  readonly memberId: string | undefined;
}

/** Somebody who could join a project. */
export interface MemberCandidate extends Person {
  /** Of a guide: there is one of the same name on each of the member's devices. */
  readonly deviceName?: string;
}

/**
 * Sent for agents and friends; the organisation call takes no limit. One page is fetched of each,
 * so a longer list is narrowed by the query.
 */
const limit = 50;

/**
 * Whom the member could add to a project: own agents, friends and the people of the own organisations, in this order.
 * Fails only without the friends.
 */
export async function findCandidates(
  { client, contacts, myAgents, memberId }: CandidateSources,
  query: string,
): Promise<readonly MemberCandidate[]> {
  // A failure here is swallowed: the search goes on with whatever organisations the contacts hold
  // at that point.
  await contacts.ensureLoaded().catch(() => {});
  const q = query || undefined;
  // Agents and organisations each turn a rejection into an empty list; the friends call has no
  // such handler, so its rejection ends the whole search. With two organisations four arrays come
  // back, the last two collected in `orgs`.
  const [agents, friends, ...orgs] = await Promise.all([
    client.fetchMyAgentsPage({ q, limit }).then(
      (page) => page.agents.filter(({ status }) => status !== 'deleted'),
      () => [],
    ),
    client
      .fetchFriendsPage({ q, limit })
      .then((page) => page.friends.filter(({ deactivated }) => !deactivated)),
    ...contacts.orgs.map(({ id }) =>
      client.fetchOrgMembersPage(id, q).then(
        (page) => page.members.filter(({ userId }) => userId !== memberId),
        () => [],
      ),
    ),
  ]);
  // Indexed by id to supply the device name; an agent that isn't among the guides gets none.
  const guides = new Map(myAgents.guides.map((guide) => [guide.id, guide]));
  const found: readonly MemberCandidate[] = [
    ...agents.map(({ id, name, avatar }) => ({
      id,
      name,
      avatar,
      isAgent: true,
      deviceName: guides.get(id)?.hostDeviceName,
    })),
    ...friends.map(({ id, remark, name, avatar, memberType }) => ({
      id,
      name: remark || name,
      avatar,
      isAgent: memberType === 'agent',
    })),
    ...orgs.flat().map(({ userId, name, avatar, memberType }) => ({
      id: userId,
      name,
      avatar,
      isAgent: memberType === 'agent',
    })),
  ];
  // The first entry of an id wins, so the order above matters: a friend who is also in an
  // organisation keeps the remark as name. Entries with an empty id are dropped.
  const first = new Map<string, MemberCandidate>();
  for (const person of found) if (person.id && !first.has(person.id)) first.set(person.id, person);
  return [...first.values()];
}
