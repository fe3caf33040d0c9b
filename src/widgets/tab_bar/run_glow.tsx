import type { ValueListenable } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { keepInStep } from '../../motion/ai_clock';
import { MotionBadge } from '../../motion/motion_badge';
import { useMotionReduce } from '../../motion/motion_scope';
import styles from './run_glow.module.css';

/** A blue dot that breathes while something runs. Its class may set `--ring`, the colour around it. */
export function ProjectRunGlow({
  running,
  className,
}: {
  running: ValueListenable<boolean | undefined>;
  className?: string;
}) {
  const reduce = useMotionReduce();
  return (
    <MotionBadge steady count={useValue(running) ? 1 : 0} className={className}>
      {() => (
        <span
          key={String(reduce)}
          ref={keepInStep}
          className={styles.dot}
          data-still={reduce || undefined}
          data-testid="project-run-dot"
        />
      )}
    </MotionBadge>
  );
}
