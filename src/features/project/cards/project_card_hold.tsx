import type { ReactNode } from 'react';
import { useRead } from '../../../core/use_value';
import { ContentSwap } from '../../../motion/content_swap';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskHeld, ProjectTaskHoldRelease } from '../../../protocol/project_task_hold';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useElapsed, useReached } from '../clock/use_elapsed';
import { useWorkClock } from '../clock/use_work_clock';
import * as ProjectHoldText from '../rules/project_hold_text';
import styles from './project_card_hold.module.css';

const releaseShows = 5 * 60_000;

/** The names and the button that the line about a hold needs. */
export interface ProjectCardHold {
  /** Of the member that `releaserIdOf` names, if it is known. */
  readonly releaserName?: string;
  readonly coordinatorName?: string;
  /** For a held task that the member may release. */
  readonly releaseButton?: ReactNode;
}

/** Who is to release what the task holds or waits for, or has released it. */
export function releaserIdOf({ hold }: ProjectTaskView): string | undefined {
  const { held, holdRelease, releaseWait } = hold;
  if (held) return held.releaserId;
  return releaseWait ? releaseWait.releaserId : holdRelease?.byId;
}

/**
 * That a task will hold the next ones back once it is done, that it does, or, for some minutes, that it was released.
 */
export function ProjectCardHoldLine({
  task,
  names,
}: {
  task: ProjectTaskView;
  names: ProjectCardHold;
}) {
  const { held, holdRelease } = task.hold;
  const isReleaseOver = useReached(holdRelease && holdRelease.at + releaseShows);
  const kind = kindOf(task, isReleaseOver);
  return (
    <ContentSwap swapKey={kind}>
      {kind === 'mark' && <Mark names={names} />}
      {kind === 'held' && held && <Held held={held} names={names} />}
      {kind === 'released' && holdRelease && <Released release={holdRelease} names={names} />}
    </ContentSwap>
  );
}

function kindOf(
  { status, hold }: ProjectTaskView,
  isReleaseOver: boolean,
): 'none' | 'mark' | 'held' | 'released' {
  if (status !== 'done') {
    return hold.holdAfterDone && status !== 'cancelled' ? 'mark' : 'none';
  }
  if (hold.held) return 'held';
  return hold.holdRelease && !isReleaseOver ? 'released' : 'none';
}

function Mark({ names }: { names: ProjectCardHold }) {
  return (
    <div className={styles.line} data-testid="task-card-hold-mark" aria-hidden>
      <span className={styles.icon}>
        <KelvoLineIcon kind="pause" size={14} />
      </span>
      {ProjectHoldText.markLine(names.coordinatorName)}
    </div>
  );
}

function Held({ held, names }: { held: ProjectTaskHeld; names: ProjectCardHold }) {
  const heldMs = useElapsed({ workedAt: held.since });
  const { releaserName, releaseButton } = names;
  return (
    <div
      className={`${styles.line} ${styles.held}`}
      data-button={releaseButton ? true : undefined}
      data-testid="task-card-hold-held"
    >
      <span aria-hidden>{ProjectHoldText.heldLine(releaserName, heldMs)}</span>
      {releaseButton && <div className={styles.release}>{releaseButton}</div>}
    </div>
  );
}

function Released({ release, names }: { release: ProjectTaskHoldRelease; names: ProjectCardHold }) {
  const clock = useWorkClock();
  const text = useRead(clock.reached(release.at + releaseShows), () =>
    ProjectHoldText.releasedLine(release, names.releaserName ?? '', clock.nowMs()),
  );
  return (
    <div className={`${styles.line} ${styles.released}`} data-testid="task-card-hold-released">
      <span aria-hidden>{text}</span>
    </div>
  );
}
