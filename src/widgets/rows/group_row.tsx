import type { CSSProperties, ReactNode } from 'react';
import { ArriveFade } from '../../motion/arrive_fade';
import { BusyLabel } from '../../motion/busy_label';
import { useMotionReduce } from '../../motion/motion_scope';
import { MobileSwitch } from '../controls/mobile_switch';
import { KelvoLineIcon, type KelvoLineIconKind } from '../icons/line_icon';
import { KelvoSpinLoader } from '../loaders/spin_loader';
import { KelvoGroupDivided } from './group_divided';
import styles from './group_row.module.css';
import { KelvoPressableRow } from './pressable_row';

interface LeadProps {
  title: string;
  subtitle?: string;
  /** Drawn on a tile of the colour `background`. */
  icon?: { readonly kind: KelvoLineIconKind; readonly background: string };
  /** A view of the caller's at the start of the row. */
  leading?: ReactNode;
}

interface ValueProps {
  /** At the end of the row: a text, or a view of the caller's. */
  value?: ReactNode;
  /** The value only says that there is none. */
  valueMuted?: boolean;
  /** The largest share of the row that the value takes beside a title that could be cut. */
  valueWidthFactor?: number;
  /** A long value goes on below rather than cut the title. */
  valueWraps?: boolean;
  /** Small, under the value. */
  detail?: string;
  detailDot?: boolean;
  detailLines?: number;
}

interface SwitchProps {
  /** Makes the row a switch, which its tap turns. */
  switchValue?: boolean;
  switchBusy?: boolean;
  /** The spinner takes the place of the switch instead of standing before it. */
  busyInPlace?: boolean;
}

interface GroupRowProps extends LeadProps, ValueProps, SwitchProps {
  /** Only the title, red and in the middle. */
  destructive?: boolean;
  chevron?: boolean;
  chevronGap?: number;
  /** For every row of a section but the first. */
  topDivider?: boolean;
  minHeight?: number;
  /** On wide screens: what it opens is shown beside it. */
  selected?: boolean;
  enabled?: boolean;
  onClick?: () => void;
  /** What screen readers say, where that is not just the texts. */
  'aria-label'?: string;
  'data-testid'?: string;
}

/** A row of a grouped list: what it is about at the start, what it says at the end. */
export function KelvoGroupRow({
  destructive = false,
  chevron = false,
  chevronGap = 12,
  topDivider = false,
  minHeight,
  selected = false,
  enabled = true,
  onClick,
  'aria-label': label,
  'data-testid': testId,
  ...parts
}: GroupRowProps) {
  const reduce = useMotionReduce();
  const { switchValue } = parts;
  const row = (
    <div
      className={styles.row}
      data-testid={testId}
      data-disabled={!enabled || undefined}
      data-selected={selected || undefined}
      data-reduce={reduce || undefined}
    >
      <KelvoPressableRow
        onClick={onClick}
        disabled={!enabled}
        aria-label={label}
        role={switchValue === undefined ? undefined : 'switch'}
        aria-checked={switchValue}
        aria-current={selected || undefined}
      >
        {destructive ? (
          <div className={styles.destructive}>{parts.title}</div>
        ) : (
          <div
            className={styles.content}
            data-wraps={parts.valueWraps || undefined}
            style={{ minHeight }}
          >
            <Lead {...parts} />
            <Value {...parts} />
            <Switch {...parts} />
            {chevron && (
              <div className={styles.chevron} style={{ marginInlineStart: chevronGap }}>
                <KelvoLineIcon kind="chevRight" size={18} strokeWidth={1.6} />
              </div>
            )}
          </div>
        )}
      </KelvoPressableRow>
    </div>
  );
  return topDivider ? <KelvoGroupDivided>{row}</KelvoGroupDivided> : row;
}

function Lead({ title, subtitle, icon, leading }: LeadProps) {
  return (
    <>
      {icon && (
        <div className={styles.tile} style={{ background: icon.background }}>
          <KelvoLineIcon kind={icon.kind} size={18} />
        </div>
      )}
      {leading && <div className={styles.leading}>{leading}</div>}
      <div className={styles.titles}>
        <div className={styles.title}>{title}</div>
        {subtitle && <div className={styles.subtitle}>{subtitle}</div>}
      </div>
    </>
  );
}

/** As much of the title stays whatever its value is. */
const sureTitle = 4;

function Value({
  title,
  value,
  valueMuted = false,
  valueWidthFactor = 0.55,
  valueWraps = false,
  detail,
  detailDot = false,
  detailLines = 1,
}: ValueProps & { title: string }) {
  if (value === undefined && detail === undefined) return null;
  const share = valueWraps || title.length <= sureTitle ? 1 : valueWidthFactor;
  return (
    <div className={styles.values} style={{ '--share': `${share * 100}%` } as CSSProperties}>
      <div className={styles.value} data-dimmed={valueMuted || undefined}>
        {value}
      </div>
      {detail !== undefined && (
        <div className={styles.detail}>
          {detailDot && <span className={styles.dot} />}
          <span className={styles.detailText} style={{ '--lines': detailLines } as CSSProperties}>
            {detail}
          </span>
        </div>
      )}
    </div>
  );
}

function Switch({ switchValue, switchBusy = false, busyInPlace }: SwitchProps) {
  if (switchValue === undefined) return null;
  if (busyInPlace) {
    return (
      <div className={styles.switch}>
        <BusyLabel busy={switchBusy} indicator={<KelvoSpinLoader size={14} stillOnReduce />}>
          <MobileSwitch value={switchValue} />
        </BusyLabel>
      </div>
    );
  }
  return (
    <div className={styles.switch}>
      <div className={styles.busy}>
        {switchBusy && (
          <ArriveFade>
            <KelvoSpinLoader size={14} stillOnReduce />
          </ArriveFade>
        )}
      </div>
      <MobileSwitch value={switchValue} />
    </div>
  );
}
