import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { useIsPageShown } from '../../motion/pages/page_context';
import { useToast } from '../overlays/overlay_context';
import { useReports } from '../overlays/use_reports';

/**
 * For pages that can be left while they save: tells why it failed, and who has left by then, that it did. `what` says so,
 * as 改群名失败 does: elsewhere, the server's words alone would not say what they are about.
 */
export function useSaveFailure(what: string): (reason?: string) => void {
  const auth = useProvider(DataProviders.authStore);
  const { memberId } = auth.value;
  const toast = useToast();
  const reports = useReports();
  const isPageShown = useIsPageShown();
  return (reason = what) => {
    if (isPageShown()) reports.failed(reason);
    else if (auth.value.memberId === memberId) toast.show('alert', what, { failed: true });
  };
}
