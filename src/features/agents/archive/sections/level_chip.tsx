import styles from './level_chip.module.css';

/** A small word about a skill or a job. */
export function LevelChip({
  text,
  look = 'neutral',
}: {
  text: string;
  look?: 'neutral' | 'warm' | 'muted';
}) {
  return (
    <span className={styles.chip} data-look={look}>
      {text}
    </span>
  );
}
