/*
 * Signs the member out after a confirmation. From the moment they agree until the logout settles,
 * `busy` disables the button, and the spinner follows it through `useBusyGrace`.
 */
import { useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { Pressable } from '../../../motion/pressable';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import styles from './logout_button.module.css';

/** Also without a network: then only this device forgets the sign-in. */
export function LogoutButton() {
  const auth = useProvider(DataProviders.authStore);
  const overlays = useOverlays();
  const [busy, setBusy] = useState(false);
  // Kept apart from `busy`: the button is disabled by `busy` itself, while the label changes only
  // with this value.
  const spinning = useBusyGrace(busy);
  const logout = async () => {
    const agreed = await overlays.confirmDanger({
      title: '退出登录？',
      message: '退出后需重新登录才能收发消息。',
      confirmLabel: '退出',
    });
    // Nothing has been touched up to here, so declining leaves the button as it was.
    if (!agreed) return;
    setBusy(true);
    // `finally` frees the button whether the logout succeeds or fails.
    await auth.logout().finally(() => setBusy(false));
  };
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.logout}
      disabled={busy}
      onClick={() => void logout()}
    >
      <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={18} />}>
        退出登录
      </BusyLabel>
    </Pressable>
  );
}
