/*
 * Draws grey bars in the outline of an archive, a head and two groups of rows, while the real one
 * loads. It takes no props and keeps no state.
 */
import { SkeletonBreath } from '../../../motion/skeleton';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import styles from './archive_skeleton.module.css';

/**
 * Bar widths in percent, one list for each group. They serve as React keys too: widths must differ
 * within a list, and the lists must differ in length, here 4 and 3.
 */
const sections = [
  [86, 64, 92, 48],
  [86, 64, 92],
];

/** Stands in for an archive that is still loading. */
export function ArchiveSkeleton() {
  return (
    <div role="status" aria-label="加载中">
      <SkeletonBreath>
        <div className={styles.head}>
          <span className={styles.avatar} />
          <span className={styles.bar} style={{ width: 140 }} />
          <span className={styles.bar} style={{ width: 96 }} />
        </div>
        {sections.map((widths) => (
          <KelvoGroupSection key={widths.length}>
            <div className={styles.rows}>
              {widths.map((width) => (
                <span key={width} className={styles.bar} style={{ width: `${width}%` }} />
              ))}
            </div>
          </KelvoGroupSection>
        ))}
      </SkeletonBreath>
    </div>
  );
}
