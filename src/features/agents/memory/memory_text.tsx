import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import styles from './memory_text.module.css';

/** Something an agent has set down, in full. */
export function MemoryText({
  icon,
  tint,
  text,
  label,
  details,
  time,
}: {
  icon: KelvoLineIconKind;
  /** The colour of the icon's tile, which is a grey disc without one. */
  tint?: string;
  text: string;
  /** Its kind. */
  label: string;
  details?: string;
  /** At the end of the row. */
  time?: { readonly short: string; readonly full: string };
}) {
  return (
    <div className={styles.row}>
      <span className={styles.tile} style={{ background: tint }} data-tinted={!!tint || undefined}>
        <KelvoLineIcon kind={icon} size={16} />
      </span>
      <div className={styles.texts}>
        <div className={styles.text}>{text}</div>
        <div className={styles.line}>
          <b>{label}</b>
          {label && details && ' · '}
          {details}
        </div>
      </div>
      {time && (
        <time className={styles.time} title={time.full}>
          {time.short}
        </time>
      )}
    </div>
  );
}
