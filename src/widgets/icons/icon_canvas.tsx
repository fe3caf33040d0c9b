import type { ReactNode } from 'react';
import styles from './icon_canvas.module.css';

/**
 * The square that an icon is drawn in: a 24 × 24 grid, strokes with round ends in the text's colour.
 * Icons say nothing to screen readers; the control around them carries the name.
 */
export function IconCanvas({
  size,
  strokeWidth,
  children,
}: {
  size: number;
  /** In grid units, so that it grows with the icon. */
  strokeWidth: number;
  children: ReactNode;
}) {
  return (
    <svg
      className={styles.canvas}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      strokeWidth={strokeWidth}
      aria-hidden="true"
    >
      {children}
    </svg>
  );
}
