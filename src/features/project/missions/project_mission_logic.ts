import { noTasks, type ProjectTaskCounts } from '../../../protocol/project_task_counts';

/** How far a mission is, as numbers and in words. */

export interface MissionStats {
  readonly total: number;
  readonly done: number;
  readonly cancelled: number;
  /** What `done` is measured by: cancelled tasks don't count. At least 1. */
  readonly counted: number;
  /** Rounded, and not limited: the counts may not fit together. */
  readonly percent: number;
  /** From 0 to 1. */
  readonly fraction: number;
}

export function stats(counts: ProjectTaskCounts = noTasks): MissionStats {
  const { todo, queued, inProgress, done, cancelled } = counts;
  return statsOf({ total: todo + queued + inProgress + done + cancelled, done, cancelled });
}

export function statsOf({
  total,
  done,
  cancelled,
}: Pick<MissionStats, 'total' | 'done' | 'cancelled'>): MissionStats {
  const counted = Math.max(1, total - cancelled);
  const part = done / counted;
  return {
    total,
    done,
    cancelled,
    counted,
    percent: Math.round(part * 100),
    fraction: Math.max(0, Math.min(1, part)),
  };
}

export function countText({ done, counted, cancelled }: MissionStats): string {
  const text = `${done}/${counted} 完成`;
  return cancelled < 1 ? text : `${text} · ${cancelled} 已取消`;
}
