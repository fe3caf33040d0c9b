import { useProvider } from '../../../core/use_provider';
import { answerOnce } from '../../../data/answer_once';
import * as DataProviders from '../../../data/data_providers';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useToast } from '../../../widgets/overlays/overlay_context';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { MePasswordSheet } from './password_sheet';

/** How long the member can read that they have to sign in again. */
const readingTime = 1600;

export function useChangePassword(): () => Promise<void> {
  const auth = useProvider(DataProviders.authStore);
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const toast = useToast();
  const isOffline = useOfflineGuard();
  return async () => {
    if (isOffline()) return;
    const { token, account = '' } = auth.value;
    const changePassword = async (old: string, fresh: string) => {
      // The new password opens the account once it holds.
      await answerOnce(client.changePassword(old, fresh), async () => {
        await client.login(account, fresh);
        return false;
      });
      // The server may have ended the sign-in before it answered, and the member begun another one.
      const { loggedIn, token: current } = auth.value;
      if (loggedIn && current !== token) return;
      // Also on the login page: it doesn't say why the member is there.
      toast.show('check', '密码已修改，请用新密码重新登录');
      setTimeout(() => {
        if (auth.value.token === token) auth.forceLogout();
      }, readingTime);
    };
    await overlays.showSheet((page) => (
      <MePasswordSheet page={page} changePassword={changePassword} />
    ));
  };
}
