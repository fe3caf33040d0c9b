import type { ReactNode } from 'react';
import { MotionMuteScope } from '../../motion/motion_scope';
import styles from './kept_view.module.css';

/** One of several views in one place. Those that are not shown stay as they are, still and out of reach. */
export function KeptView({ shown, children }: { shown: boolean; children: ReactNode }) {
  return (
    <div className={styles.view} inert={!shown} data-muted={!shown || undefined}>
      <MotionMuteScope mute={!shown}>{children}</MotionMuteScope>
    </div>
  );
}
