import { type ReactNode, useState } from 'react';
import { ArriveFade } from './arrive_fade';
import { useMotionReduce } from './motion_scope';
import styles from './settle_in.module.css';

/** The place of a row, from 0, among those that arrive together. */
export interface Arrival {
  readonly index: number;
  readonly count: number;
}

/** Of a row that comes by itself. */
export const alone: Arrival = { index: 0, count: 1 };

/** Lets a row rise into place when it is first shown; rows that arrive together start one after another. */
export function SettleIn({
  arrival = alone,
  className = '',
  children,
}: {
  arrival?: Arrival;
  className?: string;
  children: ReactNode;
}) {
  const reduce = useMotionReduce();
  return (
    <div
      className={`${styles.row} ${className}`}
      style={{ transitionDelay: reduce ? undefined : `${staggerOf(arrival)}ms` }}
      data-reduce={reduce || undefined}
    >
      {children}
    </div>
  );
}

/** Milliseconds that a row waits: 40 after the one before it, and never more than 100 for the last. */
export function staggerOf({ index, count }: Arrival): number {
  if (count < 2 || index < 1) return 0;
  return Math.min(40, 100 / (count - 1)) * index;
}

/**
 * Lets a row arrive if it came with a change of its list, and shows it plainly if it was there before. Only
 * what `arrival` is when the row is first shown counts.
 */
export function ArrivalGate({
  arrival,
  fade = false,
  children,
}: {
  arrival: Arrival | undefined;
  fade?: boolean;
  children: ReactNode;
}) {
  const [first] = useState(arrival);
  if (!first) return children;
  if (fade) return <ArriveFade>{children}</ArriveFade>;
  return <SettleIn arrival={first}>{children}</SettleIn>;
}
