import { type ReactNode, useRef } from 'react';
import { MotionMuteScope } from '../../motion/motion_scope';
import { useUncovered } from '../../motion/pages/use_uncovered';
import styles from './kept_view.module.css';

/** One of several views in one place. Those that are not shown stay as they are, still and out of reach. */
export function KeptView({ shown, children }: { shown: boolean; children: ReactNode }) {
  const view = useRef<HTMLDivElement>(null);
  useUncovered(view, !shown);
  return (
    <div
      ref={view}
      className={styles.view}
      data-behind={!shown || undefined}
      data-muted={!shown || undefined}
    >
      <MotionMuteScope mute={!shown}>{children}</MotionMuteScope>
    </div>
  );
}
