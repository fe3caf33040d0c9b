import { useReports } from '../../../widgets/overlays/use_reports';
import type { ArchiveOutcome } from './archive_outcome';

/** Tells the member how something went; nothing when there was nothing to do. */
export function useOutcomeToast(): (outcome: ArchiveOutcome | undefined) => void {
  const reports = useReports();
  return (outcome) => {
    if (outcome?.failed) reports.failed(outcome.message);
    else if (outcome) reports.done(outcome.message, 'check');
  };
}
