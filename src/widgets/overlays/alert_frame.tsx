import type { ReactNode } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import styles from './alert.module.css';
import { AlertButton, AlertCard, AlertError, AlertText } from './alert_parts';
import { AnimatedHeight } from './animated_height';

export interface KelvoAlertAction {
  readonly label: string;
  readonly primary?: boolean;
  readonly onClick: () => void;
}

/** The card of an alert for a screen that keeps the alert's state itself. */
export function KelvoAlertFrame({
  title,
  body,
  error,
  actions,
  sizeKey,
  children,
}: {
  title: string;
  body?: ReactNode;
  error?: string;
  actions: readonly KelvoAlertAction[];
  /** Names the face that is shown: another one fades in while the card takes its height. */
  sizeKey?: string;
  /** What stands beneath the body. */
  children?: ReactNode;
}) {
  const content = (
    <>
      <AlertText title={title} message={body} />
      {children}
      {error && <AlertError message={error} />}
      <AlertActions actions={actions} />
    </>
  );
  return (
    <AlertCard>
      {sizeKey === undefined ? (
        content
      ) : (
        <AnimatedHeight>
          <ArriveFade arrive={false} token={sizeKey}>
            {content}
          </ArriveFade>
        </AnimatedHeight>
      )}
    </AlertCard>
  );
}

/** Two stand side by side in their order while their labels fit; in a stack the primary ones come first. */
function AlertActions({ actions }: { actions: readonly KelvoAlertAction[] }) {
  if (actions.length === 0) return null;
  const primaryFirst = actions.toSorted((a, b) => Number(b.primary ?? 0) - Number(a.primary ?? 0));
  const stacked = actions.length > 2;
  return (
    <div
      className={styles.buttons}
      data-stacked={stacked || undefined}
      data-last-first={primaryFirst[0] !== actions[0] || undefined}
    >
      {(stacked ? primaryFirst : actions).map(({ label, primary, onClick }) => (
        <AlertButton
          key={label}
          label={label}
          tone={primary ? 'primary' : 'neutral'}
          onClick={onClick}
        />
      ))}
    </div>
  );
}
