import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import { useReports } from '../overlays/use_reports';
import styles from './project_lane_more.module.css';

/** Tells the member that the next page of a list did not come. */
export function useReportMoreFail(): (text?: string) => void {
  const reports = useReports();
  return (text = '没有取到更多任务，请检查网络后重试') => {
    reports.failed(text);
  };
}

/** The end of a list that has another page. */
export function ProjectLaneMore({
  label,
  failText,
  busy,
  onMore,
  'data-testid': testId,
}: {
  label: string;
  failText?: string;
  /** The page is on its way. */
  busy: boolean;
  /** Answers false when the page did not come. */
  onMore: () => Promise<boolean>;
  'data-testid'?: string;
}) {
  const reportFail = useReportMoreFail();
  const spins = useBusyGrace(busy);
  const load = async () => {
    if (!(await onMore())) reportFail(failText);
  };
  return (
    <Pressable
      kind="text"
      className={styles.more}
      disabled={busy}
      data-testid={testId}
      onClick={() => void load()}
    >
      <BusyLabel
        busy={spins}
        indicator={
          <span className={styles.spinner}>
            <KelvoSpinLoader size={14} />
          </span>
        }
      >
        {label}
      </BusyLabel>
    </Pressable>
  );
}

/** In the place of a list whose first page is on its way. */
export function ProjectLaneLoadingRow({
  label,
  'data-testid': testId,
}: {
  label: string;
  'data-testid'?: string;
}) {
  return (
    <div role="status" className={styles.loading} data-testid={testId}>
      <KelvoSpinLoader size={14} />
      {label}
    </div>
  );
}
