/*
 * Connects one organisation's pending join requests to the screen. The hook asks for the first
 * read and tells the page whether to hold back what stands below, while the component draws the
 * rows of an OrgJoinRows and listens to the same repository for the count, the tail and failures.
 * An answer goes from a row's buttons through OrgJoinRows to the repository and ends in a report
 * to the member. The two are used together, since the component itself asks just for further pages
 * or a retry.
 */
import { useEffect, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { OrgJoinRequestView } from '../../../protocol/organisation';
import { useReports } from '../../../widgets/overlays/use_reports';
import { MoreTail } from '../../../widgets/rows/more_tail';
import { useOpenProfile } from '../../profile/open';
import { type ContactsApplyAction, ContactsApplyRow } from '../rows/contacts_apply_row';
import { ContactsSectionHeader } from '../rows/contacts_section_header';
import styles from './org_join_requests.module.css';
import { type OrgJoinRow, OrgJoinRows } from './org_join_rows';

/**
 * Reads who wants to join the organisation. True while there may be somebody who is not here yet: what stands below waits
 * for them, or it would be pushed away under the finger.
 */
export function useJoinRequests(orgId: string): boolean {
  const approvals = useProvider(DataProviders.orgApprovalRepository);
  const reads = useProvider(DataProviders.steadyReads);
  const [reading, setReading] = useState(true);
  useEffect(() => {
    // A new object for each run of the effect, so that the cleanup stops the tries of its own run
    // and not those of the next.
    const owner = {};
    let isOpen = true;
    const read = async () => {
      // A try that begins after the cleanup must not load again what closePending has just closed.
      if (!isOpen) return;
      await approvals.loadPending(orgId);
      // loadPending may settle without the list being known. Throwing makes that count as a failed
      // try for readFor.
      if (!approvals.pendingKnown(orgId)) throw new Error('the requests could not be read');
    };
    void reads.readFor(owner, read).then(() => setReading(false));
    return () => {
      isOpen = false;
      reads.stopTrying(owner);
      approvals.closePending(orgId);
    };
  }, [approvals, reads, orgId]);
  // Somebody may come while the list is unknown, or while the count is above zero and no one is
  // listed. A known count of 2 with an empty list gives true; a known count of 0 gives false, so
  // the page need not wait for the read to settle.
  const mayCome = useRead(approvals.changes, () => {
    const isListed = approvals.pendingOf(orgId).length > 0;
    return !approvals.pendingKnown(orgId) || (approvals.pendingCountOf(orgId) > 0 && !isListed);
  });
  return reading && mayCome;
}

/** Who wants to join the organisation, as long as there is somebody. */
export function OrgJoinRequests({ orgId }: { orgId: string }) {
  const approvals = useProvider(DataProviders.orgApprovalRepository);
  const joins = useOwned(() => new OrgJoinRows(approvals, orgId));
  const rows = useValue(joins.rows);
  const hasMore = useRead(approvals.changes, () => approvals.pendingHasMore(orgId));
  const failed = useRead(approvals.changes, () => approvals.pendingFailed(orgId));
  const all = useRead(approvals.changes, () => approvals.pendingCountOf(orgId));
  // An accepted answer lowers the number at once, while its row is still closing: three rows with
  // one leaving count as 2.
  const left = rows.filter(({ leaving }) => !leaving).length;
  // Leaving rows are still in the list, so the section stays mounted until the last of them has
  // been reported gone.
  if (rows.length === 0) return null;
  const hasTail = hasMore || failed;
  // With more pages to come the header shows the larger number: 20 rows here and 35 in all give
  // 35. Without them the rows on screen decide.
  return (
    <section className={styles.requests} data-leaving={(left === 0 && !hasTail) || undefined}>
      <ContactsSectionHeader
        title="待审批"
        count={hasMore ? Math.max(left, all) : left}
        highlighted
      />
      {rows.map((row, i) => (
        <Row key={row.request.id} row={row} joins={joins} divided={i > 0} />
      ))}
      {hasTail && (
        <MoreTail
          loaded={rows}
          failed={failed}
          onMore={() => approvals.morePending(orgId)}
          onRetry={() => approvals.retryPending(orgId)}
        />
      )}
    </section>
  );
}

function Row({ row, joins, divided }: { row: OrgJoinRow; joins: OrgJoinRows; divided: boolean }) {
  const { request, busy, leaving } = row;
  const { id, name, avatar } = request.applicant;
  const isAgent = request.requestType === 'agent_join';
  const openProfile = useOpenProfile();
  const reports = useReports();
  const answer = async (action: ContactsApplyAction) => {
    try {
      const isDone = await joins.answer(row, action);
      // False means that OrgJoinRows ignored the tap, so there is nothing to report.
      if (isDone) reports.done(action === 'approve' ? '已同意' : '已拒绝');
    } catch (error) {
      reports.failed(FailText.wordsOf(error) ?? '操作失败，请稍后重试');
    }
  };
  return (
    <ContactsApplyRow
      applicant={{ id, name, avatar, isAgent }}
      subtitle={<RequestLine request={request} />}
      busy={busy}
      leaving={leaving}
      divided={divided}
      onOpenProfile={(anchor) => void openProfile({ userId: id, isAgent, anchor })}
      onAnswer={(action) => void answer(action)}
      onGone={() => joins.gone(request.id)}
    />
  );
}

function RequestLine({ request }: { request: OrgJoinRequestView }) {
  const { requestType, applicant, initiator, title } = request;
  const [who, what] =
    requestType === 'agent_join'
      ? [initiator?.name && `${initiator.name}提名`, title]
      : [applicant.account && `@${applicant.account}`, '申请加入'];
  return (
    <span className={styles.line}>
      {who && <span>{what ? `${who} ·` : who}</span>}
      {what && <span>{what}</span>}
    </span>
  );
}
