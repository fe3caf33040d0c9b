/*
 * Draws one organisation: its head, the join requests, then the members by department. The page
 * finds the organisation in the contacts repository and remembers it, and the inner page combines
 * the member walk with the state of the join requests. Members stay behind a skeleton until both
 * have settled, because the requests stand above them and would push them down. Further members
 * come through the tail, which also offers the retry once something has loaded.
 */
import { useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { OrgWalkSection } from '../../../data/people/org_member_walk';
import { TextSwap } from '../../../motion/content_swap';
import { NearRow, NearRows } from '../../../motion/list/near_rows';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { SkeletonSwap } from '../../../motion/skeleton';
import type { OrgNodeRow, OrgSummaryLite } from '../../../protocol/organisation';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsNavScaffold, useBarHeading } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { MoreTail } from '../../../widgets/rows/more_tail';
import { useContactChats, useIsOpening } from '../chats/use_contact_chats';
import { ContactEntryTile } from '../rows/contact_entry_tile';
import { ContactRowSkeleton, PersonRow } from '../rows/contact_row';
import { ContactsSectionHeader } from '../rows/contacts_section_header';
import { orgCountsText } from './org_counts_text';
import { OrgJoinRequests, useJoinRequests } from './org_join_requests';
import { useOrgMembers } from './org_members';
import styles from './org_members_page.module.css';

/** One organisation, department by department, and for those who administer it who wants to join. */
export function OrgMembersPage({ orgId }: { orgId: string }) {
  const contacts = useProvider(DataProviders.contactsRepository);
  // Undefined once the organisation is no longer in the list.
  const live = useRead(contacts.changes, () => contacts.orgs.find(({ id }) => id === orgId));
  // Who is no longer in it keeps what was on screen.
  const [org, setOrg] = useState(live);
  // Setting state while rendering makes React render again before the children show the old value.
  // The comparison ends this after one round, and a missing organisation leaves the remembered one
  // alone.
  if (live && live !== org) setOrg(live);
  return org && <OrgPage org={org} />;
}

function OrgPage({ org }: { org: OrgSummaryLite }) {
  const { sections, loaded, failed, done, arrivals, walk } = useOrgMembers(org);
  const requestsMayCome = useJoinRequests(org.id);
  const isReady = loaded && !requestsMayCome;
  // A failure takes over the whole page just while nothing has loaded. Later ones appear in the
  // tail, so that the members already read stay on screen. The head with its heading is absent in
  // this state, hence titleAlways.
  const isMissing = failed && !loaded;
  return (
    <ContactsNavScaffold title={org.name} titleAlways={isMissing}>
      {isMissing ? (
        <ContactsStateZone
          failed
          icon={<KelvoLineIcon kind="alert" size={26} />}
          title="组织成员加载失败"
          top={76}
          onRetry={() => walk.retry()}
        />
      ) : (
        <>
          <OrgHead org={org} />
          <OrgJoinRequests orgId={org.id} />
          <SkeletonSwap loading={!isReady} skeleton={<ContactRowSkeleton rows={8} />}>
            <NearRows>
              {sections.map((section) => (
                <MemberSection key={section.id ?? ''} section={section} arrivals={arrivals} />
              ))}
            </NearRows>
          </SkeletonSwap>
          {isReady && !done && (
            <MoreTail
              loaded={sections}
              failed={failed}
              onMore={() => walk.more()}
              onRetry={() => void walk.retry()}
            />
          )}
        </>
      )}
    </ContactsNavScaffold>
  );
}

function OrgHead({ org }: { org: OrgSummaryLite }) {
  return (
    <div className={styles.head}>
      <ContactEntryTile kind="org" size={88} />
      <h2 ref={useBarHeading()} className={styles.name}>
        {org.name}
      </h2>
      <TextSwap text={orgCountsText(org)} className={styles.counts} />
    </div>
  );
}

function MemberSection({
  section: { id, name, declared, rows, complete },
  arrivals,
}: {
  section: OrgWalkSection;
  arrivals: ReadonlySet<string>;
}) {
  // The declared number stands until the section is complete or has outgrown it. With 40 declared,
  // 15 loaded rows show 40 and 42 show 42; a complete section with 38 rows shows 38.
  const count = complete || rows.length > declared ? rows.length : declared;
  // A section without an id gets no header, just its rows.
  return (
    <section>
      {id !== undefined && <ContactsSectionHeader title={name} count={count} />}
      {rows.map((member, i) => {
        const row = (
          <NearRow key={member.id} className={styles.member}>
            <MemberRow member={member} divided={i > 0} />
          </NearRow>
        );
        // Members who were there from the start are drawn plainly; those who arrived later open up
        // their place. The key is repeated on the wrapper because React reads it from the
        // outermost element of the list.
        if (!arrivals.has(member.id)) return row;
        return (
          <RowCollapse key={member.id} born>
            {row}
          </RowCollapse>
        );
      })}
    </section>
  );
}

function MemberRow({ member, divided }: { member: OrgNodeRow; divided: boolean }) {
  const { id, name, avatar, title, memberType } = member;
  // Opening a chat takes the member's id and name, while the row shows by itself that this chat is
  // being opened.
  const chats = useContactChats();
  return (
    <PersonRow
      person={{ id, name, avatar, isAgent: memberType === 'agent' }}
      subtitle={title}
      divided={divided}
      opening={useIsOpening(id)}
      data-testid={`om-${id}`}
      onClick={() => chats.openPeer(id, name)}
    />
  );
}
