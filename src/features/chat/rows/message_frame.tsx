import type { ReactNode } from 'react';
import { useRead } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import type { WindowMetrics } from '../../../platform/window_metrics';
import { KelvoTag } from '../../../widgets/controls/tag';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import styles from './message_frame.module.css';

/** Who says it, beside what is said: the member's own on the right, all else on the left. */
export function MessageFrame({
  mine = false,
  folded,
  located = false,
  avatar,
  name,
  isAgent = false,
  card = false,
  children,
}: {
  mine?: boolean;
  /** Belongs to what is above it. */
  folded: boolean;
  /** The member was brought here. */
  located?: boolean;
  avatar: ReactNode;
  /** Shown in groups. */
  name?: string;
  isAgent?: boolean;
  /** Cards are as wide as there is room; words are as wide as they are. */
  card?: boolean;
  children: ReactNode;
}) {
  const { metrics } = useOverlayHost();
  const form = useRead(metrics, (metrics) => formOf(metrics.value));
  return (
    <div
      className={styles.frame}
      data-mine={mine || undefined}
      data-folded={folded || undefined}
      data-card={card || undefined}
      data-form={form}
    >
      {located && <LocateGlow />}
      {avatar}
      <div className={styles.content}>
        {name && (
          <div className={styles.name}>
            <span>{name}</span>
            {isAgent && <KelvoTag label="Agent" size="small" />}
          </div>
        )}
        {children}
      </div>
    </div>
  );
}

/** Shows the member where they were brought to, for two seconds. */
function LocateGlow() {
  const reduce = useMotionReduce();
  return <div className={styles.glow} data-reduce={reduce || undefined} />;
}

function formOf(metrics: WindowMetrics): 'phone' | 'pad' | 'landscape' {
  const { pad, compactLandscape } = overlayFrameOf(metrics);
  if (pad) return 'pad';
  return compactLandscape ? 'landscape' : 'phone';
}
