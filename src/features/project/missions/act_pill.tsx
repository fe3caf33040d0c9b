import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { TextSwap } from '../../../motion/content_swap';
import { Pressable } from '../../../motion/pressable';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import styles from './act_pill.module.css';

/** A small button at the end of a line, as wide as the widest of its labels. */
export function ActPill({
  label,
  labels = [label],
  busy,
  onClick,
  'data-testid': testId,
}: {
  label: string;
  /** All that it may say. */
  labels?: readonly string[];
  busy: boolean;
  /** Without it, there is nothing to do now. */
  onClick: (() => void) | undefined;
  'data-testid': string;
}) {
  const spins = useBusyGrace(busy);
  return (
    <Pressable
      kind="chrome"
      className={styles.pill}
      aria-label={label}
      disabled={busy}
      data-busy={busy || undefined}
      data-testid={testId}
      onClick={onClick}
    >
      <span className={styles.label} data-hidden={spins || undefined}>
        <TextSwap text={label} />
        {labels.map((one) => (
          <i key={one} data-label={one} />
        ))}
      </span>
      {spins && (
        <ArriveFade className={styles.spinner}>
          <KelvoSpinLoader size={14} />
        </ArriveFade>
      )}
    </Pressable>
  );
}
