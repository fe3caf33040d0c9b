import { type ComponentType, type ReactNode, type RefObject, useRef } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';
import { useProvider } from '../../core/use_provider';
import { useRead, useValue } from '../../core/use_value';
import type { AppLock } from '../../data/app_lock/app_lock';
import { MotionMuteScope } from '../../motion/motion_scope';
import type { BackKey } from '../../motion/pages/page_stack';
import type { OverlayHost } from '../../widgets/overlays/overlay_context';
import styles from './app_lock_host.module.css';

/** What the lock needs of the app around it, to have alerts of its own. */
export interface AppLockSurroundings extends OverlayHost {
  readonly back: BackKey;
}

export interface AppLockLayersProps extends AppLockSurroundings {
  /** The app below. */
  readonly content: RefObject<HTMLElement | null>;
}

interface LoadedAppLock {
  readonly lock: AppLock;
  readonly Layers: ComponentType<AppLockLayersProps>;
}

/** The lock and what it lays over the app. Members without one never load them. */
export const loadedAppLock: Provider<ValueNotifier<LoadedAppLock | undefined>> = provider(
  'loadedAppLock',
  () => new ValueNotifier<LoadedAppLock | undefined>(undefined),
);

const never = new ValueNotifier(false);

/**
 * Holds the whole app, so that the lock can lie over all of it. Out of sight the app does not move, and its
 * conversations count as covered; under the lock page nothing reaches it.
 */
export function AppLockHost({
  children,
  ...surroundings
}: AppLockSurroundings & { children: ReactNode }) {
  const content = useRef<HTMLDivElement>(null);
  const loaded = useValue(useProvider(loadedAppLock));
  const lock = loaded?.lock;
  const isShut = useValue(lock?.lockShown ?? never);
  const isHidden = useRead(
    lock ?? never,
    () => !!lock && (lock.value.locked || lock.value.covered),
  );
  return (
    <div className={styles.host}>
      <div
        ref={content}
        className={styles.content}
        inert={isShut}
        data-muted={isHidden || undefined}
      >
        <MotionMuteScope mute={isHidden}>{children}</MotionMuteScope>
      </div>
      {loaded && <loaded.Layers {...surroundings} content={content} />}
    </div>
  );
}
