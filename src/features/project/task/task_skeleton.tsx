import styles from './task_skeleton.module.css';

export function TaskSkeleton() {
  return (
    <DetailSkeleton
      label="正在载入任务…"
      head={[40, 90, 60]}
      cards={[
        [40, 70],
        [30, 90, 80, 50],
      ]}
    />
  );
}

/** The look of a page that is loading: its head and two sections, their lines in percent of the width. */
export function DetailSkeleton({
  label,
  head,
  cards,
}: {
  label: string;
  head: readonly number[];
  cards: readonly (readonly number[])[];
}) {
  return (
    <div className={styles.skeleton} role="status" aria-label={label}>
      <div className={styles.head}>
        <div className={styles.tile} />
        <Lines widths={head} />
      </div>
      {cards.map((widths) => (
        <div key={widths.join()} className={styles.card} data-tall={widths.length > 3 || undefined}>
          <Lines widths={widths} />
        </div>
      ))}
    </div>
  );
}

function Lines({ widths }: { widths: readonly number[] }) {
  return (
    <div className={styles.lines}>
      {[...widths.entries()].map(([place, width]) => (
        <div key={place} style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}
