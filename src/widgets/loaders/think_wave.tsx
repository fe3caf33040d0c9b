import { keepInStep } from '../../motion/ai_clock';
import { useMotionReduce } from '../../motion/motion_scope';
import styles from './loaders.module.css';

/**
 * Three dots that light up one after another while an agent thinks. A class around them may set the colours
 * `--wave-rest` and `--wave-lit`.
 */
export function KelvoThinkWave() {
  const reduce = useMotionReduce();
  return (
    <span
      key={String(reduce)}
      ref={keepInStep}
      className={styles.wave}
      data-still={reduce || undefined}
    >
      <i className={styles.bead} />
      <i className={styles.bead} />
      <i className={styles.bead} />
    </span>
  );
}
