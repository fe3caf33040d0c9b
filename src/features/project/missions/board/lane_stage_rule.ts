import type { ProjectLaneRows } from '../../../../data/projects/lanes/lane_state';
import type { ProjectMissionLaneHeld } from '../../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { ofStatus, type ProjectTaskCounts } from '../../../../protocol/project_task_counts';

/** The tasks of a lane that are equally far, as they are to be seen. */
export interface LaneStage {
  readonly tasks: readonly ProjectTaskView[];
  /** Of all of them, loaded or not. */
  readonly count: number;
  /** Held tasks that are known only from the head of the mission. */
  readonly held: readonly ProjectMissionLaneHeld[];
  /** Held tasks of which nothing is known but their number. */
  readonly heldMore: number;
}

interface LaneHolds {
  readonly held: readonly ProjectMissionLaneHeld[];
  readonly counts: ProjectTaskCounts;
}

/** So many tasks stand there until the member wants to see all. */
export function shownAtFirst(status: string): number {
  return status === 'done' ? 1 : 2;
}

export function stageOf(
  status: string,
  {
    rows = [],
    counts,
    hidden,
    mission,
  }: {
    rows?: ProjectLaneRows['rows'];
    counts: ProjectTaskCounts;
    /** Tasks that stand elsewhere, and do not count here. */
    hidden: ReadonlySet<string>;
    mission: LaneHolds | undefined;
  },
): LaneStage {
  const isDone = status === 'done';
  const visible = rows.filter(({ taskId }) => !hidden.has(taskId));
  const isHeld = ({ hold }: ProjectTaskView) => hold.held !== undefined;
  const known = new Set(rows.map(({ taskId }) => taskId));
  const holds = isDone ? mission : undefined;
  return {
    // What keeps others waiting comes first.
    tasks: isDone
      ? [...visible.filter(isHeld), ...visible.filter((task) => !isHeld(task))]
      : visible,
    count: Math.max(visible.length, ofStatus(counts, status) - (rows.length - visible.length)),
    held: holds ? holds.held.filter(({ taskId }) => !known.has(taskId)) : [],
    heldMore: holds ? Math.max(0, holds.counts.held - holds.held.length) : 0,
  };
}

/** How many tasks of a stage are out of sight while it is folded. */
export function foldedCount(status: string, { tasks, count, held, heldMore }: LaneStage): number {
  const shown = Math.min(tasks.length, shownAtFirst(status));
  return Math.max(0, count - shown - held.length - heldMore);
}
