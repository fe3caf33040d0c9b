import type { ReactNode } from 'react';
import styles from './group.module.css';

/** Specimens of one kind, side by side under a heading. `surface` is what they lie on. */
export function Group({
  title,
  surface,
  children,
}: {
  title: string;
  surface?: string;
  children: ReactNode;
}) {
  return (
    <section className={styles.group}>
      <h3>{title}</h3>
      <div
        className={styles.specimens}
        style={surface ? { background: surface, padding: 12 } : undefined}
      >
        {children}
      </div>
    </section>
  );
}
