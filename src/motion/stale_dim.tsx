import type { ReactNode } from 'react';
import { useMotionMute } from './motion_scope';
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
  const still = useMotionMute();
  return (
    <div
      className={`${styles.content} ${className}`}
      data-stale={stale || undefined}
      data-still={still || undefined}
    >
      {children}
    </div>
  );
}
