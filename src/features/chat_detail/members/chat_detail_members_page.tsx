import type { Listenable } from '../../../core/notifier';
import { useRead, useValue } from '../../../core/use_value';
import { NearRow, NearRows } from '../../../motion/list/near_rows';
import { FaceAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import type { ChatDetailController } from '../model/chat_detail_controller';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';
import styles from './chat_detail_members_page.module.css';

type OnMemberTap = (member: ChatDetailMemberCellVm, anchor: DOMRect) => void;

/** All members of a group. */
export function ChatDetailMembersPage({
  controller,
  onMemberTap,
}: {
  controller: ChatDetailController;
  onMemberTap: OnMemberTap;
}) {
  const members = useValue(controller.members);
  const count = useValue(controller.vm)?.memberCount ?? members.length;
  const { memberPages: pages } = controller;
  const hasMore = useRead(pages ?? never, () => pages?.nextCursor !== undefined);
  const busy = useRead(pages ?? never, () => pages?.loadingMore === true);
  return (
    <ContactsNavScaffold titleAlways title={`${count} 位成员`}>
      <NearRows>
        {members.map((member, i) => (
          <NearRow key={member.id} className={styles.place}>
            {i === 0 ? (
              <MemberRow member={member} onTap={onMemberTap} />
            ) : (
              <KelvoGroupDivided inset={68}>
                <MemberRow member={member} onTap={onMemberTap} />
              </KelvoGroupDivided>
            )}
          </NearRow>
        ))}
      </NearRows>
      {pages && hasMore && (
        <ProjectLaneMore
          label="展开更多成员"
          failText="没有取到更多成员，请检查网络后重试"
          busy={busy}
          onMore={() => pages.more()}
          data-testid="members-more"
        />
      )}
    </ContactsNavScaffold>
  );
}

const never: Listenable = { listen: () => () => {} };

function MemberRow({ member, onTap }: { member: ChatDetailMemberCellVm; onTap: OnMemberTap }) {
  const { name, account, dot, isAgent, isCreator } = member;
  return (
    <KelvoPressableRow
      onClick={({ currentTarget }) => onTap(member, currentTarget.getBoundingClientRect())}
    >
      <span className={styles.row}>
        <FaceAvatar face={member} size={40} glyphSize={17} dot={dot} dotSize={12} dotInset={-1} />
        <span className={styles.texts}>
          <span className={styles.name}>
            <span className={styles.line}>{name}</span>
            {isAgent && <KelvoTag label="Agent" />}
            {isCreator && <KelvoTag label="群主" />}
          </span>
          {account && <span className={`${styles.line} ${styles.account}`}>@{account}</span>}
        </span>
      </span>
    </KelvoPressableRow>
  );
}
