/*
 * The rows that stand above the friends: organisations, the entry for friend requests, and the
 * member's own agents. They join the data they are given with live values from the repositories,
 * and open a page or a chat on a click. `letterOffsetOf` counts the organisations, the agents and
 * the extra lines below them, so a row added or made taller here without a change there puts the
 * letters in the wrong place.
 */
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { Pressable } from '../../../motion/pressable';
import type { OrgSummaryLite } from '../../../protocol/organisation';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import { useAgentForm } from '../../agents/form/use_agent_form';
import { useIsChatBeside, useIsPageBeside, useOpenFromTab } from '../../side_pane/beside';
import { useContactChats, useIsOpening } from '../chats/use_contact_chats';
import { NewFriendsPage } from '../friends/new_friends_page';
import { orgCountsText } from '../orgs/org_counts_text';
import { OrgMembersPage } from '../orgs/org_members_page';
import { ContactEntryTile } from '../rows/contact_entry_tile';
import { ContactRow, PersonRow } from '../rows/contact_row';
import { ContactsSectionHeader } from '../rows/contacts_section_header';
import { type ContactAgentRow, subOf } from './contact_group_rule';
import styles from './contacts_rows.module.css';

/**
 * The badge comes from the approvals and not from `org`, so it can change without a new list
 * model.
 */
export function OrgRow({ org, divided }: { org: OrgSummaryLite; divided: boolean }) {
  const approvals = useProvider(DataProviders.orgApprovalRepository);
  const open = useOpenFromTab();
  // The same id opens the page and tells whether it stands beside the list. If the two differed,
  // the row would not be marked while its page is open.
  const id = `contacts:org:${org.id}`;
  return (
    <ContactRow
      leading={<ContactEntryTile kind="org" size={40} />}
      name={org.name}
      subtitle={orgCountsText(org)}
      badge={useRead(approvals.changes, () => approvals.pendingCountOf(org.id))}
      selected={useIsPageBeside(id)}
      divided={divided}
      data-testid={`org-${org.id}`}
      onClick={() => open(id, OrgMembersPage, { orgId: org.id })}
    />
  );
}

export function NewFriendsEntry({ divided }: { divided: boolean }) {
  const social = useProvider(DataProviders.friendSocialRepository);
  const open = useOpenFromTab();
  const id = 'contacts:new-friends';
  return (
    <ContactRow
      leading={<ContactEntryTile kind="newFriends" size={40} />}
      name="新的朋友"
      badge={useRead(social.changes, () => social.pendingCount)}
      selected={useIsPageBeside(id)}
      divided={divided}
      data-testid="contacts-new-friends"
      onClick={() => open(id, NewFriendsPage, {})}
    />
  );
}

/** The member's own agents, and the way to a new one. */
export function MyAgents({
  agents,
  hasMore,
}: {
  /**
   * Already folded: several guides arrive as one row, so there can be fewer rows than agents.
   */
  agents: readonly ContactAgentRow[];
  /**
   * Adds a line of its own, even below the line for no agents; the letter offsets count both.
   */
  hasMore: boolean;
}) {
  const openForm = useAgentForm();
  // Wrapped, so that the click event does not reach `openForm` as an argument.
  const create = () => openForm();
  return (
    <section>
      <ContactsSectionHeader title="我的 Agent" add={{ label: '新建 Agent…', run: create }} />
      {agents.map((row, i) => (
        <AgentRow key={row.agent.id} row={row} divided={i > 0} />
      ))}
      {agents.length === 0 && (
        <KelvoPressableRow
          aria-label="新建 Agent…"
          data-testid="contacts-agent-empty"
          onClick={create}
        >
          <span className={styles.noAgents}>
            还没有数字同事 <b>新建 Agent…</b>
          </span>
        </KelvoPressableRow>
      )}
      {hasMore && <MoreAgents />}
    </section>
  );
}

function AgentRow({ row, divided }: { row: ContactAgentRow; divided: boolean }) {
  // Where several guides share the row, these belong to the first of them, and a click opens the
  // chat with that one.
  const { id, name, avatar, dmChannelId, account } = row.agent;
  const contacts = useProvider(DataProviders.contactsRepository);
  // The agent's own account wins. If it is missing or empty, the repository is asked, and asked
  // again when it changes.
  const handle = useRead(contacts.changes, () => account || contacts.accountOf(id));
  // A click enters the agent's own channel if it has one, and otherwise opens the chat by the
  // agent's id. The row therefore compares the open chat with both that channel and the one the
  // repository knows.
  const chats = useContactChats();
  return (
    <PersonRow
      person={{ id, name, avatar, isAgent: true }}
      subtitle={subOf(row, handle)}
      divided={divided}
      selected={useIsChatBeside(() => [dmChannelId, contacts.dmChannelOf(id)])}
      opening={useIsOpening(id)}
      data-testid={`ag-${id}`}
      onClick={() => (dmChannelId ? chats.enter(dmChannelId, name) : chats.openPeer(id, name))}
    />
  );
}

/**
 * One line in two forms: the button, or the list tail while loading and after a failure. The
 * button is gone during a load, so it can't start a second one.
 */
function MoreAgents() {
  const contacts = useProvider(DataProviders.contactsRepository);
  const loading = useRead(contacts.changes, () => contacts.loadingMoreAgents);
  const failed = useRead(contacts.changes, () => contacts.moreAgentsFailed);
  // The promise is left alone, since the line follows the two flags above.
  const load = () => void contacts.loadMoreAgents();
  if (loading || failed) return <KelvoListTail failed={failed} onRetry={load} />;
  return (
    <Pressable kind="text" className={styles.more} onClick={load}>
      更多
    </Pressable>
  );
}
