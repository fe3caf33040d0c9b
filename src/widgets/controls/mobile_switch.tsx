import { useMotionMute, useMotionReduce } from '../../motion/motion_scope';
import styles from './mobile_switch.module.css';

/** The look of a switch. The row around it takes the tap, and tells screen readers its state. */
export function MobileSwitch({ value }: { value: boolean }) {
  const reduce = useMotionReduce();
  const still = useMotionMute() || reduce;
  return (
    <span
      className={styles.track}
      data-on={value || undefined}
      data-still={still || undefined}
      aria-hidden="true"
    >
      <span className={styles.knob} />
    </span>
  );
}
