import { useValue } from '../../../core/use_value';
import type { ProjectTaskAct } from '../../../data/projects/project_failure';
import { useBusyGrace } from '../../../motion/busy_grace';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** Whether what the member does to the task takes long enough to show a sign of it. */
export function useSpinning({ busy }: ProjectTaskDetailController, act: ProjectTaskAct): boolean {
  return useBusyGrace(useValue(busy) === act);
}
