import type { ReactNode } from 'react';
import { ArriveFade } from './arrive_fade';
import styles from './busy_label.module.css';

/** A button's label, or the indicator in its place; the button keeps its size. */
export function BusyLabel({
  busy,
  indicator,
  children,
}: {
  busy: boolean;
  indicator: ReactNode;
  children: ReactNode;
}) {
  return (
    <span className={styles.stack}>
      <span className={styles.label} data-busy={busy || undefined}>
        {children}
      </span>
      {busy && <ArriveFade>{indicator}</ArriveFade>}
    </span>
  );
}
