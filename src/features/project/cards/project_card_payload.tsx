import { stripMarkdown } from '../../../core/strip_markdown';
import { ContentSwap, TextSwap } from '../../../motion/content_swap';
import { ExitHold } from '../../../motion/exit_out';
import { PopScale } from '../../../motion/pop_scale';
import type { ProjectTaskView } from '../../../protocol/project_task';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { ProjectQueueNote } from '../../../widgets/cards/project_queue_note';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import type { ProjectPerson } from '../people/project_people';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import { PersonPicture } from './person_picture';
import styles from './project_card_payload.module.css';
import * as ProjectCardText from './project_card_text';
import { useWasAbsent } from './use_was_absent';

/** Below a task that has not begun, on the board of missions: what comes before it. */
export function LaneLine({ task, line }: { task: ProjectTaskView; line: string }) {
  return (
    <div className={styles.lane} data-testid="task-card-lane-line">
      {task.status === 'queued' ? (
        <ChatCardChrome.QposBadge position={ProjectTaskLogic.spotOf(task).position} />
      ) : (
        <KelvoLineIcon kind="lock" size={14} />
      )}
      <span>{line}</span>
    </div>
  );
}

export function Dependencies({ text }: { text: string }) {
  return <ChatCardChrome.Block lead={<Lead icon="lock" />} text={text} />;
}

export function QueuePlace({
  task,
  assignee,
}: {
  task: ProjectTaskView;
  assignee: ProjectPerson | undefined;
}) {
  const { position, ahead, runningTitle } = ProjectTaskLogic.spotOf(task);
  return (
    <ChatCardChrome.Block
      lead={<ChatCardChrome.QposBadge position={position} />}
      text={`前方还有 ${ahead} 个任务`}
      below={
        <>
          <ProjectQueueNote
            text={ProjectSwarmRule.queueReasonOf(task)}
            className={styles.reason}
            testId="task-card-queue-reason"
          />
          {position === 1 && runningTitle && assignee && (
            <div className={styles.running}>
              <PersonPicture person={assignee} size={16} />
              <span>
                {assignee.name} 正在处理「{runningTitle}」
              </span>
            </div>
          )}
        </>
      }
    />
  );
}

/** What keeps a running task: it fails to get going, or waits for others. */
export function Hindrance({ task }: { task: ProjectTaskView }) {
  const isStuck = task.execAlert !== undefined;
  const note = ProjectCardText.waitNoteOf(task);
  const alertArrives = useWasAbsent(isStuck);
  const noteArrives = useWasAbsent(note !== undefined);
  if (isStuck) {
    return (
      <PopScale play={alertArrives} className={styles.alert}>
        <ChatCardChrome.Block lead={<Lead icon="retry" />} text={ProjectCardText.retrying} />
      </PopScale>
    );
  }
  return (
    <ExitHold value={note}>
      {({ isResource, text }) => (
        <PopScale play={noteArrives} className={styles.wait}>
          <ContentSwap swapKey={isResource}>
            <div className={styles.waitLine} data-testid="task-card-waiting">
              <Lead icon={isResource ? 'keyRound' : 'clock'} />
              <TextSwap text={text} className={styles.waitText} />
            </div>
          </ContentSwap>
        </PopScale>
      )}
    </ExitHold>
  );
}

/** The first lines of what a done task delivered. */
export function Summary({ task: { summaryPreview, summary } }: { task: ProjectTaskView }) {
  const text = (summaryPreview ?? summary ?? '').trim();
  if (!text) return null;
  return (
    <ChatCardChrome.Block lead={<ChatCardChrome.DoneTick />} text={stripMarkdown(text)} lines={2} />
  );
}

function Lead({ icon }: { icon: KelvoLineIconKind }) {
  return (
    <span className={styles.lead} data-icon={icon}>
      <KelvoLineIcon kind={icon} size={icon === 'retry' ? 16 : 14} />
    </span>
  );
}
