import type { ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import type { ProjectTaskChoice } from './project_task_choice';
import type { TaskNames } from './use_task_names';

/** What each view of a project's tasks is given. */
export interface TaskViewProps {
  readonly controller: ProjectDetailController;
  readonly choice: ProjectTaskChoice;
  readonly state: ProjectLaneState;
  /** Of all tasks of the project. */
  readonly counts: ProjectTaskCounts;
  readonly names: TaskNames;
  readonly onOpen: (taskId: string) => void;
}
