import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './pill_button.module.css';

/** A text button; while busy it shows a spinner, and still takes taps. */
export function KelvoPillButton({
  label,
  busy = false,
  onClick,
}: {
  label: string;
  busy?: boolean;
  onClick: () => void;
}) {
  return (
    <Pressable kind="object" className={styles.pill} onClick={onClick}>
      {busy && <KelvoSpinLoader size={16} stillOnReduce />}
      {label}
    </Pressable>
  );
}
