import type { ReactNode } from 'react';
import styles from './stale_dim.module.css';

/** Takes no touches while its content is stale, and dims it when that lasts. */
export function StaleDim({
  stale,
  className = '',
  children,
}: {
  stale: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className={`${styles.content} ${className}`} data-stale={stale || undefined}>
      {children}
    </div>
  );
}
