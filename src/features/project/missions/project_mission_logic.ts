import { formatDateTime } from '../../../core/time_stamp_util';
import type { MissionView } from '../../../protocol/mission';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { noTasks, type ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { shortTime } from '../rules/project_task_logic';

/*
 * How far missions are, how their tasks hang together and how both are told, read as
 * `ProjectMissionLogic.stats(counts)`.
 */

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

export function countText(stats: MissionStats): string {
  const { total, cancelled } = stats;
  const parts = [
    total > 0 && total === cancelled ? undefined : progressValue(stats),
    cancelled > 0 && `${cancelled} 已取消`,
  ];
  return parts.filter(Boolean).join(' · ');
}

export function progressValue({ total, done, counted, cancelled }: MissionStats): string {
  if (total < 1) return '未拆解';
  return total === cancelled ? '全部取消' : `${done}/${counted} 完成`;
}

export function progressNote({ total, cancelled, percent }: MissionStats): string {
  if (cancelled > 0) return `${cancelled} 已取消`;
  return total < 1 ? '0 个任务' : `${percent}%`;
}

export function statusText(status: string): string {
  if (status === 'completed') return '已完成';
  return status === 'cancelled' ? '已取消' : '进行中';
}

/** When a mission ended; nothing for one that goes on. */
export function statusNote(mission: MissionView): string {
  const word = endWords.get(mission.status);
  return word ? `${word} ${formatDateTime(endOf(mission))}` : '';
}

/** A mission of a list, for screen readers. */
export function rowSemantics(mission: MissionView, stats: MissionStats): string {
  const swarm = mission.swarm ? '，蜂群' : '';
  const { total, done, counted, percent } = stats;
  const progress = total < 1 ? progressValue(stats) : `已完成 ${done} / ${counted}（${percent}%）`;
  return `${mission.name}，${statusText(mission.status)}${swarm}，${progress}`;
}

export function rowMeta(mission: MissionView, { total }: MissionStats, today?: number): string {
  return `${total} 个任务 · ${rowTime(mission, today)}`;
}

function rowTime(mission: MissionView, today?: number): string {
  const word = endWords.get(mission.status);
  const at = word ? endOf(mission) : mission.updatedAt;
  return `${word ?? '更新'} ${shortTime(at, today)}`;
}

/** Where a mission came from; a conversation whose name is not known is just that. */
export function identityMeta(
  { sourceChannelId, createdAt }: MissionView,
  channelName = '会话',
): string {
  const begun = `发起 ${formatDateTime(createdAt)}`;
  return sourceChannelId ? `来自「${channelName}」 · ${begun}` : begun;
}

/** Under a mission that has ended. */
export function footText({ status, sourceChannelId }: MissionView, channelName = '会话'): string {
  if (status === 'cancelled') return 'Mission 已取消 · 已完成任务的产出保留在项目中';
  const closed = 'Mission 已关闭，新诉求请在会话中发起新 Mission';
  return sourceChannelId ? `汇报已发至 ${channelName}\n${closed}` : closed;
}

export function canCancel(
  { initiatorId }: MissionView,
  {
    myId,
    govern,
    ownsCoordinator,
  }: { myId: string | undefined; govern: boolean; ownsCoordinator: boolean },
): boolean {
  return Boolean(myId) && (initiatorId === myId || ownsCoordinator || govern);
}

/** A task among those of its mission. */
export interface MissionTreeRow {
  readonly task: ProjectTaskView;
  /** How far below its root, 2 at most. */
  readonly depth: number;
}

/** The tasks with their subtasks right behind them; what hangs on a task that is not there stands alone. */
export function treeRows(tasks: readonly ProjectTaskView[]): readonly MissionTreeRow[] {
  const ids = new Set(tasks.map(({ taskId }) => taskId));
  const isRoot = ({ parentId }: ProjectTaskView) => parentId === undefined || !ids.has(parentId);
  const rows = new Map<string, MissionTreeRow>();
  const visit = (task: ProjectTaskView, depth: number) => {
    if (rows.has(task.taskId)) return;
    rows.set(task.taskId, { task, depth: Math.min(depth, 2) });
    for (const child of tasks) if (child.parentId === task.taskId) visit(child, depth + 1);
  };
  for (const task of tasks.filter(isRoot)) visit(task, 0);
  return [...rows.values()];
}

export function treeStatus({ status, waitingInput }: ProjectTaskView, queuePos: number): string {
  switch (status) {
    case 'in_progress':
      return waitingInput ? '待输入' : '进行中';
    case 'queued':
      return queuePos < 1 ? '排队中' : `排队 · 第 ${queuePos} 位`;
    case 'done':
      return '已完成';
    case 'cancelled':
      return '已取消';
    default:
      return '待办';
  }
}

const endWords = new Map([
  ['completed', '收官'],
  ['cancelled', '取消'],
]);

function endOf({ completedAt, updatedAt }: MissionView): number {
  return completedAt ?? updatedAt;
}
