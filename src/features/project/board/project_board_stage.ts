import * as LaneLimits from '../../../data/projects/lanes/lane_limits';
import {
  laneOf,
  type ProjectLaneRows,
  type ProjectLaneState,
} from '../../../data/projects/lanes/lane_state';
import { ofStatus, type ProjectTaskCounts } from '../../../protocol/project_task_counts';
import * as ProjectTaskLogic from '../rules/project_task_logic';

/** The columns of a task board, in their order. Cancelled tasks stand in the last one, folded. */
export interface ProjectBoardStage {
  readonly status: 'todo' | 'queued' | 'in_progress' | 'done';
  readonly label: string;
}

export const boardStages: readonly ProjectBoardStage[] = [
  { status: 'todo', label: '待办' },
  { status: 'queued', label: '排队中' },
  { status: 'in_progress', label: '进行中' },
  { status: 'done', label: '已完成' },
];

/** One column with its tasks. */
export interface FilledStage extends ProjectBoardStage {
  readonly lane: ProjectLaneRows | undefined;
  /** Of all its tasks, loaded or not. */
  readonly count: number;
}

export function filledStages(
  state: ProjectLaneState,
  counts: ProjectTaskCounts,
): readonly FilledStage[] {
  const filter = ProjectTaskLogic.filterOf(state.query);
  return boardStages.map((stage) => {
    const { status } = stage;
    const isRunning = status === 'in_progress';
    const alerts = isRunning ? laneOf(state, 'alert') : undefined;
    return {
      ...stage,
      lane: laneOf(state, status) ?? alerts,
      count: isRunning && filter === 'alert' ? counts.alert : countOf(status, filter, counts),
    };
  });
}

export function cancelledCount(state: ProjectLaneState, counts: ProjectTaskCounts): number {
  return countOf('cancelled', ProjectTaskLogic.filterOf(state.query), counts);
}

/** What the end of a lane offers that has further pages. */
export function moreTextOf(lane: ProjectLaneRows, total: number): string {
  return moreText(LaneLimits.moreOf(lane.key, total, lane.rows.length));
}

export function moreText(count: number): string {
  return `展开更多 ${count} 条`;
}

export function cancelledText(count: number, open: boolean): string {
  return `已取消 · ${count}${open ? ' · 收起' : ''}`;
}

/** A column without the tasks that are looked for counts none. */
function countOf(
  status: string,
  filter: ProjectTaskLogic.ProjectTaskStatusFilter,
  counts: ProjectTaskCounts,
): number {
  const isShown = filter === 'all' || ProjectTaskLogic.statusOf(filter) === status;
  return isShown ? ofStatus(counts, status) : 0;
}
