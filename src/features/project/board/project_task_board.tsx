/*
 * Renders the tasks as four stage columns, with the cancelled ones foldable under the last.
 * `filledStages` pairs lanes and counts per column, and the sections draw heads, cards and extra
 * rows from that. `orderOf` lists the row keys in the same sequence for `TaskRows`, so the two
 * must change together: a key that stands in the list has to be the same string as the id on the
 * rendered row.
 */
import type { ReactNode } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { laneOf, type ProjectLaneRows } from '../../../data/projects/lanes/lane_state';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { ProjectTaskCard } from '../cards/project_task_card';
import { askedOf } from '../needs_me/project_card_asks';
import { FoldButton } from './fold_button';
import * as ProjectBoardStage from './project_board_stage';
import styles from './project_task_board.module.css';
import { StageHead } from './stage_head';
import { keyOfTask, TaskRows, TaskSlot } from './task_rows';
import type { TaskViewProps } from './task_view';
import { useCancelledFold } from './use_cancelled_fold';
import { useCreatedTask } from './use_created_task';

/** The tasks by how far they are: one stage below the other, or side by side where there is room for four columns. */
export function ProjectTaskBoard({
  controller: { lanes, slot },
  state,
  counts,
  names: { personOf, missionTitleOf },
  onOpen,
}: TaskViewProps) {
  // Falls back to an empty id when the store has no member, so that `askedOf` gets a string either
  // way.
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  useCreatedTask(state, slot);
  const stages = ProjectBoardStage.filledStages(state, counts);
  const cancelledCount = ProjectBoardStage.cancelledCount(state, counts);
  // Looked up apart from `stages`, which has no entry for this status; undefined while the state
  // holds no such lane.
  const cancelled = laneOf(state, 'cancelled');
  const fold = useCancelledFold(lanes, state);

  const card = (lane: ProjectLaneRows, task: ProjectTaskView, withSummary = false) => {
    // `orderOf` builds its keys by the same call, so the slot's id matches its entry in the order.
    const key = keyOfTask(lane.key, task.taskId);
    return (
      <TaskSlot key={key} id={key} className={styles.card}>
        <ProjectTaskCard
          task={task}
          assignee={task.assigneeId ? personOf(task.assigneeId) : undefined}
          missionTitle={task.missionId && missionTitleOf(task.missionId)}
          withSummary={withSummary}
          ask={askedOf(task, { myId: memberId, nameOf: (id) => personOf(id).name })}
          onOpen={onOpen}
        />
      </TaskSlot>
    );
  };
  // No cursor means no further page; the result is then false, which React renders as nothing.
  const more = (lane: ProjectLaneRows, total: number) =>
    lane.cursor !== undefined && (
      <Extra id={`~more:${lane.key}`}>
        <ProjectLaneMore
          label={ProjectBoardStage.moreTextOf(lane, total)}
          busy={lane.loadingMore}
          onMore={() => lanes.pages.more(lane)}
          data-testid={`task-more-${lane.key}`}
        />
      </Extra>
    );

  return (
    <div className={styles.board}>
      <TaskRows
        order={orderOf(stages, fold.open ? cancelled : undefined)}
        placed={state.placed}
        slot={slot}
        className={styles.stages}
      >
        {stages.map(({ status, label, lane, count }) => {
          const isLast = status === 'done';
          // Looks at the loaded rows, also while the fold is closed, so a last column with nothing
          // but cancelled tasks does not pass for empty.
          const hasCancelled = isLast && (cancelled?.rows.length ?? 0) > 0;
          const isNeeded = state.query.status === undefined && !state.query.alert;
          const isEmpty = !lane?.rows.length && !hasCancelled;
          return (
            <section
              key={status}
              className={styles.stage}
              data-status={status}
              data-testid={`task-stage-${status}`}
              data-idle={(isEmpty && !isNeeded) || undefined}
            >
              <StageHead id={`~${status}`} status={status} label={label} count={count} />
              {lane?.rows.map((task, i) => card(lane, task, isLast && i === 0))}
              {lane && more(lane, count)}
              {isLast && fold.open && cancelled && (
                <>
                  {cancelled.rows.map((task) => card(cancelled, task))}
                  {cancelled.opened ? (
                    more(cancelled, cancelledCount)
                  ) : (
                    <Extra id="~cancel-loading">
                      <ProjectLaneLoadingRow label="正在载入任务…" />
                    </Extra>
                  )}
                </>
              )}
              {isLast && cancelledCount > 0 && (
                <Extra id="~fold">
                  <FoldButton
                    label={ProjectBoardStage.cancelledText(cancelledCount, fold.open)}
                    open={fold.open}
                    onToggle={fold.toggle}
                    data-testid="task-cancelled-fold"
                  />
                </Extra>
              )}
            </section>
          );
        })}
      </TaskRows>
    </div>
  );
}

/** A row under the cards of a stage that is no card. */
function Extra({ id, children }: { id: string; children: ReactNode }) {
  return (
    <div className={styles.extra} data-row={id}>
      {children}
    </div>
  );
}

function orderOf(
  stages: readonly ProjectBoardStage.FilledStage[],
  cancelled: ProjectLaneRows | undefined,
): readonly string[] {
  // The more row is named after the lane, not the column: a running column filled from the alert
  // lane starts with `~in_progress` but ends with `~more:alert`.
  const keysOf = (lane: ProjectLaneRows | undefined) =>
    lane
      ? [...lane.rows.map(({ taskId }) => keyOfTask(lane.key, taskId)), `~more:${lane.key}`]
      : [];
  // The caller hands over the cancelled lane only while the fold is open; otherwise its cards are
  // not rendered and must add no keys here.
  return [
    ...stages.flatMap(({ status, lane }) => [`~${status}`, ...keysOf(lane)]),
    ...keysOf(cancelled),
    '~fold',
  ];
}
