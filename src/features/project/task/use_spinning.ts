import { useValue } from '../../../core/use_value';
import type { ProjectTaskAct } from '../../../data/projects/project_failure';
import { useBusyGrace } from '../../../motion/busy_grace';
import type { ProjectTaskDetailController } from './project_task_detail_controller';

/** Whether what the member does to the task takes long enough to show a sign of it, its wait for others included. */
export function useSpinning(
  { busy, following }: ProjectTaskDetailController,
  act: ProjectTaskAct,
): boolean {
  const isRunning = useValue(busy) === act;
  const isWaiting = useValue(following).includes(act);
  return useBusyGrace(isRunning || isWaiting);
}
