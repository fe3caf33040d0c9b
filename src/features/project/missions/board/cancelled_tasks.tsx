/*
 * Renders the cancelled tasks as a foldable list with the button that toggles it below. Cards and
 * loading state come from the lane with the key 'cancelled' in the shared state, and whether the
 * list is open comes from the fold hook. The count handed in labels the button and goes to the
 * paging row, so it may exceed the number of rows loaded so far.
 */
import { laneOf } from '../../../../data/projects/lanes/lane_state';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { FoldReveal } from '../../../../motion/fold';
import { ProjectLaneLoadingRow } from '../../../../widgets/rows/project_lane_more';
import { FoldButton } from '../../board/fold_button';
import { LaneMore } from '../../board/lane_section';
import * as ProjectBoardStage from '../../board/project_board_stage';
import { useCancelledFold } from '../../board/use_cancelled_fold';
import { LaneCard } from './lane_card';
import type { LaneEnv } from './lane_env';
import styles from './lane_stages.module.css';

/** The cancelled tasks outside any mission, folded until the member wants to see them. */
export function CancelledTasks({ count, env }: { count: number; env: LaneEnv }) {
  const { lanes, state } = env;
  // May be undefined, and then the button stands alone. A lane that is there but not opened yet
  // shows the loading row; once opened, the paging row takes its place.
  const lane = laneOf(state, 'cancelled');
  const fold = useCancelledFold(lanes, state);
  return (
    <>
      <FoldReveal open={fold.open} dropWhenClosed>
        {lane?.rows.map((task) => (
          <div key={task.taskId} className={styles.card}>
            <LaneCard task={task} env={env} />
          </div>
        ))}
        {lane && !lane.opened && (
          <ArriveFade grace>
            <ProjectLaneLoadingRow label="正在载入任务…" />
          </ArriveFade>
        )}
        {lane?.opened && <LaneMore lane={lane} total={count} lanes={lanes} />}
      </FoldReveal>
      <FoldButton
        label={ProjectBoardStage.cancelledText(count, fold.open)}
        open={fold.open}
        onToggle={fold.toggle}
        data-testid="lane-cancelled-fold"
      />
    </>
  );
}
