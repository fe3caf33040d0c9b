import type { ReactNode } from 'react';
import { useValue } from '../../core/use_value';
import { useMotionReduce } from '../../motion/motion_scope';
import { useProfileCard } from './profile_card_context';
import styles from './swap_in.module.css';

/** A text of the card that a new remark has changed comes in gently; at any other time it is just there. */
export function SwapIn({ children }: { children: ReactNode }) {
  const animate = useValue(useProfileCard().justRenamed);
  const reduce = useMotionReduce();
  return (
    <span className={styles.text} data-new={animate || undefined} data-reduce={reduce || undefined}>
      {children}
    </span>
  );
}
