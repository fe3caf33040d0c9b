import { ArriveFade } from '../../motion/arrive_fade';
import { ExitHold } from '../../motion/exit_out';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import styles from './agent_busy_veil.module.css';

/** Darkens an avatar while another one is uploaded. It lies in the avatar's frame, which it leaves to the taps. */
export function AgentBusyVeil({
  busy,
  radius,
  spinnerSize,
  label,
}: {
  busy: boolean;
  radius: number;
  spinnerSize: number;
  /** What a screen reader says. */
  label?: string;
}) {
  return (
    <ExitHold value={busy || undefined} shape="fade" className={styles.place}>
      {() => (
        <ArriveFade>
          <span className={styles.veil} style={{ borderRadius: radius }} role="status">
            <KelvoSpinLoader size={spinnerSize} stillOnReduce />
            {label && <span className={styles.label}>{label}</span>}
          </span>
        </ArriveFade>
      )}
    </ExitHold>
  );
}
