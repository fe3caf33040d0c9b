/*
 * Renders a mission's tasks as an indented list with a count in its head. On each render the
 * detail, the member's id and the resolved names are turned into plain row objects, and every row
 * goes to a memoised component that compares by content. Nothing here fetches: a further page is
 * asked of the controller, and its loading flag comes back as the busy state of the button.
 */
import { type CSSProperties, memo } from 'react';
import { sameValue } from '../../../../core/same_value';
import { useValue } from '../../../../core/use_value';
import { TextSwap } from '../../../../motion/content_swap';
import { ProjectQueueNote } from '../../../../widgets/cards/project_queue_note';
import * as ProjectSwarmMarks from '../../../../widgets/cards/project_swarm_marks';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';
import { PersonPicture } from '../../cards/person_picture';
import { TaskGroup } from '../../task/sections/task_group';
import type { MissionPartProps } from './mission_part';
import {
  type MissionTaskMark,
  type MissionTaskRow,
  moreTasksText,
  taskCountOf,
  taskRowsOf,
} from './mission_task_rows';
import styles from './mission_task_tree.module.css';
import { useMissionNames } from './use_mission_names';

/** The tasks that the mission was split into, each under the one that it is a part of. */
export function MissionTaskTree({ controller, detail }: MissionPartProps) {
  const names = useMissionNames(controller);
  const isLoadingMore = useValue(controller.loadingMore);
  // These objects are new on every render, so a comparison by reference would redraw the whole
  // list; sameValue as the second argument of memo is what lets an unchanged row be skipped.
  const rows = taskRowsOf({ detail, memberId: controller.memberId, names });
  // The count in the head covers tasks not loaded yet, so it may exceed the rows below. The button
  // needs both a row and a cursor; with no rows only the empty text shows.
  return (
    <TaskGroup title="任务清单" count={taskCountOf(detail)} testId="mission-tree">
      {rows.length === 0 && <p className={styles.empty}>协调者还没有拆解任务</p>}
      {rows.map((row) => (
        <TaskRow key={row.taskId} row={row} />
      ))}
      {rows.length > 0 && detail.tasksNextCursor !== undefined && (
        <ProjectLaneMore
          label={moreTasksText(detail)}
          busy={isLoadingMore}
          data-testid="mission-tree-more"
          onMore={() => controller.moreTasks()}
        />
      )}
    </TaskGroup>
  );
}

/** A memo, because every change of the mission brings all its tasks anew, and most say what they said before. */
const TaskRow = memo(function TaskRow({ row }: { row: MissionTaskRow }) {
  const { taskId, title, depth, cancelled, assignee, concurrent } = row;
  // The cast is needed because CSSProperties has no custom properties such as --depth. A false
  // flag becomes undefined further down so that React leaves data-cancelled out instead of writing
  // "false", which a selector for mere presence would match.
  return (
    <div
      className={styles.row}
      style={{ '--depth': depth } as CSSProperties}
      data-testid={`mission-task-${taskId}`}
    >
      <div className={styles.main}>
        <PersonPicture person={assignee} size={20} />
        <span className={styles.title} data-cancelled={cancelled || undefined}>
          {title}
        </span>
        <span className={styles.status} data-mark={row.mark}>
          <Mark mark={row.mark} />
          <TextSwap text={row.status} className={styles.word} />
        </span>
        <ProjectSwarmMarks.Concurrent count={concurrent} />
      </div>
      <div className={styles.notes}>
        {row.blockers && (
          <div className={styles.blockers}>
            <KelvoLineIcon kind="lock" size={12} />
            <span>依赖</span>
            <span>{row.blockers}</span>
          </div>
        )}
        {row.outcome && <div className={styles.outcome}>{row.outcome}</div>}
        <ProjectQueueNote text={row.queueReason} testId="mission-tree-queue-reason" />
      </div>
    </div>
  );
}, sameValue);

/**
 * Undefined is a regular input: a cancelled task, for one, has no entry in the table of marks and
 * so gets no icon, only its status text.
 */
function Mark({ mark }: { mark: MissionTaskMark | undefined }) {
  switch (mark) {
    case 'asksMe':
      return <KelvoLineIcon kind="circleHelp" size={12} />;
    case 'asks':
      return <KelvoLineIcon kind="clock" size={12} />;
    case 'done':
      return <KelvoLineIcon kind="check" size={12} />;
    case 'running':
    // Both share one element; data-mark is what tells them apart for the stylesheet.
    case 'queued':
      return <span className={styles.dot} data-mark={mark} />;
    case undefined:
      return null;
  }
}
