/*
 * Draws grey rows in the frame of a real settings group, with bar widths that repeat in a fixed
 * cycle, so that each render looks the same.
 */
import { KelvoGroupDivided } from '../rows/group_divided';
import { KelvoGroupSection } from '../rows/group_section';
import styles from './skeleton_card.module.css';

/**
 * Widths in pixels of the upper and the lower bar of a row.
 */
const widths = [
  [128, 194],
  [170, 162],
  [138, 132],
  [186, 172],
] as const;

/** Stands in for a list of settings that is still loading; goes into a `SkeletonSwap`. */
export function MeSkeletonCard({ rows }: { rows: number }) {
  return (
    <div role="status" aria-label="正在载入…">
      <KelvoGroupSection>
        {[...Array(rows).keys()].map((row) => (
          <SkeletonRow key={row} index={row} />
        ))}
      </KelvoGroupSection>
    </div>
  );
}

function SkeletonRow({ index }: { index: number }) {
  // The fifth row, index 4, begins again with 128 and 194.
  const [first, second] = widths[index % widths.length] ?? widths[0];
  const row = (
    <div className={styles.row}>
      <span className={styles.tile} />
      <span className={styles.bars}>
        <span style={{ width: first }} />
        <span style={{ width: second }} />
      </span>
    </div>
  );
  // A divider belongs between rows, so the first has none.
  return index === 0 ? row : <KelvoGroupDivided inset={0}>{row}</KelvoGroupDivided>;
}
