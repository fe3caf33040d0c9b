import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import styles from './submit_button.module.css';

/** The button that sends a form. `slow` shows what is going on in place of the label. */
export function SubmitButton({
  label,
  slowLabel,
  sending,
  slow,
  testId,
}: {
  label: string;
  slowLabel: string;
  sending: boolean;
  slow: boolean;
  testId?: string;
}) {
  const indicator = (
    <span className={styles.indicator}>
      <KelvoSpinLoader size={18} />
      {slowLabel}
    </span>
  );
  return (
    <Pressable
      kind="chrome"
      type="submit"
      className={styles.button}
      disabled={sending}
      data-testid={testId}
    >
      <BusyLabel busy={slow} indicator={indicator}>
        {label}
      </BusyLabel>
    </Pressable>
  );
}
