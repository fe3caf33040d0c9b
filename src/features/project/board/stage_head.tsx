/*
 * Draws the heading of one stage, with its status icon, label and count.
 */
import { ProjectStatusIcon } from '../marks/project_event_icon';
import styles from './stage_head.module.css';

/**
 * `useCreatedTask` passes this to `slot.reveal` with the row of a new task.
 */
export const stageHeadHeight = 44;

/** Names a stage of a board and counts its tasks. */
export function StageHead({
  id,
  status,
  label,
  count,
}: {
  id: string;
  status: string;
  label: string;
  count: number;
}) {
  // The heading is read out as one phrase, such as "待办 3".
  return (
    <h3 className={styles.head} aria-label={`${label} ${count}`} data-row={id}>
      <ProjectStatusIcon status={status} size={16} />
      <span className={styles.label}>{label}</span>
      <span className={styles.count}>{count}</span>
    </h3>
  );
}
