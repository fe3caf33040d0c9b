import { emptyGroup, type FriendGroup } from '../../../data/people/friend_group';
import type { GuideAgentLite } from '../../../protocol/guide_agent';
import type { OrgSummaryLite } from '../../../protocol/organisation';
import type { UserCard } from '../../../protocol/user_card';

export const rowHeight = 60;
export const headerHeight = 28;
/** Of the line that stands for no agents, and of the one that leads to more of them. */
const lineHeight = 44;

/** Friends who have just been removed and still leave the screen, by their place under their letter. */
type Ghosts = ReadonlyMap<number, UserCard>;

/** One row of the member's own agents. */
export interface ContactAgentRow {
  readonly agent: GuideAgentLite;
  /** How many guides it stands for, one on each device; 0 for an agent of its own. */
  readonly count: number;
}

/** The friends under one letter. */
export interface ContactLetterGroup {
  readonly letter: string;
  /** Its place in the friend window; -1 where only removed friends are left. */
  readonly groupIndex: number;
  readonly friends: FriendGroup;
  readonly ghosts: Ghosts;
}

/** What the contacts tab lists. Everything in it has a fixed height, so places are arithmetic. */
export interface ContactsListModel {
  readonly orgs: readonly OrgSummaryLite[];
  readonly agents: readonly ContactAgentRow[];
  readonly agentsHaveMore: boolean;
  readonly groups: readonly ContactLetterGroup[];
}

interface Contacts {
  readonly friendGroups: readonly FriendGroup[];
  readonly myAgents: readonly GuideAgentLite[];
  readonly orgs: readonly OrgSummaryLite[];
  /** All guides, also those that are not among the loaded agents. */
  readonly guides?: readonly GuideAgentLite[];
  readonly agentsHaveMore?: boolean;
  readonly ghosts?: ReadonlyMap<string, Ghosts>;
}

export function build({
  friendGroups,
  myAgents,
  orgs,
  guides = [],
  agentsHaveMore = false,
  ghosts = new Map(),
}: Contacts): ContactsListModel {
  const groups: ContactLetterGroup[] = friendGroups.map((friends, groupIndex) => ({
    letter: friends.letter,
    groupIndex,
    friends,
    ghosts: placed(friends.total, ghosts.get(friends.letter)),
  }));
  for (const [letter, left] of ghosts) {
    if (friendGroups.some((group) => group.letter === letter)) continue;
    const next = groups.findIndex((group) => compareGroup(group.letter, letter) > 0);
    const friends = emptyGroup(letter, 0);
    const group = { letter, groupIndex: -1, friends, ghosts: placed(0, left) };
    groups.splice(next < 0 ? groups.length : next, 0, group);
  }
  return { orgs, agents: agentRows(myAgents, guides), agentsHaveMore, groups };
}

export function isEmpty({ orgs, agents, groups }: ContactsListModel): boolean {
  return orgs.length + agents.length + groups.length === 0;
}

/** "#" comes last. */
function compareGroup(a: string, b: string): number {
  if (a === b) return 0;
  if (a === '#' || b === '#') return a === '#' ? 1 : -1;
  return a < b ? -1 : 1;
}

export function rowCountOf({ friends, ghosts }: ContactLetterGroup): number {
  return friends.total + ghosts.size;
}

/** Who stands there: somebody who leaves, or the friend at that place of the letter's `rows`. */
export function slotAt({ ghosts }: ContactLetterGroup, slot: number) {
  const ghost = ghosts.get(slot);
  const before = [...ghosts.keys()].filter((place) => place < slot).length;
  return { ghost, friendIndex: ghost ? -1 : slot - before };
}

/** From the top of the organisations to the header of the letter. */
export function letterOffsetOf(model: ContactsListModel, letter: string): number {
  const { orgs, agents, agentsHaveMore, groups } = model;
  let offset = (orgs.length + agents.length) * rowHeight + headerHeight;
  if (agents.length === 0) offset += lineHeight;
  if (agentsHaveMore) offset += lineHeight;
  for (const group of groups) {
    if (group.letter === letter) break;
    offset += headerHeight + rowCountOf(group) * rowHeight;
  }
  return offset;
}

/** The second line of an agent's row. */
export function subOf({ count }: ContactAgentRow, account: string | undefined): string {
  return [account && `@${account}`, count > 0 && `${count} 台设备`].filter(Boolean).join(' · ');
}

/** A place behind the end moves up to it. */
function placed(total: number, ghosts: Ghosts = new Map()): Ghosts {
  const inOrder = [...ghosts].sort(([a], [b]) => a - b);
  return new Map(inOrder.map(([slot, card], i) => [Math.min(slot, total + i), card]));
}

/** Several guides are one row, where the first of them stands. */
function agentRows(
  agents: readonly GuideAgentLite[],
  guides: readonly GuideAgentLite[],
): readonly ContactAgentRow[] {
  const isGuide = (agent: GuideAgentLite) => agent.builtinRole === 'guide';
  const folded = guides.length > 0 ? guides : agents.filter(isGuide);
  const firstGuide = agents.find(isGuide);
  return agents.flatMap((agent) => {
    if (folded.length < 2 || !isGuide(agent)) return { agent, count: 0 };
    return agent === firstGuide ? { agent: folded[0] as GuideAgentLite, count: folded.length } : [];
  });
}
