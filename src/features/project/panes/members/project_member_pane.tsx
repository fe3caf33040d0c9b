/*
 * Shows a project's members together with adding, removing, duty editing, further pages and
 * leaving. `ProjectMemberPane` chooses between failure, loading and `Members`, and all parts read
 * the same controller, so a change to its member list reaches rows and paging alike. A removed row
 * stays drawn until its collapse ends, and only then are the moving list and the swipe state told
 * to let it go. The open swipe row is shared state: the add row and taps on members close it.
 */
import { useProvider } from '../../../../core/use_provider';
import { useRead, useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import { useBusyGrace } from '../../../../motion/busy_grace';
import { useMovingRows } from '../../../../motion/list/moving_rows';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { Pressable } from '../../../../motion/pressable';
import { SkeletonSwap } from '../../../../motion/skeleton';
import type { ProjectMemberView } from '../../../../protocol/project';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';
import { ProjectSwipeRow } from '../../../../widgets/rows/project_swipe_row';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import type { ProjectPaneProps } from '../../detail/project_panes';
import { AddRow } from '../add_row';
import rows from '../pane_rows.module.css';
import { useKnownPeople } from '../use_known_people';
import { MemberRow } from './member_row';
import * as MemberText from './member_text';
import styles from './project_member_pane.module.css';
import { useAddMembers } from './use_add_members';
import { useEditDuty } from './use_edit_duty';
import { useLeaveProject } from './use_leave_project';
import { useOwnerNames } from './use_owner_names';
import { useRemoveMember } from './use_remove_member';

/** The people and agents of the project, and what each of them does there. */
export function ProjectMemberPane({ controller }: ProjectPaneProps) {
  const { members } = controller;
  const isLoaded = useRead(members, (members) => members.loaded);
  const hasFailed = useRead(members, (members) => members.error !== undefined);
  // An error fills the pane only if nothing has been loaded. Once the members are there, a failed
  // refresh leaves the rows on show.
  if (!isLoaded && hasFailed) {
    return (
      <div data-testid="pj-mb-fail">
        <ContactsStateZone
          failed
          icon={<KelvoLineIcon kind="alert" size={28} />}
          title="成员没有载入"
          text="网络或服务暂时不可用。重试不会丢失任何已有进展。"
          top={40}
          onRetry={() => members.refresh()}
        />
      </div>
    );
  }
  return (
    <SkeletonSwap
      loading={!isLoaded}
      skeleton={
        <div data-testid="pj-mb-loading">
          <ProjectLaneLoadingRow label="正在载入成员…" />
        </div>
      }
    >
      <Members controller={controller} />
    </SkeletonSwap>
  );
}

/**
 * Defined outside the component, so that `useMovingRows` gets the same function at each render.
 */
const idOf = ({ memberId }: ProjectMemberView) => memberId;

function Members({ controller }: { controller: ProjectDetailController }) {
  const { members } = controller;
  const myId = useProvider(DataProviders.authStore).value.memberId;
  // Two separate rights: `govern` brings the add row and the swipe to remove, membership alone the
  // editing of duties.
  const { govern, member: isMember } = useValue(controller.access);
  const personOf = useKnownPeople(members);
  const ownerNameOf = useOwnerNames(members);
  const items = useRead(members, (members) => members.items);
  // `shown` is drawn instead of `items`, as it also carries rows that are on their way out; `done`
  // ends that for one id.
  const { shown, done } = useMovingRows(items, idOf);
  const addMembers = useAddMembers(controller);
  const editDuty = useEditDuty(controller);
  const { remove, swipeRows } = useRemoveMember(controller);
  const { openRow, busyRows } = swipeRows;

  return (
    <>
      {govern && (
        <AddRow
          label="添加成员…"
          data-testid="pj-mb-add"
          onClick={() => {
            // Closes a row that was swiped open, so that none is still open behind the sheet.
            openRow.value = undefined;
            void addMembers();
          }}
        />
      )}
      {shown.map(({ key: id, row: member, born, leaving }, i) => {
        const { memberType, role, avatar } = member;
        const isAgent = memberType === 'agent';
        // A known person goes first, then the member record, with the id standing in for an empty
        // name. `isAgent` is spread last, so the member type decides it even for known people.
        const person = { ...(personOf(id) ?? { id, name: member.name || id, avatar }), isAgent };
        // Built ahead because it is used with and without the swipe wrapper. Under `govern` the
        // first row is divided too, since the add row stands above it; otherwise row 0 is not and
        // row 1 is.
        const row = (
          <MemberRow
            member={member}
            person={person}
            ownerName={isAgent ? ownerNameOf(id) : undefined}
            isMe={id === myId}
            divided={govern || i > 0}
            onEditDuty={
              isMember
                ? () => {
                    // A tap beside an open row only closes that.
                    if (openRow.value === undefined) void editDuty(member, person);
                    // Has to follow the check: cleared earlier, the value would be undefined for
                    // each tap, and closing a row would open the editor as well.
                    openRow.value = undefined;
                  }
                : undefined
            }
          />
        );
        // The swipe is left out for the creator and for the member's own row, whose way out is
        // `LeaveZone`. The collapse wraps both kinds, so a row of either kind can animate in and
        // out.
        return (
          <RowCollapse
            key={id}
            born={born}
            leaving={leaving}
            onGone={() => {
              // Both calls wait for the end of the collapse. `remove` leaves the row busy after a
              // success, and `swipeRows.end` is what finishes that.
              done(id);
              swipeRows.end(id);
            }}
          >
            {govern && id !== myId && role !== 'owner' ? (
              <ProjectSwipeRow
                id={id}
                label="移出"
                spoken={MemberText.removeAria(person.name)}
                openRow={openRow}
                busyRows={busyRows}
                data-testid={`pj-mb-swipe-act-${id}`}
                onAction={() => void remove(person)}
              >
                {row}
              </ProjectSwipeRow>
            ) : (
              row
            )}
          </RowCollapse>
        );
      })}
      <MoreMembers controller={controller} />
      <p className={rows.about} data-testid="pj-mb-desc">
        职责会注入这个项目的所有相关会话：每个人和数字同事都能看到全员职责，知道什么事该找谁。项目里的任何人类成员都可以编辑任何成员的职责。能看到这个项目的，是项目成员和绑定群里的所有人与数字同事。
      </p>
      <LeaveZone controller={controller} />
    </>
  );
}

/**
 * Offers the next page of members. The cursor alone decides whether there is one; the total and
 * the loaded count only feed the number in the label.
 */
function MoreMembers({ controller: { members, home } }: { controller: ProjectDetailController }) {
  const count = useRead(members, (members) => members.items.length);
  const hasMore = useRead(members, (members) => members.nextCursor !== undefined);
  const isPaging = useRead(members, (members) => members.loadingMore);
  // The total comes from the project's home, not from the member list, and counts as 0 until that
  // is there.
  const total = useValue(home)?.project.memberCount ?? 0;
  // Stands after the hooks, because React needs the same hooks to run at each render.
  if (!hasMore) return null;
  return (
    <ProjectLaneMore
      label={`展开更多 ${LaneLimits.moreOf('open', total, count)} 位`}
      failText="没有取到更多成员，请检查网络后重试"
      busy={isPaging}
      data-testid="pj-mb-more"
      onMore={() => members.more()}
    />
  );
}

/** For everybody but the creator. */
function LeaveZone({ controller }: { controller: ProjectDetailController }) {
  const me = useValue(controller.home)?.me;
  const { leave, isLeaving, hasLeft } = useLeaveProject(controller);
  const spins = useBusyGrace(isLeaving);
  // Also hidden while `home` is missing. `hasLeft` covers the time after a successful leave in
  // which `home` may still call the member one.
  if (!me?.member || me.role === 'owner' || hasLeft) return null;
  return (
    <div className={styles.leaveZone} data-testid="pj-mb-leave">
      <Pressable
        kind="chrome"
        className={styles.leave}
        aria-label="退出项目"
        data-testid="pj-mb-leave-row"
        onClick={() => void leave()}
      >
        {spins && <KelvoSpinLoader size={16} />}
        退出项目…
      </Pressable>
      <p data-testid="pj-mb-leave-desc">{MemberText.leaveMessage}</p>
    </div>
  );
}
