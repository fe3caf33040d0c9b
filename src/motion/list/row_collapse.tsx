import { type ReactNode, useRef } from 'react';
import { useTransitionEnd } from '../element_motion';
import { useMotionReduce } from '../motion_scope';
import styles from './row_collapse.module.css';
import { useCovered } from './use_covered';

/**
 * Grows a new row open and collapses a leaving one, so that the rows below move with it. A row that comes back
 * half-way grows again from where it is.
 */
export function RowCollapse({
  born = false,
  leaving = false,
  onGone,
  className = '',
  children,
}: {
  /** The row has just appeared. */
  born?: boolean;
  leaving?: boolean;
  onGone?: () => void;
  className?: string;
  children: ReactNode;
}) {
  const element = useRef<HTMLDivElement>(null);
  const reduce = useMotionReduce();
  const covered = useCovered(leaving);
  const collapsing = leaving && !covered;
  useTransitionEnd(element, collapsing, () => onGone?.());
  return (
    <div
      ref={element}
      className={`${styles.row} ${className}`}
      inert={leaving}
      data-born={born || undefined}
      data-leaving={collapsing || undefined}
      data-reduce={reduce || undefined}
    >
      <div className={styles.content}>{children}</div>
    </div>
  );
}
