/*
 * Shows the delivery summary of a task as rendered Markdown.
 */
import { KelvoMarkdownView } from '../../../../widgets/markdown/kelvo_markdown_view';
import { KelvoGroupSection } from '../../../../widgets/rows/group_section';
import styles from './task_summary_section.module.css';

/** What the assignee says was delivered. */
export function TaskSummarySection({ taskId, summary }: { taskId: string; summary: string }) {
  // The view wants a message id, so one is made from the task's: task 7 gives `task-sum-7`.
  return (
    <KelvoGroupSection title="交付总结">
      <div className={styles.text}>
        <KelvoMarkdownView messageId={`task-sum-${taskId}`} text={summary} />
      </div>
    </KelvoGroupSection>
  );
}
