/*
 * Draws two lists of other tasks: those that a task depends on, and those that a running task
 * waits for. Both put the same kind of row into a counted group, with a divider above each row but
 * the first, and hand a press back to the caller. The second list can end in a row that stops the
 * waiting.
 */
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import type { TaskDep, TaskWaits } from '../task_section_data';
import * as TaskStatusLook from '../task_status_look';
import { TaskActRow } from './task_act_row';
import { TaskGroup } from './task_group';
import { TaskStatusGlyph } from './task_status_glyph';

/** The tasks that had to be done before. */
export function TaskDepsSection({
  items,
  onOpen,
}: {
  items: readonly TaskDep[];
  /**
   * Gets the whole dep and not just its id, so the caller can still tell a bare one from the
   * others.
   */
  onOpen: (dep: TaskDep) => void;
}) {
  return (
    <TaskGroup title="依赖" count={items.length} testId="task-deps">
      {items.map((dep, index) => (
        <KelvoGroupRow
          key={dep.taskId}
          data-testid={`task-dep-${dep.taskId}`}
          topDivider={index > 0}
          leading={dep.isBare ? <EmptyGlyph /> : <TaskStatusGlyph status={dep.status} />}
          title={dep.title}
          value={dep.value}
          chevron
          onClick={() => onOpen(dep)}
        />
      ))}
    </TaskGroup>
  );
}

/**
 * Takes the place of the 16 pixel status icon, so that the title of a bare dep does not move to
 * the left.
 */
const EmptyGlyph = () => <div style={{ width: 16 }} />;

/** The tasks that a running one has come to wait for. */
export function TaskWaitSection({
  waits: { items, canStop },
  stopping,
  onOpen,
  onStop,
}: {
  /**
   * `canStop` adds the last row, which is not part of the count in the heading.
   */
  waits: TaskWaits;
  stopping: boolean;
  onOpen: (taskId: string) => void;
  onStop: () => void;
}) {
  return (
    <TaskGroup title="在等" count={items.length} testId="task-wait">
      {items.map(({ taskId, title, status }, index) => (
        <KelvoGroupRow
          key={taskId}
          data-testid={`task-wait-${taskId}`}
          topDivider={index > 0}
          leading={<TaskStatusGlyph status={status} />}
          title={title}
          value={TaskStatusLook.text(status)}
          chevron
          onClick={() => onOpen(taskId)}
        />
      ))}
      {canStop && (
        <TaskActRow
          icon="circlePlay"
          label="不等了，继续做"
          busy={stopping}
          data-testid="task-stop-waiting"
          onClick={onStop}
        />
      )}
    </TaskGroup>
  );
}
