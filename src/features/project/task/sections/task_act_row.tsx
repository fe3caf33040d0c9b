import { ArriveFade } from '../../../../motion/arrive_fade';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { KelvoGroupDivided } from '../../../../widgets/rows/group_divided';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import styles from './task_act_row.module.css';

/** The last row of a section: something that the member can do. */
export function TaskActRow({
  icon,
  label,
  busy,
  strong = false,
  topDivider = true,
  onClick,
  'data-testid': testId,
}: {
  icon: KelvoLineIconKind;
  label: string;
  busy: boolean;
  strong?: boolean;
  topDivider?: boolean;
  onClick: () => void;
  'data-testid'?: string;
}) {
  const row = (
    <KelvoPressableRow disabled={busy} data-testid={testId} onClick={onClick}>
      <div className={styles.row} data-strong={strong || undefined}>
        <KelvoLineIcon kind={icon} size={20} />
        <span className={styles.label}>{label}</span>
        <BusySlot busy={busy} size={16} />
      </div>
    </KelvoPressableRow>
  );
  return topDivider ? <KelvoGroupDivided>{row}</KelvoGroupDivided> : row;
}

/** Keeps its room while nothing runs. */
export function BusySlot({ busy, size }: { busy: boolean; size: number }) {
  return (
    <span className={styles.busy} style={{ width: size, height: size }}>
      {busy && (
        <ArriveFade>
          <KelvoSpinLoader size={size} />
        </ArriveFade>
      )}
    </span>
  );
}
