import { useMotionReduce } from '../../motion/motion_scope';
import { KelvoLineIcon } from '../icons/line_icon';
import styles from './loaders.module.css';

/** The spinner of busy buttons, rows and pages, in the text's colour. */
export function KelvoSpinLoader({
  size,
  stillOnReduce = false,
}: {
  size: number;
  /** Stands still under reduced motion. */
  stillOnReduce?: boolean;
}) {
  const still = useMotionReduce() && stillOnReduce;
  return (
    <span className={styles.spin} data-still={still || undefined}>
      <KelvoLineIcon kind="loader" size={size} />
    </span>
  );
}
