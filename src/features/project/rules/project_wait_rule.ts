/*
 * Names the tasks that a running task waits for, joined into one line, or gives undefined if it is
 * not in progress or waits for nothing.
 */
import type { ProjectTaskDepRef, ProjectTaskView } from '../../../protocol/project_task';

/*
 * Running tasks that wait for others, read as `ProjectWaitRule.lineOf(task)`.
 */

export function waitingOf({ status, waitingOn }: ProjectTaskView): readonly ProjectTaskDepRef[] {
  return status === 'in_progress' ? waitingOn : [];
}

export function lineOf(task: ProjectTaskView): string | undefined {
  const waiting = waitingOf(task);
  return waiting.length > 0 ? `在等 ${waiting.map(({ title }) => title).join('、')}` : undefined;
}
