/*
 * Shows a centred message in place of a list, with a retry button only when `onRetry` is given.
 * The button keeps its own running state: a click starts one run, and it takes the next only after
 * that promise has settled, whether it was fulfilled or rejected.
 */
import { type ReactNode, useState } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { ArriveFade } from '../../motion/arrive_fade';
import { useBusyGrace } from '../../motion/busy_grace';
import { KelvoPillButton } from '../controls/pill_button';
import styles from './contacts_state_zone.module.css';

/** What a list shows in place of its rows: there are none, or they could not be loaded. */
export function ContactsStateZone({
  icon,
  title,
  text,
  failed = false,
  top,
  action = '重试',
  busyAction = action,
  onRetry,
  'data-testid': testId,
  retryTestId,
}: {
  icon?: ReactNode;
  title: string;
  text?: string;
  /**
   * Makes the zone an `alert` instead of a `status` and marks the icon; it does not bring the
   * button.
   */
  failed?: boolean;
  /** The room above it. */
  top: number;
  /** What its button says, and what while it works. */
  action?: string;
  /**
   * Without it the label stays the same during a run.
   */
  busyAction?: string;
  /** When it fails, the zone just stays. */
  onRetry?: () => Promise<unknown>;
  'data-testid'?: string;
  retryTestId?: string;
}) {
  return (
    <ArriveFade>
      <div
        className={styles.zone}
        style={{ paddingTop: top }}
        role={failed ? 'alert' : 'status'}
        data-testid={testId}
      >
        {icon && (
          <span className={styles.icon} data-failed={failed || undefined}>
            {icon}
          </span>
        )}
        <div className={styles.title}>{title}</div>
        {text && <div className={styles.text}>{text}</div>}
        {onRetry && (
          <Retry label={action} busyLabel={busyAction} onRetry={onRetry} testId={retryTestId} />
        )}
      </div>
    </ArriveFade>
  );
}

function Retry({
  label,
  busyLabel,
  onRetry,
  testId,
}: {
  label: string;
  busyLabel: string;
  onRetry: () => Promise<unknown>;
  testId?: string;
}) {
  const [running, setRunning] = useState(false);
  const busy = useBusyGrace(running);
  const isShown = useIsShown();
  const retry = async () => {
    // Tests `running` and not `busy`, which only sets the button's label and look.
    if (running) return;
    setRunning(true);
    // A rejection is swallowed here, or the line below would be skipped and the button would stay
    // locked.
    await onRetry().catch(() => {});
    // Asked after the wait, because the zone may have gone while the run lasted.
    if (isShown()) setRunning(false);
  };
  return (
    <div className={styles.retry}>
      <KelvoPillButton
        label={busy ? busyLabel : label}
        busy={busy}
        data-testid={testId}
        onClick={() => void retry()}
      />
    </div>
  );
}
