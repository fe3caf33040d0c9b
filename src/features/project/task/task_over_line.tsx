import { TextSwap } from '../../../motion/content_swap';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { overMsAt } from '../../../protocol/project_task_clock';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as ProjectLiveText from '../cards/project_live_text';
import { useElapsed } from '../clock/use_elapsed';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectFlowText from '../rules/project_flow_text';
import * as ProjectLimitRule from '../rules/project_limit_rule';
import styles from './task_over_line.module.css';

interface OverLineProps {
  task: ProjectTaskView;
  /** The one who is called when a task of the mission takes too long. */
  coordinator: Pick<ProjectPerson, 'id' | 'name' | 'avatarUrl'>;
}

/** A section of the task's page: its coordinator was called over its time limit, or has looked at it. */
export function TaskOverLine({
  kind,
  ...line
}: OverLineProps & {
  /** By `ProjectLimitRule.overLineOf`. */
  kind: 'called' | 'reviewed';
}) {
  return (
    <div role="status" className={styles.section} data-testid="task-over-line">
      {kind === 'called' ? <Called {...line} /> : <Reviewed {...line} />}
    </div>
  );
}

function Called({ task, coordinator }: OverLineProps) {
  const { clock } = task;
  const workedMs = useElapsed(ProjectLiveText.workSpan(task)) ?? clock.workedMs;
  const overMs = overMsAt({ ...clock, workedMs, clockRunning: false }, 0);
  return (
    <>
      <span className={styles.timer}>
        <KelvoLineIcon kind="timer" size={18} />
      </span>
      <div className={styles.called}>
        <TextSwap text={ProjectFlowText.overLimit(overMs)} data-testid="task-over-line-time" />
        <span>&nbsp;· 已叫&nbsp;</span>
        <Picture {...coordinator} size={16} />
        <b>{coordinator.name}</b>
        <span>&nbsp;来看</span>
      </div>
    </>
  );
}

function Reviewed({ task: { clock }, coordinator }: OverLineProps) {
  const { coordinatorNote, limitMinutes } = clock;
  const isExtended = coordinatorNote?.extendMinutes !== undefined && limitMinutes !== undefined;
  return (
    <>
      <Picture {...coordinator} size={20} />
      <div>
        <b>{coordinator.name}</b> 看过
        {isExtended && ` · ${ProjectLimitRule.extendItem(limitMinutes)}`}
        {coordinatorNote?.text && <p className={styles.note}>{coordinatorNote.text}</p>}
      </div>
    </>
  );
}

function Picture({ id, name, avatarUrl, size }: OverLineProps['coordinator'] & { size: number }) {
  return <ChatCardChrome.Avatar {...{ id, name, avatarUrl, size }} explicitType="agent" />;
}
