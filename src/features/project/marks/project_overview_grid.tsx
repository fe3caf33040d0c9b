/*
 * Lays out labelled figures: a section that is named for screen readers, and the cells that
 * callers put into it as children.
 */
import type { ReactNode } from 'react';
import styles from './project_overview_grid.module.css';

/** A card of figures, two in a row. */
export function ProjectOverviewGrid({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className={styles.grid} aria-label={label}>
      {children}
    </section>
  );
}

export function ProjectOverviewCell({
  label,
  value,
  note,
  testId,
}: {
  label: string;
  value: ReactNode;
  note?: ReactNode;
  testId?: string;
}) {
  // The value is drawn even when it is 0. Without a note the cell has just two lines.
  return (
    <div className={styles.cell} data-testid={testId}>
      <div className={styles.small}>{label}</div>
      <div className={styles.value}>{value}</div>
      {note && <div className={styles.small}>{note}</div>}
    </div>
  );
}
