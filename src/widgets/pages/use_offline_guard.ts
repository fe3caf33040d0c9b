import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { useReports } from '../overlays/use_reports';

/**
 * Asked before something that changes data on the server. While the live link is down the answer is true: the member
 * has been told, and the action must not start.
 */
export function useOfflineGuard(): () => boolean {
  const { state } = useProvider(DataProviders.wsConnectionManager);
  const reports = useReports();
  return () => {
    if (state.value === 'connected') return false;
    reports.failed('网络未连接，请稍后重试');
    return true;
  };
}
