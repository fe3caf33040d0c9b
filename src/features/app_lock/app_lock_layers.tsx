/*
 * Lays the lock page or a plain cover over the app, depending on whether the lock is shut or the
 * app is merely covered. Seating the lock publishes these layers for the host to render. From then
 * on `locked` brings the page in, while `lockShown` keeps it mounted until it has left. Alerts
 * opened on the lock page live in a page stack of their own, above the app's.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { ProviderContainer } from '../../core/providers';
import { useProvider } from '../../core/use_provider';
import { useValue } from '../../core/use_value';
import type { AppLock } from '../../data/app_lock/app_lock';
import { appLock, appLockPlatform } from '../../data/app_lock/app_lock_providers';
import * as PlatformProviders from '../../data/platform_providers';
import { useTransitionEnd } from '../../motion/element_motion';
import { ExitHold } from '../../motion/exit_out';
import { useMotionReduce } from '../../motion/motion_scope';
import * as MotionTokens from '../../motion/motion_tokens';
import { PageStack } from '../../motion/pages/page_stack';
import { PageStackView } from '../../motion/pages/page_stack_view';
import { KelvoMark } from '../../widgets/brand/kelvo_mark';
import { OverlayHostContext } from '../../widgets/overlays/overlay_context';
import { type AppLockLayersProps, loadedAppLock } from './app_lock_host';
import styles from './app_lock_layers.module.css';
import { AppLockPage, coverMarkSize } from './app_lock_page';

/** Has the lock lie over the app from now on, whenever it must. */
export function seatAppLock(container: ProviderContainer): AppLock {
  const lock = container.get(appLock);
  // `??=` keeps the first entry, so seating the lock again changes nothing for the host.
  container.get(loadedAppLock).value ??= { lock, Layers: AppLockLayers };
  return lock;
}

/** The lock page, and the cover that hides the app from whoever sees it among others. */
function AppLockLayers({ content, back, toast, metrics }: AppLockLayersProps) {
  const lock = useProvider(appLock);
  const { locked, covered } = useValue(lock);
  const shown = useValue(lock.lockShown);
  // `locked` mounts the page and this sets `lockShown`. After unlocking, `locked` is false but
  // `lockShown` still true, which is the state in which the page fades; once it is cleared the
  // layer unmounts and the host lets input through again.
  useLayoutEffect(() => {
    if (locked) lock.lockShown.value = true;
  }, [lock, locked]);
  return (
    <OverlayHostContext value={{ toast, metrics }}>
      {(locked || shown) && <LockLayer lock={lock} content={content} back={back} />}
      {!locked && (
        <ExitHold value={covered || undefined} shape="fade" className={styles.layer}>
          {() => (
            <div className={styles.cover} data-testid="app-lock-cover">
              <KelvoMark size={coverMarkSize} />
            </div>
          )}
        </ExitHold>
      )}
    </OverlayHostContext>
  );
}

function LockLayer({
  lock,
  content,
  back,
}: { lock: AppLock } & Pick<AppLockLayersProps, 'content' | 'back'>) {
  const layer = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const { locked, covered } = useValue(lock);
  const leaving = !locked;
  // Made once per lock layer, so open alerts survive its renders.
  const [alerts] = useState(() => new PageStack(back));
  const orientation = useProvider(PlatformProviders.orientation);
  const platform = useProvider(appLockPlatform);
  useLayoutEffect(() => {
    // A field below would keep its keyboard.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }, []);
  // What this hold and the next one return serves as cleanup when the layer unmounts. While the
  // page is up, the back key sends the app to the background instead of moving through the pages
  // below.
  useLayoutEffect(() => orientation.holdPortrait(), [orientation]);
  useLayoutEffect(() => back.hold(() => void platform.moveToBack()), [back, platform]);
  // An alert still open at the unlock would otherwise stay on the page while it fades.
  useLayoutEffect(() => {
    if (leaving) alerts.popAll();
  }, [alerts, leaving]);
  useGrowBack(content, leaving && !reduce);
  useTransitionEnd(layer, leaving, () => {
    lock.lockShown.value = false;
  });
  useLayoutEffect(() => {
    // Out of sight no transition ends: the next lock would find this page, with the PIN entered.
    if (leaving && covered) lock.lockShown.value = false;
  }, [lock, leaving, covered]);
  return (
    <div
      ref={layer}
      className={styles.layer}
      data-leaving={leaving || undefined}
      data-reduce={reduce || undefined}
      inert={leaving}
    >
      <PageStackView stack={alerts} root={<AppLockPage />} />
    </div>
  );
}

/** The app comes nearer as the lock page fades. */
function useGrowBack(content: RefObject<HTMLElement | null>, growing: boolean): void {
  useLayoutEffect(() => {
    if (!growing) return;
    const growth = content.current?.animate([{ scale: 0.98 }, { scale: 1 }], {
      duration: MotionTokens.page,
      easing: MotionTokens.quint.css,
    });
    // Ends the animation early if the app is locked again meanwhile or the layer goes. Nothing is
    // left on the element, as the animation sets no fill.
    return () => growth?.cancel();
  }, [content, growing]);
}
