import { FoldArrow } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './fold_button.module.css';

/** Shows and hides the tasks that have ended. */
export function FoldButton({
  label,
  open,
  onToggle,
  'data-testid': testId,
}: {
  label: string;
  open: boolean;
  onToggle: () => void;
  'data-testid': string;
}) {
  return (
    <Pressable
      kind="text"
      className={styles.fold}
      aria-label={label}
      aria-expanded={open}
      data-testid={testId}
      onClick={onToggle}
    >
      <span className={styles.label}>
        {label.split(' · ').map((part) => (
          <span key={part}>{part}</span>
        ))}
      </span>
      <FoldArrow open={open} turns={0.5}>
        <KelvoLineIcon kind="down" size={14} />
      </FoldArrow>
    </Pressable>
  );
}
