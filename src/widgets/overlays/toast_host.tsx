import type { ReactNode } from 'react';
import { useValue } from '../../core/use_value';
import { type OverlayHost, OverlayHostContext } from './overlay_context';
import styles from './toast.module.css';
import { ToastPillView } from './toast_pill';

/** Shows the toasts over `children`, which is everything but the lock screen. */
export function KelvoToastHost({
  toast,
  metrics,
  children,
}: OverlayHost & { children: ReactNode }) {
  const pill = useValue(toast.pill);
  return (
    <OverlayHostContext value={{ toast, metrics }}>
      {children}
      {/* Always there: screen readers only tell of changes in a region that they know. */}
      <div role="status" className={styles.host}>
        {pill && <ToastPillView key={pill.round} pill={pill} />}
      </div>
    </OverlayHostContext>
  );
}
