import styles from './tag.module.css';

/** A short label in a pill. `inverted` is for coloured, selected backgrounds. */
export function KelvoTag({
  label,
  size = 'regular',
  look = 'neutral',
}: {
  label: string;
  size?: 'small' | 'regular' | 'large';
  look?: 'neutral' | 'accent' | 'inverted';
}) {
  return <span className={`${styles.tag} ${styles[size]} ${styles[look]}`}>{label}</span>;
}
