/*
 * Draws the two closing groups of a task: one that reopens a task that is over, and one that
 * cancels a task. Both are steered from outside: the caller passes the busy flags and the
 * callbacks, and no state is kept here. The footers say what will follow from the action, so they
 * are chosen from facts about the task and its assignee.
 */
import type { ReactNode } from 'react';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../../widgets/rows/pressable_row';
import { TaskActRow } from './task_act_row';
import styles from './task_end_sections.module.css';

export interface TaskActs {
  readonly done: boolean;
  readonly isAgent: boolean;
  readonly hasAssignee: boolean;
}

/** What can be done about a task that is over. */
export function TaskActsSection({
  acts,
  reopening,
  onReopen,
  children,
}: {
  acts: TaskActs;
  reopening: boolean;
  onReopen: () => void;
  /** The rows before the last. */
  children: ReactNode;
}) {
  return (
    <KelvoGroupSection footer={reopenNote(acts)}>
      {children}
      <TaskActRow
        icon="redo"
        label={acts.done ? '打回重做' : '重新启用任务'}
        strong
        topDivider={false}
        busy={reopening}
        data-testid="task-reopen"
        onClick={onReopen}
      />
    </KelvoGroupSection>
  );
}

/**
 * The first match wins, so the order matters: a done task gets the first text whoever worked on
 * it. A cancelled task of a person, { done: false, isAgent: false, hasAssignee: true }, falls
 * through to the third, which explains that such tasks do not queue.
 */
function reopenNote({ done, isAgent, hasAssignee }: TaskActs): string {
  if (done) return '打回后任务回到待办，重新进入负责人的队列';
  if (isAgent) return '重新启用后任务回到待办，重新进入负责人的队列';
  if (hasAssignee) return '重新启用后任务回到待办，由负责人本人标记完成（人类任务不排队）';
  return '重新启用后任务回到待办，可指派负责人后继续';
}

/** `assigneeName`: the agent that works on the task now, and will take the next one. */
export function TaskDangerSection({
  assigneeName,
  cancelling,
  onCancel,
}: {
  assigneeName: string | undefined;
  /**
   * While true, a plain status line stands in for the pressable row, so a second press cannot
   * reach `onCancel`.
   */
  cancelling: boolean;
  onCancel: (row: Element) => void;
}) {
  return (
    <KelvoGroupSection
      footer={
        assigneeName === undefined
          ? '取消后不再执行；需要时可从已取消中重新启用'
          : `取消后将自动唤醒 ${assigneeName} 在本项目队列中的下一个任务`
      }
    >
      {cancelling ? (
        <div className={styles.pending} role="status" aria-label="取消任务…，正在处理">
          <KelvoSpinLoader size={14} />
          取消任务…
        </div>
      ) : (
        <KelvoPressableRow
          data-testid="task-cancel"
          onClick={({ currentTarget }) => onCancel(currentTarget)}
        >
          <div className={styles.cancel}>取消任务…</div>
        </KelvoPressableRow>
      )}
    </KelvoGroupSection>
  );
}
