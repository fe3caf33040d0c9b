import styles from './models_skeleton.module.css';

/** The rows of two cards, each with the widths of its bars in hundredths. */
const cards = [
  [
    [46, 70],
    [63, 59],
    [50, 48],
  ],
  [
    [67, 62],
    [54, 51],
  ],
] as const;

/** Stands in for the providers while they load; goes into a `SkeletonSwap`. */
export function ModelsSkeleton() {
  return (
    <div role="status" aria-label="正在载入模型厂商…">
      {cards.map((rows) => (
        <div key={rows.length} className={styles.card}>
          {rows.map(([first, second]) => (
            <div key={first} className={styles.row}>
              <span className={styles.tile} />
              <span className={styles.bars}>
                <span style={{ width: `${first}%` }} />
                <span style={{ width: `${second}%` }} />
              </span>
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}
