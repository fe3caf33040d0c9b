import type { ReactNode } from 'react';
import type { ProjectLaneRows } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../data/projects/lanes/lane_store';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import type { ProjectTaskRowEnv } from '../cards/project_row_text';
import { ProjectTaskRow } from '../cards/project_task_row';
import styles from './lane_section.module.css';
import * as ProjectBoardStage from './project_board_stage';
import { keyOfTask, TaskSlot } from './task_rows';

/** The tasks of a lane, one row each. */
export function LaneRows({
  lane,
  env,
  showAssignee,
  onOpen,
}: {
  lane: ProjectLaneRows;
  env: ProjectTaskRowEnv;
  showAssignee: boolean;
  onOpen: (taskId: string) => void;
}) {
  return lane.rows.map((task, i) => {
    const key = rowKey(task.taskId);
    return (
      <TaskSlot key={key} id={key} className={styles.row}>
        <ProjectTaskRow
          task={task}
          env={env}
          showAssignee={showAssignee}
          divided={i > 0}
          onOpen={onOpen}
        />
      </TaskSlot>
    );
  });
}

/** Offers the lane's next page, if there is one. */
export function LaneMore({
  lane,
  total,
  lanes,
}: {
  lane: ProjectLaneRows;
  total: number;
  lanes: ProjectLaneStore;
}): ReactNode {
  if (lane.cursor === undefined) return null;
  return (
    <ProjectLaneMore
      label={ProjectBoardStage.moreTextOf(lane, total)}
      busy={lane.loadingMore}
      onMore={() => lanes.pages.more(lane)}
      data-testid={`task-more-${lane.key}`}
    />
  );
}

/** A task keeps its row wherever it goes in a list. */
function rowKey(taskId: string): string {
  return keyOfTask('r', taskId);
}

export function rowKeys({ rows }: ProjectLaneRows): readonly string[] {
  return rows.map(({ taskId }) => rowKey(taskId));
}
