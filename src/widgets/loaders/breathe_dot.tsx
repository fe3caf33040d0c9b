import type { CSSProperties } from 'react';
import { keepInStep } from '../../motion/ai_clock';
import { useMotionReduce } from '../../motion/motion_scope';
import styles from './loaders.module.css';

/**
 * A dot in the text's colour with a halo that swells and fades: someone is busy. Its class may set `--ring`, a
 * border.
 */
export function KelvoBreatheDot({ size, className = '' }: { size: number; className?: string }) {
  const reduce = useMotionReduce();
  return (
    <span
      key={String(reduce)}
      ref={keepInStep}
      className={`${styles.dot} ${className}`}
      style={{ '--size': size } as CSSProperties}
      data-still={reduce || undefined}
    />
  );
}
