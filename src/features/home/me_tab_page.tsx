/*
 * Shows the signed-in member from the auth store and lets them sign out through the same store.
 * The page scrolls in its own element, which the shell's signal sends back to the top. Signing out
 * runs in a fixed order: the member confirms, the button locks, the store signs out, and the
 * button opens again.
 */
import { useRef, useState } from 'react';
import type { Listenable } from '../../core/notifier';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { useMeTabTop } from '../../widgets/duo/duo_top_bar';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useTabScrollTop } from '../../widgets/tab_bar/tab_scroll_top';
import { useTabBarRoom } from '../../widgets/tab_bar/use_tab_bar_room';
import styles from './me_tab_page.module.css';

/** Who is signed in, and the way out. */
export function MeTabPage({
  scrollToTopSignal,
  pad,
}: {
  scrollToTopSignal: Listenable;
  pad: boolean;
}) {
  const { name, account } = useValue(useProvider(DataProviders.authStore));
  const top = useMeTabTop();
  const bar = useTabBarRoom(pad);
  const scroller = useRef<HTMLDivElement>(null);
  useTabScrollTop(scroller, scrollToTopSignal);
  // The bottom padding lets the last content scroll clear of the floating bar: a bar 56 high that
  // stands 20 above the foot gives 56 + 20 + 24 = 100. An empty name falls back to the account.
  return (
    <div
      ref={scroller}
      className={styles.page}
      style={{ paddingTop: top, paddingBottom: bar.height + bar.bottom + 24 }}
    >
      <h1 className={styles.name}>{name || account}</h1>
      <p className={styles.account}>@{account}</p>
      <LogoutButton />
    </div>
  );
}

function LogoutButton() {
  const auth = useProvider(DataProviders.authStore);
  const overlays = useOverlays();
  const [busy, setBusy] = useState(false);
  // The button is disabled by `busy` itself, at once; the spinner follows this derived value
  // instead.
  const spinning = useBusyGrace(busy);
  const logout = async () => {
    const agreed = await overlays.confirmDanger({
      title: '退出登录？',
      message: '退出后需重新登录才能收发消息。',
      confirmLabel: '退出',
    });
    if (!agreed) return;
    setBusy(true);
    // `finally` unlocks the button after a failure too, so that the member can try again.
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
