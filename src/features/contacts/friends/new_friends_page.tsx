/*
 * Shows the friend requests that wait for an answer and lets the member accept or refuse them. The
 * repository loads the requests and signals changes; `NewFriendsList` turns them into rows that
 * keep their place, and the page draws those rows. Touches and answers go back to the list, which
 * decides when new rows may come in. Loading, failure and emptiness are shown only while there are
 * no rows.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { watchTouches } from '../../../motion/list/watch_touches';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { usePageStack } from '../../../motion/pages/page_context';
import type { PendingApprovalView } from '../../../protocol/friend';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoListIcon } from '../../../widgets/icons/list_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useReports } from '../../../widgets/overlays/use_reports';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { MoreTail } from '../../../widgets/rows/more_tail';
import { useOpenProfile } from '../../profile/open';
import { type ContactsApplyAction, ContactsApplyRow } from '../rows/contacts_apply_row';
import { AddFriendPage } from './add_friend_page';
import { NewFriendsList, type NewFriendsRow } from './new_friends_list';
import styles from './new_friends_page.module.css';

/** Who wants to be a friend, of the member or of one of their agents. */
export function NewFriendsPage() {
  const social = useProvider(DataProviders.friendSocialRepository);
  const stack = usePageStack();
  // The list listens to the repository from its constructor on and stops in `dispose()`, so it has
  // to live as long as the page and not be made anew in a render.
  const list = useOwned(() => new NewFriendsList(social));
  const reduce = useMotionReduce();
  useEffect(() => {
    // With reduced motion a withdrawn request is dropped at the next sync, instead of being marked
    // as leaving and waiting for `gone()`.
    list.animates = !reduce;
  }, [list, reduce]);
  // These can differ from `social.pending`: answered rows stay after the server has let go of
  // them, and new ones may be held back. Emptiness is therefore judged by the rows, so that
  // "没有新的申请" does not appear beside a row with its result.
  const rows = useValue(list.rows);
  const loaded = useRead(social.changes, () => social.loaded);
  const hasMore = useRead(social.changes, () => social.hasMore);
  const moreFailed = useRead(social.changes, () => social.moreFailed);
  const [load, retry] = useLoad();
  // Rows are keyed by `refId`, so one that comes in above does not make the others start anew. Of
  // the three blocks for an empty list at most one applies: `loaded` rules out the other two, and
  // `load` decides between those.
  return (
    <ContactsNavScaffold
      title="新的朋友"
      titleAlways
      trailing={
        <KelvoGlassButton
          label="添加好友"
          icon={<KelvoListIcon kind="userPlus" size={22} />}
          data-testid="new-friends-add"
          onClick={() => stack.open(MotionRoutes.push(() => <AddFriendPage />))}
        />
      }
    >
      <TouchGuard list={list}>
        {rows.map((row, i) => (
          <Row key={row.approval.refId} row={row} list={list} divided={i > 0} />
        ))}
        {rows.length > 0 && (hasMore || moreFailed) && (
          <MoreTail
            loaded={social.pending}
            failed={moreFailed}
            onMore={() => void social.more()}
            onRetry={() => social.retryMore()}
          />
        )}
        {rows.length === 0 && loaded && (
          <ContactsStateZone
            icon={<KelvoListIcon kind="userPlus" size={26} />}
            title="没有新的申请"
            top={88}
          />
        )}
        {rows.length === 0 && !loaded && load === 'failed' && (
          <ContactsStateZone
            failed
            icon={<KelvoLineIcon kind="alert" size={26} />}
            title="加载失败"
            top={88}
            onRetry={retry}
          />
        )}
        {rows.length === 0 && !loaded && load === 'running' && (
          <div className={styles.waiting}>
            <ArriveFade grace>
              <KelvoSpinLoader size={22} />
            </ArriveFade>
          </div>
        )}
      </TouchGuard>
    </ContactsNavScaffold>
  );
}

/** Reads the list anew whenever the page is opened; after a failure it comes by itself, too. */
function useLoad() {
  const social = useProvider(DataProviders.friendSocialRepository);
  const reads = useProvider(DataProviders.steadyReads);
  // Goes from running to failed and not back. A later success shows through `social.loaded` and
  // the rows, which the page looks at first, so until then the failure stays on screen during
  // further tries.
  const [load, setLoad] = useState<'running' | 'failed'>('running');
  useEffect(() => {
    // A new object for each run of the effect. It stands for this visit, and the same one must go
    // to `keepTrying` and `stopTrying` so that the clean-up ends its own tries.
    const page = {};
    // The first failure is shown at once, and the error is handed on to the repeated tries.
    social.ensureLoaded().catch((error: unknown) => {
      setLoad('failed');
      void reads.keepTrying(page, () => social.ensureLoaded(), error);
    });
    return () => reads.stopTrying(page);
  }, [social, reads]);
  // The second item is the retry for the failure block; it asks the repository directly and leaves
  // `load` as it is.
  return [load, () => social.ensureLoaded()] as const;
}

/** Tells the list while a finger is on it, also one that scrolls. */
function TouchGuard({ list, children }: { list: NewFriendsList; children: ReactNode }) {
  const rows = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!rows.current) return;
    // What `watchTouches` returns serves as the clean-up of the effect. When the touch ends,
    // setting `touched` to false also syncs the list, which lets in the requests that were held
    // back, unless an answer is still on its way.
    return watchTouches(rows.current, (touching) => {
      list.touched = touching;
    });
  }, [list]);
  return (
    <div ref={rows} className={styles.list}>
      {children}
    </div>
  );
}

/**
 * Joins one row of the list to its view. The view reports an answer or the end of its leaving, and
 * the list makes the change, so this component keeps no state of its own about the request.
 */
function Row({
  row,
  list,
  divided,
}: {
  row: NewFriendsRow;
  list: NewFriendsList;
  divided: boolean;
}) {
  const { approval, busy, outcome, fresh, leaving } = row;
  const { id, name, avatar, account } = approval.applicant;
  const openProfile = useOpenProfile();
  const reports = useReports();
  const answer = (action: ContactsApplyAction) => {
    // The list ignores an answer for a row that is busy or has its result, so a second tap does no
    // harm. After a failure it has already cleared `busy` when the report appears, and a row that
    // is still pending can be answered again.
    list.answer(row, action).catch((error) => {
      reports.failed(FailText.wordsOf(error) ?? '操作失败，请稍后重试');
    });
  };
  // A request for an agent names that agent below the applicant; one for the member shows the
  // applicant's account, if there is one. `doneText` stays undefined until there is an outcome.
  // `onGone` takes the row out of the list, where it would otherwise remain marked as leaving.
  return (
    <ContactsApplyRow
      applicant={{ id, name, avatar, isAgent: false }}
      subtitle={approval.targetAgent ? <AgentLine approval={approval} /> : account && `@${account}`}
      busy={busy}
      doneText={outcome && doneTextOf(outcome, approval)}
      fresh={fresh}
      leaving={leaving}
      divided={divided}
      onOpenProfile={(anchor) =>
        void openProfile({ userId: id, isAgent: false, anchor, source: '好友申请' })
      }
      onAnswer={answer}
      onGone={() => list.gone(approval.refId)}
    />
  );
}

/**
 * The result to show in an answered row. Approving reads "已同意" when an agent was asked for and
 * "已添加" when it was the member; a refusal reads the same for both.
 */
function doneTextOf(outcome: ContactsApplyAction, { targetAgent }: PendingApprovalView): string {
  if (outcome === 'reject') return '已拒绝';
  return targetAgent ? '已同意' : '已添加';
}

/** Which agent is asked for, and for which group. */
function AgentLine({ approval }: { approval: PendingApprovalView }) {
  const { kind, targetAgent, channelName } = approval;
  // An invitation reads as "邀请", the agent, then "进「…」" with the name of the group. Any other kind
  // reads as "申请添加" and the agent, without a group.
  const isInvite = kind === 'group_invite';
  return (
    <span className={styles.agentLine}>
      {isInvite ? '邀请' : '申请添加'}
      {targetAgent && (
        <span className={styles.agent}>
          <PersonAvatar person={{ ...targetAgent, isAgent: true }} size={20} />
          <b>{targetAgent.name}</b>
        </span>
      )}
      {isInvite && <span className={styles.group}>进「{channelName}」</span>}
    </span>
  );
}
