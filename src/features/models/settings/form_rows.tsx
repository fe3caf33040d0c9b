/*
 * Rows from which the model settings forms are put together: one that leads on, one that switches
 * and two that fold. None of them holds state; what they show comes in as props, and a tap only
 * calls back. The parent has to pass the new value before a switch turns or a fold opens.
 */
import type { ReactNode } from 'react';
import { ContentSwap } from '../../../motion/content_swap';
import { FoldArrow, FoldReveal } from '../../../motion/fold';
import { MobileSwitch } from '../../../widgets/controls/mobile_switch';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import styles from './form_rows.module.css';

/** Leads to the page on which its value is chosen. */
export function NavRow({
  label,
  value,
  ...row
}: {
  label: string;
  value: string;
  /** The value only says that there is none. */
  valueMuted?: boolean;
  /**
   * Goes with valueMuted, the test id and onClick through the rest props to KelvoGroupRow.
   */
  enabled?: boolean;
  'data-testid': string;
  onClick: () => void;
}) {
  // The rest props are spread first, so the title, value and chevron set here win over anything of
  // the same name. The text itself is the swap key, so a new value counts as new content, while a
  // render with the same value does not.
  return (
    <KelvoGroupRow
      {...row}
      title={label}
      value={
        <ContentSwap swapKey={value} className={styles.value}>
          {value}
        </ContentSwap>
      }
      valueWraps
      chevron
      chevronGap={6}
    />
  );
}

/** A switch, with a line on when to use it. */
export function SwitchRow({
  label,
  note,
  value,
  onChange,
  'data-testid': testId,
}: {
  label: string;
  note: string;
  value: boolean;
  /**
   * Gets the opposite of the value last passed in. If the parent ignores the call, the switch
   * stays as it was.
   */
  onChange: (value: boolean) => void;
  'data-testid': string;
}) {
  // The whole row is the switch, for taps and for assistive technology alike; MobileSwitch is
  // given the value but no handler.
  return (
    <KelvoPressableRow
      role="switch"
      aria-checked={value}
      data-testid={testId}
      onClick={() => onChange(!value)}
    >
      <span className={styles.row}>
        <span className={styles.texts}>
          {label}
          <span className={styles.note}>{note}</span>
        </span>
        <MobileSwitch value={value} />
      </span>
    </KelvoPressableRow>
  );
}

/** Settings that few need, under a row that opens them. */
export function AdvancedRows({
  open,
  onToggle,
  onOpened,
  children,
}: {
  open: boolean;
  onToggle: () => void;
  /**
   * Handed to FoldReveal and not called by the tap, which calls only onToggle.
   */
  onOpened?: () => void;
  children: ReactNode;
}) {
  // The arrow and the fold follow the same open flag, as does aria-expanded, so they can't
  // disagree.
  return (
    <>
      <KelvoPressableRow aria-expanded={open} data-testid="models-advanced" onClick={onToggle}>
        <span className={styles.row}>
          <span className={styles.texts}>高级</span>
          <span className={styles.arrow}>
            <FoldArrow open={open} turns={0.25}>
              <KelvoLineIcon kind="chevRight" size={18} strokeWidth={1.6} />
            </FoldArrow>
          </span>
        </span>
      </KelvoPressableRow>
      <FoldReveal open={open} onOpened={onOpened}>
        {children}
      </FoldReveal>
    </>
  );
}

/** A row that is there only while another one calls for it. */
export function FoldingRow({ shown, children }: { shown: boolean; children: ReactNode }) {
  // Unlike AdvancedRows, this passes dropWhenClosed. The divided group sits inside the fold, so it
  // comes and goes with its row.
  return (
    <FoldReveal open={shown} dropWhenClosed>
      <KelvoGroupDivided>{children}</KelvoGroupDivided>
    </FoldReveal>
  );
}
