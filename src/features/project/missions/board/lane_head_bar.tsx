/*
 * Draws the head of a lane as up to two buttons side by side: the title, which toggles the lane,
 * and for a mission its progress, which opens it. The bar keeps no state of its own, so whether
 * the arrow is turned follows from what the owner passes in, and both taps go back to the owner.
 */
import { FoldArrow } from '../../../../motion/fold';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectTaskCounts } from '../../../../protocol/project_task_counts';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ProjectProgressRing } from '../../marks/project_progress_ring';
import styles from './lane_head_bar.module.css';

/** The head of a lane, which sticks while its tasks scroll by. It folds the lane, and leads to the mission. */
export function ProjectLaneHeadBar({
  title,
  open,
  mission,
  onToggle,
}: {
  title: string;
  open: boolean;
  /** Absent over the tasks outside any. */
  mission?: { readonly counts: ProjectTaskCounts; readonly onOpen: () => void };
  onToggle: () => void;
}) {
  return (
    <div className={styles.head}>
      <h3 className={styles.title}>
        <Pressable kind="chrome" className={styles.toggle} aria-expanded={open} onClick={onToggle}>
          <span className={styles.arrow}>
            <FoldArrow open={open} turns={0.25}>
              <KelvoLineIcon kind="chevRight" size={16} />
            </FoldArrow>
          </span>
          {mission && (
            <span className={styles.flag}>
              <KelvoLineIcon kind="flag" size={16} />
            </span>
          )}
          <span className={styles.name}>{title}</span>
        </Pressable>
      </h3>
      {mission && <Progress {...mission} />}
    </div>
  );
}

function Progress({ counts, onOpen }: { counts: ProjectTaskCounts; onOpen: () => void }) {
  const { todo, queued, inProgress, done } = counts;
  const total = todo + queued + inProgress + done;
  const text = `${done}/${total}`;
  return (
    <Pressable
      kind="text"
      className={styles.progress}
      aria-label={`${text}，查看 Mission`}
      data-testid="lane-progress"
      onClick={onOpen}
    >
      <ProjectProgressRing size={18} value={total === 0 ? 0 : done / total} />
      {text}
      <span className={styles.arrow}>
        <KelvoLineIcon kind="chevRight" size={14} />
      </span>
    </Pressable>
  );
}
