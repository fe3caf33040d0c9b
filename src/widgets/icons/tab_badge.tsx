import { useState, useSyncExternalStore } from 'react';
import type { Listenable } from '../../core/notifier';
import { onVisibility } from '../../core/on_visibility';
import { useRead } from '../../core/use_value';
import { MotionBadge } from '../../motion/motion_badge';
import { countText } from '../controls/count_text';
import styles from './tab_badge.module.css';

/**
 * The red count over a tab. It never moves while the app cannot be seen, and catches up once on return. Its class
 * places it, and may set `--ring`, the colour of a ring around it.
 */
export function KelvoTabBadge({
  changes,
  count,
  compact = false,
  className,
}: {
  /** Tells that the count may have changed. */
  changes: Listenable;
  count: () => number;
  compact?: boolean;
  className?: string;
}) {
  const latest = useRead(changes, count);
  const hidden = useSyncExternalStore(onVisibility, () => document.hidden);
  const [shown, setShown] = useState(latest);
  if (!hidden && shown !== latest) setShown(latest);
  return (
    <MotionBadge count={shown} className={className}>
      {(value) => (
        <span className={styles.badge} data-compact={compact || undefined}>
          {countText(value)}
        </span>
      )}
    </MotionBadge>
  );
}
