import type { ReactNode } from 'react';
import { Pressable } from '../../motion/pressable';
import styles from './sheet.module.css';

/** One action of a sheet that offers a short list of them; `compact` in a popover. */
export function KelvoSheetItem({
  icon,
  label,
  compact = false,
  onClick,
  'data-testid': testId,
}: {
  icon: ReactNode;
  label: string;
  compact?: boolean;
  onClick: () => void;
  'data-testid'?: string;
}) {
  return (
    <Pressable
      kind="chrome"
      className={styles.item}
      data-compact={compact || undefined}
      data-testid={testId}
      onClick={onClick}
    >
      <span className={styles.itemIcon}>{icon}</span>
      <span className={styles.itemLabel}>{label}</span>
    </Pressable>
  );
}
