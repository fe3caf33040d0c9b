import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './inline_pill.module.css';

/** A small button inside a row. `busy` soon shows a spinner, and refuses taps. */
export function MeInlinePill({
  label,
  busy = false,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  busy?: boolean;
  onClick: () => void;
  'data-testid'?: string;
}) {
  const spinning = useBusyGrace(busy);
  return (
    <Pressable
      kind="object"
      className={styles.area}
      aria-busy={busy || undefined}
      data-testid={testId}
      // Not disabled: the tap would go through to the row.
      onClick={() => !busy && onClick()}
    >
      <span className={styles.pill}>
        <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={14} />}>
          {label}
        </BusyLabel>
      </span>
    </Pressable>
  );
}
