import { useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import { projectRepository } from '../../../data/projects/project_providers';
import { ContentSwap, TextSwap } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import type { ProjectTaskStepView, ProjectTaskView } from '../../../protocol/project_task';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useElapsed, useReached } from '../clock/use_elapsed';
import * as ProjectFlowText from '../rules/project_flow_text';
import styles from './project_card_live.module.css';
import * as ProjectLiveText from './project_live_text';

/** How long a running task has been worked on. */
export function ProjectCardWorkLine({ task }: { task: ProjectTaskView }) {
  const isStopped = ProjectLiveText.stopped(task);
  const { hostOffline, workedMs: workedBefore = 0 } = task.clock;
  const workedMs =
    useElapsed(isStopped ? undefined : ProjectLiveText.workSpan(task)) ?? workedBefore;
  const offlineMs = useElapsed(
    isStopped && hostOffline ? { workedAt: hostOffline.since } : undefined,
  );
  const mode = ProjectLiveText.modeOf(task, workedMs);
  return (
    <ContentSwap swapKey={ProjectLiveText.modeKey(task, mode)} className={styles.work}>
      <div className={styles.line} data-over={mode === 'over' || undefined}>
        {mode === 'over' && <KelvoLineIcon kind="alert" size={12} />}
        <span data-testid="task-card-work">
          {ProjectLiveText.work(task, { workedMs, offlineMs })}
        </span>
      </div>
    </ContentSwap>
  );
}

/** What the coordinator did about a running task, or what its agent does right now. */
export function ProjectCardNoteLine({
  task,
  coordinatorName,
}: {
  task: ProjectTaskView;
  coordinatorName: string | undefined;
}) {
  const { steps } = useProvider(projectRepository);
  const reported = useRead(steps, (steps) => steps.stepOf(task.taskId));
  // It is of the agent before, until the new one has reported.
  const isPast = reported?.agentId && reported.agentId !== task.assigneeId;
  const { coordinatorNote: note } = task.clock;
  const text = ProjectLiveText.noteLine(task, {
    coordinatorName,
    isNoteOver: useReached(note && ProjectFlowText.coordinatorNoteUntil(note)),
    step: laterOf(isPast ? undefined : reported, task.currentStep),
  });
  // The last one stays while the line closes.
  const [last, setLast] = useState(text);
  if (text !== undefined && text !== last) setLast(text);
  return (
    <FoldReveal open={text !== undefined}>
      <div className={styles.note} data-testid="task-card-note">
        <TextSwap text={text ?? last ?? ''} />
      </div>
    </FoldReveal>
  );
}

function laterOf(
  reported: ProjectTaskStepView | undefined,
  known: ProjectTaskStepView | undefined,
): ProjectTaskStepView | undefined {
  if (!reported || !known) return reported ?? known;
  return known.at > reported.at ? known : reported;
}

/** In place of the status of a task whose computer is offline. */
export function ProjectOfflinePill() {
  return (
    <span className={styles.offline} data-testid="task-card-offline-pill">
      电脑离线
    </span>
  );
}
