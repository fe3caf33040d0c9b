/*
 * Draws one task as a pressable row of a list: a title, a line on how it stands, and a line on its
 * mission and what it waits for. The row reads the elapsed time from the screen's work clock and
 * lets `ProjectRowText` make a tail of it and of the task. Whether there is a tail decides the
 * middle line: with one, the mark is a bare icon and the tail tells the rest; without one, the
 * status text and a description stand there. The spoken label is built from the same tail, name
 * and day as the visible text.
 */
import { useToday } from '../../../core/use_today';
import { ContentSwap } from '../../../motion/content_swap';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { ChatRunDot } from '../../../widgets/cards/chat_card_status';
import { ProjectQueueNote } from '../../../widgets/cards/project_queue_note';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useElapsed } from '../clock/use_elapsed';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import * as ProjectLiveText from './project_live_text';
import * as ProjectRowText from './project_row_text';
import styles from './project_task_row.module.css';
import { useWasAbsent } from './use_was_absent';

interface TaskRowProps {
  readonly task: ProjectTaskView;
  readonly env: ProjectRowText.ProjectTaskRowEnv;
  /** Absent under a head that names the assignee. */
  readonly showAssignee?: boolean;
  /** A line stands above it. */
  readonly divided?: boolean;
  readonly onOpen: (taskId: string) => void;
}

/** A task in a list. It reads the times that move from the work clock of its screen. */
export function ProjectTaskRow({ task, env, showAssignee = false, divided, onOpen }: TaskRowProps) {
  const { taskId, status, assigneeId, execAlert, title } = task;
  // Without live tails no span is given and no moving time is listened to. A work clock must still
  // be around the row, since `useWorkClock` throws without one.
  const elapsedMs = useElapsed(env.liveTails ? ProjectLiveText.rowSpan(task) : undefined);
  // A tail need not hold a time: a task that waits to be started can have one as well.
  const tail = ProjectRowText.tailOf(task, env, elapsedMs);
  // Undefined leaves the name out altogether, while "未指派" is shown as a name.
  const assigneeName = showAssignee ? (assigneeId ? env.nameOf(assigneeId) : '未指派') : undefined;
  // An alert that is there when the row first appears does not pop; one that comes after a render
  // without it does.
  const alertArrives = useWasAbsent(execAlert !== undefined);
  const today = useToday();
  // The separators depend on both the tail and the name. With both it reads "未指派 · 待办", a gap
  // standing before the name; with a name and no tail, "待办 · 未指派 · 更新 09:05"; with a tail alone,
  // just the gap divides it from the mark.
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      aria-label={ProjectRowText.spoken(task, env, { tail: tail?.text, assigneeName, today })}
      data-grouped={!showAssignee || undefined}
      data-divided={divided || undefined}
      data-cancelled={status === 'cancelled' || undefined}
      data-testid={`row:${taskId}`}
      onClick={() => onOpen(taskId)}
    >
      <span className={styles.head}>
        {execAlert && (
          <PopScale play={alertArrives} className={styles.retrying}>
            <KelvoLineIcon kind="retry" size={14} />
            重试中
          </PopScale>
        )}
        <span className={styles.title}>{title}</span>
      </span>
      <span className={styles.status}>
        <StatusMark task={task} env={env} hasTail={tail !== undefined} />
        <ProjectSwarmMarks.Concurrent count={ProjectSwarmRule.concurrentOf(task)} />
        {assigneeName !== undefined && (
          <>
            {tail ? <Gap /> : <Dot />}
            <span className={styles.assignee}>{assigneeName}</span>
          </>
        )}
        {tail && !showAssignee ? <Gap /> : <Dot />}
        {tail ? (
          <Tail tail={tail} />
        ) : (
          <span className={styles.desc}>{ProjectRowText.descOf(task, today)}</span>
        )}
      </span>
      <Context task={task} env={env} />
    </Pressable>
  );
}

/**
 * Holds no text, unlike `Dot`, whose " · " becomes part of the row's text content.
 */
const Gap = () => <span className={styles.gap} />;
const Dot = () => <span className={styles.dot}> · </span>;

/** How far the task is: alone before a tail, which tells the rest. */
function StatusMark({
  task,
  env,
  hasTail,
}: {
  task: ProjectTaskView;
  env: ProjectRowText.ProjectTaskRowEnv;
  hasTail: boolean;
}) {
  // `data-mine` is missing only when there is an ask and it is not the member's own. A task
  // without an ask has it.
  const ask = ProjectRowText.askOf(task, env);
  return (
    <span
      className={styles.mark}
      data-status={task.status}
      data-mine={!ask || ask.mine || undefined}
    >
      <MarkIcon task={task} isOffline={hasTail && ProjectLiveText.stopped(task)} />
      {!hasTail && ProjectRowText.statusText(task, env)}
    </span>
  );
}

function MarkIcon({ task, isOffline }: { task: ProjectTaskView; isOffline: boolean }) {
  switch (task.status) {
    case 'in_progress':
      // Waiting for input comes before offline here; the card on a board has it the other way
      // round.
      if (task.waitingInput) return <KelvoLineIcon kind="circleHelp" size={14} />;
      return isOffline ? <i className={styles.offline} /> : <ChatRunDot size={8} />;
    case 'queued':
      // The position is text, so a second place in the queue reads "2排队中" in the row's content.
      return <b className={styles.position}>{ProjectTaskLogic.spotOf(task).position}</b>;
    case 'done':
      return <KelvoLineIcon kind="ok" size={14} />;
    case 'cancelled':
      return <KelvoLineIcon kind="circleX" size={14} />;
    default:
      return <i className={styles.todo} />;
  }
}

function Tail({ tail }: { tail: ProjectLiveText.ProjectRowTail }) {
  // When a tail is both an alert and the member's own, the alert sets the tone.
  const { text, alert, mine } = tail;
  // The key decides whether the tail lives on: the same key lets the text tick inside the same
  // element, another key brings a new element.
  return (
    <ContentSwap swapKey={ProjectRowText.tailKey(tail)} className={styles.tail}>
      <div
        className={styles.tailText}
        data-tone={alert ? 'alert' : mine ? 'mine' : undefined}
        data-testid="task-row-tail"
      >
        {text}
      </div>
    </ContentSwap>
  );
}

/** The task's mission, and what it waits for. */
function Context({ task, env }: { task: ProjectTaskView; env: ProjectRowText.ProjectTaskRowEnv }) {
  // A task without a mission never asks for a title, and an empty result shows no flag.
  const mission = task.missionId && env.missionTitleOf(task.missionId);
  const deps = ProjectRowText.depsTextOf(task);
  // The note's component is rendered even with no note, then with undefined text, the clock icon
  // and the waiting test id.
  const note = ProjectRowText.noteOf(task);
  return (
    <span className={styles.context}>
      {mission && (
        <span className={styles.mission}>
          <KelvoLineIcon kind="flag" size={12} />
          <span>{mission}</span>
        </span>
      )}
      {deps && (
        <span className={styles.deps}>
          <KelvoLineIcon kind="lock" size={12} />
          <span>{deps}</span>
        </span>
      )}
      <ProjectQueueNote
        text={note?.text}
        icon={note?.isResource ? 'keyRound' : 'clock'}
        className={styles.note}
        testId={note?.isResource ? 'task-row-res' : 'task-row-waiting'}
      />
    </span>
  );
}
