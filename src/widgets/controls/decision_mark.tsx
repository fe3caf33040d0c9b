import { countText } from './count_text';
import styles from './decision_mark.module.css';

/**
 * How many decisions wait for the member: `row` in lists, `bubble`, in words, where it stands on its own.
 * `inverted` is for selected rows.
 */
export function KelvoDecisionMark({
  count,
  size,
  inverted = false,
}: {
  count: number;
  size: 'row' | 'bubble';
  inverted?: boolean;
}) {
  const inWords = size === 'bubble';
  return (
    <span
      className={`${styles.mark} ${styles[size]}`}
      data-inverted={inverted || undefined}
      role="img"
      aria-label={decisionLabel(count)}
    >
      <KelvoDecisionQ diameter={inWords ? 14 : 12} />
      {inWords ? `${countText(count)} 件等你定` : countText(count)}
    </span>
  );
}

/** The amber disc with a question mark. */
export function KelvoDecisionQ({ diameter }: { diameter: number }) {
  const fontSize = diameter >= 18 ? 12 : diameter >= 14 ? 10 : 9;
  return (
    <span
      className={styles.disc}
      style={{ width: diameter, height: diameter, fontSize }}
      aria-hidden="true"
    >
      ?
    </span>
  );
}

/** Spoken, the count is whole. */
export function decisionLabel(count: number): string {
  return `${count} 件等你定`;
}
