import type { ProjectTaskReleaseResult, ProjectTaskView } from '../../../../protocol/project_task';
import { ProjectHoldReleaseButton } from '../../missions/project_hold_release_button';
import { TaskPlace } from '../task_place';
import styles from './task_release_row.module.css';

/** Releases a held task, as long as the member may do that. */
export function TaskReleaseRow({
  task: { taskId, status, hold },
  onRelease,
  onGone,
}: {
  task: ProjectTaskView;
  onRelease: () => Promise<ProjectTaskReleaseResult>;
  /** Somebody else has released it. */
  onGone: () => void;
}) {
  const canRelease = status === 'done' && hold.canRelease;
  const titleOf = (id: string) => hold.held?.downstream?.find((one) => one.taskId === id)?.title;
  return (
    <TaskPlace shows={canRelease ? taskId : undefined} steady>
      {() => (
        <>
          <ProjectHoldReleaseButton row onRelease={onRelease} titleOf={titleOf} onGone={onGone} />
          <div className={styles.line} />
        </>
      )}
    </TaskPlace>
  );
}
