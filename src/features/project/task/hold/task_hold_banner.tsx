import { TextSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectTaskHeldDown } from '../../../../protocol/project_task_hold';
import { useElapsed } from '../../clock/use_elapsed';
import * as ProjectHoldText from '../../rules/project_hold_text';
import { TaskBanner } from '../banners/task_banner';
import styles from './task_hold_banner.module.css';

export interface TaskHold {
  readonly since: number;
  readonly releaserName: string | undefined;
  /** What waits for the release. */
  readonly downstream: readonly ProjectTaskHeldDown[];
}

/** A done task that keeps the next ones from starting. */
export function TaskHoldBanner({
  hold: { since, releaserName, downstream },
  onOpen,
}: {
  hold: TaskHold;
  onOpen: (taskId: string) => void;
}) {
  const ms = useElapsed({ workedAt: since });
  return (
    <div className={styles.place}>
      <TaskBanner
        icon="pause"
        title={ProjectHoldText.bannerTitle(releaserName)}
        trailing={
          <TextSwap text={ProjectHoldText.stopped(ms)} data-testid="task-hold-banner-time" />
        }
        testId="task-hold-banner"
      >
        {downstream.length > 0 && (
          <p className={styles.downstream}>
            先不开工的：
            {downstream.map(({ taskId, title }) => (
              <Pressable
                key={taskId}
                kind="text"
                className={styles.link}
                data-testid={`task-hold-down:${taskId}`}
                onClick={() => onOpen(taskId)}
              >
                {title}
              </Pressable>
            ))}
          </p>
        )}
      </TaskBanner>
    </div>
  );
}
