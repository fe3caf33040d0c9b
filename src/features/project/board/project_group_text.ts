import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';

/*
 * How much an assignee has to do, read as `ProjectGroupText.load(counts)`.
 */

export function load({ inProgress, queued, todo }: ProjectTaskCounts): string {
  // The spaces within a part keep it on one line.
  const parts = [
    inProgress > 0 && `进行中\u00a0${inProgress}`,
    queued > 0 && `排队\u00a0${queued}`,
    todo > 0 && `待办\u00a0${todo}`,
  ];
  return parts.filter(Boolean).join('\u00a0· ') || '无进行中任务';
}

/** Empty when none of the tasks has ended. */
export function ended({ done, cancelled }: ProjectTaskCounts): string {
  const parts = [done > 0 && `已完成 ${done}`, cancelled > 0 && `已取消 ${cancelled}`];
  return parts.filter(Boolean).join(' · ');
}

export function alerts(count: number): string {
  return `${count} 项异常`;
}
