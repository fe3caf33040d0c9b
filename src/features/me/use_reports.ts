import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { useToast } from '../../widgets/overlays/overlay_context';

/** How the settings tell what came of an action. */
export function useReports() {
  const toast = useToast();
  return {
    ok: (text: string) => void toast.show('check', text),
    fail: (text: string) => void toast.show('alert', text, { failed: true }),
  };
}

/**
 * Asked before something that changes data on the server. While the live link is down the answer is true: the member
 * has been told, and the action must not start.
 */
export function useOfflineGuard(): () => boolean {
  const { state } = useProvider(DataProviders.wsConnectionManager);
  const { fail } = useReports();
  return () => {
    if (state.value === 'connected') return false;
    fail('网络未连接，请稍后重试');
    return true;
  };
}
