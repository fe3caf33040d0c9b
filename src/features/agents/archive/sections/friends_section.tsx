/*
 * Shows an agent's friends as a shelf of tiles when the list is complete and short, and otherwise
 * as divided rows. ListBody stands in while there is nothing to list, and MoreRow fetches further
 * pages. Both layouts hand the tapped card and its rectangle to one opener, which goes to the
 * archive of an agent or to the profile of anyone else.
 */
import type { ReactNode } from 'react';
import { useRead } from '../../../../core/use_value';
import { usePageStack } from '../../../../motion/pages/page_context';
import { Pressable } from '../../../../motion/pressable';
import type { UserCard } from '../../../../protocol/user_card';
import type { AvatarLook } from '../../../../widgets/chat_row/chat_avatar';
import { PersonAvatar } from '../../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { DividedRows } from '../../../../widgets/rows/divided_rows';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import { useProfileOpener } from '../../../profile/profile_opener';
import type { AgentPages } from '../../open';
import type { AgentArchiveSectionsController } from '../agent_archive_sections_controller';
import { ListBody, type ListFailure } from './list_body';
import { MoreRow } from './more_row';
import { SectionFrame } from './section_frame';
import styles from './section_rows.module.css';

/** As many as this stand side by side; more are a list. */
const shelfLength = 8;
const failure: ListFailure = { text: '没能载入好友列表', icon: 'alert' };

/** Whom the agent knows. */
export function FriendsSection({
  sections: { friends },
  pages,
}: {
  sections: AgentArchiveSectionsController;
  pages: AgentPages;
}) {
  const items = useRead(friends, (friends) => friends.items);
  // Complete means loaded with no cursor left. Eight friends without a cursor make a shelf with a
  // count of 8; eight with a cursor make rows without a count, since more may follow and 8 would
  // be wrong.
  const isWhole = useRead(friends, (friends) => friends.loaded && friends.nextCursor === undefined);
  const open = useOpenFriend(pages);
  return (
    <SectionFrame title="好友" count={isWhole ? `${items.length} 位` : undefined} countAtEnd>
      <ListBody
        list={friends}
        loading="正在载入好友…"
        empty="它还没有自己的好友"
        failureOf={() => failure}
      >
        {isWhole && items.length <= shelfLength ? (
          <div className={styles.shelf}>
            {items.map(({ user }) => (
              <ShelfItem key={user.id} user={user} onOpen={open} />
            ))}
          </div>
        ) : (
          <DividedRows inset={60}>
            {items.map(({ user }) => (
              <FriendRow key={user.id} user={user} onOpen={open} />
            ))}
          </DividedRows>
        )}
        <MoreRow list={friends} failText="没有取到更多好友，请检查网络后重试" />
      </ListBody>
    </SectionFrame>
  );
}

/**
 * The anchor is the rectangle of the tapped tile or row, in viewport coordinates as
 * getBoundingClientRect gives them.
 */
type OpenFriend = (user: UserCard, anchor: DOMRect) => void;

/**
 * Splits on the member type. An agent opens on the stack of this page and leaves the anchor
 * unused; for anyone else the anchor goes along to the profile opener. That opener is itself given
 * openAgentArchive.
 */
function useOpenFriend(pages: AgentPages): OpenFriend {
  const stack = usePageStack();
  const openProfile = useProfileOpener(pages.openAgentArchive);
  return ({ id, memberType }, anchor) => {
    if (memberType === 'agent') pages.openAgentArchive(stack, id);
    else void openProfile({ userId: id, isAgent: false, anchor });
  };
}

interface FriendProps {
  user: UserCard;
  onOpen: OpenFriend;
}

function ShelfItem({ user, onOpen }: FriendProps) {
  // The rectangle is measured inside the handler, because React clears currentTarget once the
  // handler has returned.
  return (
    <Pressable
      kind="text"
      className={styles.tile}
      aria-label={user.name}
      onClick={({ currentTarget }) => onOpen(user, currentTarget.getBoundingClientRect())}
    >
      <FriendAvatar user={user} size={52} glyphSize={21} />
      <span className={styles.name}>{user.name}</span>
      <AgentOr user={user}>
        <span className={styles.account}>@{user.account}</span>
      </AgentOr>
    </Pressable>
  );
}

/**
 * Gives the tag for an agent and the children for anyone else. A tile passes the account as
 * children, so it shows the tag or the account but not both. A row passes none, so a person gets
 * nothing beside the name, and the account has a line of its own there.
 */
function AgentOr({ user, children }: { user: UserCard; children?: ReactNode }) {
  return user.memberType === 'agent' ? <KelvoTag label="Agent" /> : children;
}

function FriendRow({ user, onOpen }: FriendProps) {
  return (
    <KelvoPressableRow
      aria-label={user.name}
      onClick={({ currentTarget }) => onOpen(user, currentTarget.getBoundingClientRect())}
    >
      <span className={`${styles.row} ${styles.friend}`}>
        <FriendAvatar user={user} size={32} glyphSize={13} />
        <span className={styles.texts}>
          <span className={styles.title}>
            <span className={styles.name}>{user.name}</span>
            <AgentOr user={user} />
          </span>
          <span className={styles.about}>@{user.account}</span>
        </span>
        <span className={styles.chevron}>
          <KelvoLineIcon kind="chevRight" size={18} strokeWidth={1.6} />
        </span>
      </span>
    </KelvoPressableRow>
  );
}

function FriendAvatar({
  user: { id, name, avatar, memberType },
  ...look
}: { user: UserCard } & AvatarLook) {
  // The sizes in `look` pass through untouched; only the member type is turned into a yes or no.
  return <PersonAvatar person={{ id, name, avatar, isAgent: memberType === 'agent' }} {...look} />;
}
