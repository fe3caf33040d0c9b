import { useProvider } from '../../../core/use_provider';
import { answerOnce } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { MePasswordSheet } from './password_sheet';

/** How long the member can read that they have to sign in again. */
const readingTime = 1600;

export function useChangePassword(): () => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const isOffline = useOfflineGuard();
  const reports = useReports();
  return async () => {
    if (isOffline()) return;
    const { token, account = '' } = auth.value;
    const changed = await overlays.showSheet<boolean>((page) => (
      <MePasswordSheet
        page={page}
        changePassword={(old, fresh) =>
          // The new password opens the account once it holds.
          answerOnce(client.changePassword(old, fresh), async () => {
            await client.login(account, fresh);
            return false;
          })
        }
      />
    ));
    if (!changed) return;
    reports.done('密码已修改，请用新密码重新登录', 'check');
    setTimeout(() => {
      // The server may have ended the sign-in before, and the member begun another one.
      if (auth.value.token === token) auth.forceLogout();
    }, readingTime);
  };
}
