import type { ReactNode } from 'react';
import { Pressable } from '../../motion/pressable';
import styles from './action_tile.module.css';

/** One thing to do with somebody, in one tap. The class around it may set `--tile`, its colour. */
export function ActionTile({
  icon,
  label,
  done = false,
  testId,
  onClick,
}: {
  icon: ReactNode;
  label: string;
  done?: boolean;
  testId?: string;
  onClick?: () => void;
}) {
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.tile}
      data-done={done || undefined}
      data-testid={testId}
      onClick={onClick}
    >
      <span className={styles.icon}>{icon}</span>
      {label}
    </Pressable>
  );
}
