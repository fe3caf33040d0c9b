/*
 * Lists the open tasks as checkboxes and lets the member load further pages. All state lives in
 * `OpenTasks`: a tap calls `toggle`, the last row calls `more`, and the notifiers they change
 * render the section again. Rows follow the order of `shown`, not the order of picking.
 */
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { ProjectLaneMore } from '../../../widgets/rows/project_lane_more';
import { boardStages } from '../board/project_board_stage';
import { ProjectStatusIcon } from '../marks/project_event_icon';
import { projectPeople } from '../people/project_people';
import styles from './open_task_picks.module.css';
import type { OpenTasks } from './open_tasks';

/** The tasks that must be done before the new one. */
export function OpenTaskPicks({ tasks }: { tasks: OpenTasks }) {
  const shown = useValue(tasks.shown);
  const picked = useValue(tasks.picked);
  const hasMore = useValue(tasks.hasMore);
  const loadingMore = useValue(tasks.loadingMore);
  // This return must stay below the `useValue` calls, because React needs the same hooks in the
  // same order on every render. With no tasks the whole section, heading included, is left out.
  if (shown.length === 0) return null;
  // The footer's text depends on nothing but the number of picks, so `picked.length` is all its
  // token needs.
  return (
    <KelvoGroupSection
      title="依赖任务"
      footer={
        <ArriveFade arrive={false} token={picked.length}>
          <Help count={picked.length} />
        </ArriveFade>
      }
    >
      {shown.map((task) => (
        <TaskRow
          key={task.taskId}
          task={task}
          isPicked={picked.includes(task.taskId)}
          onClick={() => tasks.toggle(task.taskId)}
        />
      ))}
      {hasMore && (
        <ProjectLaneMore
          label="展开更多未完成任务"
          busy={loadingMore}
          data-testid="task-create-dep-more"
          onMore={() => tasks.more()}
        />
      )}
    </KelvoGroupSection>
  );
}

function Help({ count }: { count: number }) {
  // With nothing picked it explains what ticking does; with two picked it says "已选 2 项" and the
  // same condition.
  if (count === 0) return '勾选的任务全部完成后，这条任务才会开工。';
  return (
    <>
      已选 <b className={styles.count}>{count} 项</b>。它们全部完成后，这条任务才会开工。
    </>
  );
}

function TaskRow({
  task: { taskId, title, status, assigneeId },
  isPicked,
  onClick,
}: {
  task: ProjectTaskView;
  isPicked: boolean;
  onClick: () => void;
}) {
  const people = useProvider(projectPeople);
  // A status that has no board stage gives an empty label, and the line then starts at the
  // separator.
  const stage = boardStages.find((one) => one.status === status)?.label ?? '';
  // Also spoken as part of `aria-label`, after the title, so a screen reader hears the stage and
  // assignee that the row shows.
  const line = `${stage} · ${assigneeId ? people.displayName(assigneeId) : '未指派'}`;
  // A pressable has no checked state of its own, so the role and `aria-checked` carry it; the tick
  // icon is rendered whether picked or not.
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      role="checkbox"
      aria-checked={isPicked}
      aria-label={`${title}，${line}`}
      data-testid={`dep:${taskId}`}
      onClick={onClick}
    >
      <span className={styles.tick}>
        <KelvoLineIcon kind="check" size={14} />
      </span>
      <span className={styles.words}>
        <span className={styles.title}>{title}</span>
        <span className={styles.line}>
          <ProjectStatusIcon status={status} size={12} />
          <span>{line}</span>
        </span>
      </span>
    </Pressable>
  );
}
