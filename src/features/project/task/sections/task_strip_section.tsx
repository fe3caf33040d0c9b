/*
 * Draws two cells side by side: how the task stands, and who is responsible for it. A single strip
 * value feeds both, and no state is kept here. In the first cell the mark, the word and the
 * closing line each follow their own order of precedence, so a question, a place in the queue or a
 * cancellation can take over from the plain status. The second cell can be pressed only if the
 * strip names a kind of reassignment.
 */
import { Fragment } from 'react';
import { duration } from '../../../../data/people/background_work_text';
import { ContentSwap } from '../../../../motion/content_swap';
import { Pressable } from '../../../../motion/pressable';
import * as ChatCardChrome from '../../../../widgets/cards/chat_card_chrome';
import { ProjectQueueNote } from '../../../../widgets/cards/project_queue_note';
import * as ProjectSwarmMarks from '../../../../widgets/cards/project_swarm_marks';
import { KelvoTag } from '../../../../widgets/controls/tag';
import { DateTime } from '../../../../widgets/date_time';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { PersonPicture } from '../../cards/person_picture';
import type { TaskStrip } from '../task_section_data';
import * as TaskStatusLook from '../task_status_look';
import { BusySlot } from './task_act_row';
import { TaskStatusGlyph } from './task_status_glyph';
import styles from './task_strip_section.module.css';

/** How the task stands, and whose it is. */
export function TaskStripSection({
  strip,
  reassigning,
  onReassign,
}: {
  strip: TaskStrip;
  reassigning: boolean;
  onReassign: (cell: Element) => void;
}) {
  return (
    <div className={styles.strip}>
      <StatusCell strip={strip} />
      <AssigneeCell strip={strip} busy={reassigning} onReassign={onReassign} />
    </div>
  );
}

/**
 * The role makes the cell a live region, so changes in it can be announced. At place 3 in the
 * queue its label is 状态：排队中，第 3 位; the label is needed because the badge with the number is hidden
 * from assistive technology.
 */
function StatusCell({ strip }: { strip: TaskStrip }) {
  const { status, ask, queuePos, concurrent, queueReason } = strip;
  // The title of a question replaces the status word. The text is also the swap key, so the word
  // is swapped when what is read changes, not on each new strip.
  const text = ask?.title ?? TaskStatusLook.text(status);
  return (
    <div
      className={styles.cell}
      role="status"
      aria-label={queuePos ? `状态：排队中，第 ${queuePos} 位` : undefined}
    >
      <div className={styles.caption}>状态</div>
      <div className={styles.main} data-testid="task-strip-status-val">
        <div className={styles.value}>
          <StatusMark strip={strip} />
          <ContentSwap swapKey={text} className={styles.word}>
            {text}
          </ContentSwap>
        </div>
        <ProjectSwarmMarks.Concurrent count={concurrent} />
      </div>
      <ProjectQueueNote
        text={queueReason}
        icon="clock"
        className={styles.reason}
        testId="task-strip-queue-reason"
      />
      <StatusEnd strip={strip} />
    </div>
  );
}

/**
 * The first match wins: a question, then running work, then a place in the queue, and the status
 * icon for what is left. A running task that also has a place therefore shows the running mark.
 * For a question, `mine` picks the icon and sets the attribute.
 */
function StatusMark({ strip: { status, ask, queuePos } }: { strip: TaskStrip }) {
  if (ask) {
    return (
      <span className={styles.ask} data-mine={ask.mine || undefined}>
        <KelvoLineIcon kind={ask.mine ? 'circleHelp' : 'hourglass'} size={16} />
      </span>
    );
  }
  if (status === 'in_progress') return <span className={styles.running} />;
  if (queuePos !== undefined) {
    return (
      <span aria-hidden>
        <ChatCardChrome.QposBadge position={queuePos} />
      </span>
    );
  }
  return <TaskStatusGlyph status={status} strong />;
}

/**
 * Gives the cell one closing line, the first that applies: time of cancellation, hold note, time
 * spent, steps. A cancelled task that also has time spent shows just the cancellation.
 */
function StatusEnd({ strip }: { strip: TaskStrip }) {
  const { cancelledAt, holdNote, spent } = strip;
  if (cancelledAt !== undefined) {
    return (
      <div className={styles.end}>
        取消于 <DateTime at={cancelledAt} />
      </div>
    );
  }
  if (holdNote !== undefined) {
    return (
      <div className={styles.end} data-testid="task-strip-hold-note">
        {holdNote}
      </div>
    );
  }
  if (!spent) return <Steps strip={strip} />;
  // The wait for people is left out at 0, so the line then holds the total alone.
  const { totalMs, humanWaitMs } = spent;
  return (
    <div className={styles.end} data-testid="task-strip-spent">
      <span>用了 {duration(totalMs)}</span>
      {humanWaitMs > 0 && <span> · 等人 {duration(humanWaitMs)}</span>}
    </div>
  );
}

/**
 * The keys are the status values that `Steps` compares with, and their order is the order drawn,
 * as `Object.entries` keeps it.
 */
const personSteps = { todo: '待办', done: '完成' };
const agentSteps = { todo: '待办', queued: '排队', in_progress: '进行中', done: '完成' };

function Steps({ strip: { status, isAgent } }: { strip: TaskStrip }) {
  const steps: Readonly<Record<string, string>> = isAgent ? agentSteps : personSteps;
  // A person's list has no step for being queued or in progress, so each status but done counts as
  // 待办: a person's task in progress marks the first of the two steps. An agent's status is used as
  // it is, and one without a step in the list marks none.
  const current = isAgent || status === 'done' ? status : 'todo';
  return (
    <div className={styles.end} role="img" aria-label={`进度：${TaskStatusLook.text(status)}`}>
      {Object.entries(steps).map(([step, label], index) => (
        <Fragment key={step}>
          {index > 0 && <KelvoLineIcon kind="chevRight" size={12} />}
          <span data-current={step === current || undefined}>{label}</span>
        </Fragment>
      ))}
    </div>
  );
}

function AssigneeCell({
  strip: { assignee, isAgent, reassignKind },
  busy,
  onReassign,
}: {
  strip: TaskStrip;
  busy: boolean;
  onReassign: (cell: Element) => void;
}) {
  // A restart is the one kind with a note. It stands under the name and also opens the button's
  // label; other kinds use 更换负责人 there, as in 更换负责人：未指派 for a task without an assignee.
  const note = reassignKind === 'restart' ? '换给另一位重做' : undefined;
  const name = assignee?.name ?? '未指派';
  // Shared by the plain and the pressable cell, so the two differ only in what surrounds it.
  const content = (
    <>
      <span className={styles.caption}>
        负责人
        {reassignKind && <KelvoLineIcon kind="chevRight" size={12} />}
        <span className={styles.busy}>
          <BusySlot busy={busy} size={14} />
        </span>
      </span>
      <span className={styles.main}>
        <span className={styles.value}>
          <PersonPicture person={assignee} size={20} />
          <span className={styles.name} data-nobody={!assignee || undefined}>
            {name}
          </span>
        </span>
        {assignee && isAgent && <KelvoTag label="Agent" />}
      </span>
      {note && (
        <span className={styles.end} data-testid="task-strip-who-note">
          {note}
        </span>
      )}
    </>
  );
  // Without a kind there is nothing to change, so the cell is a plain div and not a disabled
  // button.
  if (!reassignKind) return <div className={styles.cell}>{content}</div>;
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.cell}
      aria-label={`${note ?? '更换负责人'}：${name}`}
      disabled={busy}
      data-testid="task-strip-assignee"
      onClick={({ currentTarget }) => onReassign(currentTarget)}
    >
      {content}
    </Pressable>
  );
}
