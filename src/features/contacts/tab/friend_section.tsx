/*
 * Gives a letter's section its full height but builds only the rows near the screen; two spacers
 * stand in for the rows before `first` and from `end` on. Each slot holds a friend who is leaving,
 * a loaded friend, or a skeleton. A row that has finished leaving is reported to the list, whose
 * next model has one row less.
 */
import { useEffect } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { RowCollapse } from '../../../motion/list/row_collapse';
import type { UserCard } from '../../../protocol/user_card';
import { KelvoListTail } from '../../../widgets/rows/list_tail';
import { useIsChatBeside } from '../../side_pane/beside';
import { useContactChats, useIsOpening } from '../chats/use_contact_chats';
import { ContactRowSkeleton, PersonRow } from '../rows/contact_row';
import { ContactsSectionHeader } from '../rows/contacts_section_header';
import type { ContactLetterGroup } from './contact_group_rule';
import * as ContactGroupRule from './contact_group_rule';
import type { ContactsList } from './contacts_list';
import styles from './friend_section.module.css';
import type { ScrollOffset } from './scroll_offset';

const { headerHeight, rowHeight } = ContactGroupRule;
/** How far beyond the screen rows are there. */
const above = 300;
/**
 * Further than `want` looks ahead, so rows can stand here as skeletons before they are asked for.
 */
const below = 600;
/** Rows come in groups, so that a scroll renders now and then only. */
const step = 4;

/** The friends under one letter, but only those near the screen are there. */
export function FriendSection({
  group,
  top,
  fresh,
  list,
  scroll,
}: {
  group: ContactLetterGroup;
  /** Where the section begins in the list. */
  top: number;
  fresh: ReadonlySet<string>;
  list: ContactsList;
  scroll: ScrollOffset;
}) {
  // Includes those who are leaving, as they still take up a row.
  const count = ContactGroupRule.rowCountOf(group);
  const rowAt = (offset: number) => {
    // With `top` at 0, an offset of 1000 gives (1000 - 28) / 60 / 4 = 4.05, rounded up to 5, so
    // row 20. Rounding up starts the rows less than 240 px late, which the 300 px of `above`
    // cover.
    const row = step * Math.ceil((offset - top - headerHeight) / rowHeight / step);
    // A section wholly below the screen gets 0 for both ends and one wholly above gets `count`: no
    // rows, just a spacer.
    return Math.min(Math.max(row, 0), count);
  };
  const first = useRead(scroll.changes, () => rowAt(scroll.offset - above));
  const end = useRead(scroll.changes, () => rowAt(scroll.offset + scroll.viewHeight + below));
  // A ghost outside the built rows has no `RowCollapse` to call `onGone` and would keep its place
  // in the count.
  useEffect(() => {
    // Those who can't be seen leave at once.
    for (const [slot, { id }] of group.ghosts) if (slot < first || slot >= end) list.ghostGone(id);
  }, [group, list, first, end]);

  const { openPeer } = useContactChats();
  const slots = Array.from({ length: end - first }, (_, i) => first + i);
  return (
    <section className={styles.section}>
      <ContactsSectionHeader title={group.letter} />
      <div style={{ height: lengthOf(first * rowHeight) }} />
      {slots.map((slot) => {
        // A ghost takes a slot but has no place in `rows`: with one in slot 1, slot 2 shows friend
        // 1.
        const { ghost, friendIndex } = ContactGroupRule.slotAt(group, slot);
        const friend = ghost ?? group.friends.rows[friendIndex];
        if (!friend) return <ContactRowSkeleton key={slot} rows={1} />;
        return (
          <RowCollapse
            key={friend.id}
            born={fresh.has(friend.id)}
            leaving={ghost !== undefined}
            onGone={() => list.ghostGone(friend.id)}
          >
            <FriendRow friend={friend} divided={slot > 0} onOpen={openPeer} />
          </RowCollapse>
        );
      })}
      <div style={{ height: lengthOf((count - end) * rowHeight) }} />
      <FailedRows group={group} />
    </section>
  );
}

/**
 * For the layout only; offsets are compared without the text scale.
 */
function lengthOf(px: number): string {
  return `calc(${px}px * var(--text-scale))`;
}

function FriendRow({
  friend,
  divided,
  onOpen,
}: {
  friend: UserCard;
  divided: boolean;
  onOpen: (userId: string, name: string) => void;
}) {
  const { id, account, avatar } = friend;
  // An empty remark gives way to the name. The chat is opened under the same name.
  const name = friend.remark || friend.name;
  const contacts = useProvider(DataProviders.contactsRepository);
  return (
    <PersonRow
      person={{ id, name, avatar, isAgent: friend.memberType === 'agent' }}
      subtitle={account && `@${account}`}
      divided={divided}
      selected={useIsChatBeside(() => [contacts.dmChannelOf(id)])}
      opening={useIsOpening(id)}
      data-testid={`fr-${id}`}
      onClick={() => onOpen(id, name)}
    />
  );
}

/**
 * Offers to load the missing friends again. It stands where the first of them would, and stays in sight while the
 * member scrolls through the others.
 */
function FailedRows({ group }: { group: ContactLetterGroup }) {
  const { friendWindow } = useProvider(DataProviders.contactsRepository);
  const { failed, rows, total } = group.friends;
  // A letter with only removed friends has a total of 0 and ends here, so `retry` never gets its
  // index of -1.
  if (!failed || rows.length >= total) return null;
  // With 10 of 25 friends loaded, the box starts at 28 + 10 * 60 = 628 and is 15 * 60 = 900 high,
  // before the text scale.
  const top = lengthOf(headerHeight + rows.length * rowHeight);
  const height = lengthOf((total - rows.length) * rowHeight);
  return (
    <div className={styles.missing} style={{ top, height }}>
      <div className={styles.failed}>
        <KelvoListTail failed onRetry={() => friendWindow.retry(group.groupIndex)} />
      </div>
    </div>
  );
}
