import type { ReactNode } from 'react';
import styles from './group_divided.module.css';

/** Lays a hairline over the top edge of a row, from `inset` to its end. */
export function KelvoGroupDivided({
  inset = 16,
  children,
}: {
  inset?: number;
  children: ReactNode;
}) {
  return (
    <div className={styles.divided}>
      {children}
      <div className={styles.line} style={{ insetInlineStart: inset }} />
    </div>
  );
}
