import type { ReactNode } from 'react';
import type { ValueListenable, ValueNotifier } from '../../core/notifier';
import { useRead } from '../../core/use_value';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { Pressable } from '../../motion/pressable';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import styles from './project_swipe_row.module.css';
import { SwipeReveal } from './swipe_reveal';
import { UnseenAction } from './unseen_action';

/** A row that can be taken out of its list: a swipe to the left shows the button for it. */
export function ProjectSwipeRow({
  id,
  label,
  spoken,
  busySpoken = spoken,
  openRow,
  busyRows,
  onAction,
  children,
  'data-testid': testId,
}: {
  id: string;
  label: string;
  /** What the button says to screen readers, which have it without a swipe, and what while it works. */
  spoken: string;
  busySpoken?: string;
  /** The open row, and those whose action is at work: shared by all rows of the list, which keeps the latter. */
  openRow: ValueNotifier<string | undefined>;
  busyRows: ValueListenable<ReadonlySet<string>>;
  onAction: () => void;
  children: ReactNode;
  'data-testid'?: string;
}) {
  const busy = useRead(busyRows, (busyRows) => busyRows.value.has(id));
  const isOpen = useRead(openRow, (openRow) => openRow.value === id);
  const spins = useBusyGrace(busy);
  const act = () => {
    if (!busyRows.value.has(id)) onAction();
  };
  return (
    <div className={styles.row}>
      <SwipeReveal
        rowKey={id}
        openSwipe={openRow}
        width={88}
        beyond={0}
        locked={busy}
        actions={() => (
          <Pressable
            kind="chrome"
            className={styles.action}
            aria-label={spins ? busySpoken : spoken}
            data-testid={testId}
            onClick={act}
          >
            <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={18} />}>
              {label}
            </BusyLabel>
          </Pressable>
        )}
      >
        {children}
      </SwipeReveal>
      {!isOpen && <UnseenAction onClick={act}>{spoken}</UnseenAction>}
    </div>
  );
}
