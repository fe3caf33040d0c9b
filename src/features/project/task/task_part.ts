import type { ProjectTaskView } from '../../../protocol/project_task';
import type { TaskActions } from './act/use_task_actions';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** What each part of a task's page is given; the task itself is `useValue(controller.snapshot)?.task`. */
export interface TaskPartProps {
  readonly controller: ProjectTaskDetailController;
}

/** What the places of the page's own sections share. */
export interface TaskPlaceProps extends TaskPartProps {
  readonly task: ProjectTaskView;
  readonly actions: TaskActions;
  /** Opens another task of the project. */
  readonly onOpen: (taskId: string) => void;
}
