import type { ProjectTaskDownstreamView } from '../../../../protocol/project_task';
import { PersonPicture } from '../../cards/person_picture';
import type { TaskPartProps } from '../task_part';
import * as TaskStatusLook from '../task_status_look';
import { useTaskPeople } from '../use_task_people';
import * as CancelText from './cancel_text';
import styles from './downstream_list.module.css';

/** The most that are listed; of more, one line gives way to their number. */
const most = 4;

/** The tasks that wait for one that is to be cancelled. */
export function DownstreamList({
  controller,
  downstream: { items, total },
  children,
}: TaskPartProps & {
  downstream: ProjectTaskDownstreamView;
  /** How many of them belong to the task. */
  children: number;
}) {
  const { personOf } = useTaskPeople(controller);
  const listed = total > most ? items.slice(0, most - 1) : items;
  return (
    <div className={styles.list}>
      <p>{CancelText.lead(total, children)}</p>
      {listed.map(({ taskId, title, status, assigneeId }) => (
        <div key={taskId} className={styles.row} data-testid={`task-cancel-down-${taskId}`}>
          <PersonPicture person={assigneeId ? personOf(assigneeId) : undefined} size={20} />
          <span className={styles.title}>{title}</span>
          <span className={styles.status}>{TaskStatusLook.text(status)}</span>
        </div>
      ))}
      {total > listed.length && (
        <div className={styles.more}>{CancelText.more(total - listed.length)}</div>
      )}
    </div>
  );
}
