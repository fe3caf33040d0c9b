/*
 * Lays out the task rows of a mission card and the lines that close it. MissionTasks picks the
 * rows there is room for and gives ListFlip an order of keys, in which a note counts as an entry,
 * so that rows glide when that order shifts. The changes of the newest version travel down as a
 * version number per row, which starts the flash and the pop. When a note has left, the row
 * reports it upwards, and the owner of `noted` takes its entry out of the order.
 */
import type { ReactNode } from 'react';
import { ListFlip } from '../../../motion/list/list_flip';
import { useMotionReduce } from '../../../motion/motion_scope';
import { PopScale } from '../../../motion/pop_scale';
import type { MissionCardPayload, MissionCardTaskRow } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { StatusPill } from '../../../widgets/cards/chat_card_status';
import { ProjectQueueNote } from '../../../widgets/cards/project_queue_note';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import * as ChatMessageTime from '../model/chat_message_time';
import { isBlocked, type MissionCardChanges, visibleRows } from './chat_mission_rows';
import styles from './chat_mission_tasks.module.css';

/** The tasks of a mission and what ends its card; all glide to their new places when something comes between. */
export function MissionTasks({
  card,
  avatars,
  changes,
  noted,
  onNoteGone,
}: {
  card: MissionCardPayload;
  avatars: ReadonlyMap<string, string>;
  changes: MissionCardChanges;
  /** The tasks with a note below them, which counts as a row of its own. */
  noted: ReadonlySet<string>;
  /**
   * Has to reach the state that holds `noted`: until the id is dropped there, the order keeps the
   * place of the note and the rows below stay put.
   */
  onNoteGone: (taskId: string) => void;
}) {
  const tasks = visibleRows(card.tasks);
  // Tasks a and b with a note under a give a, a~note, b, and then ~tail. The keys of the rows and
  // of the tail must equal their `data-row`.
  const order = tasks.flatMap(({ taskId }) =>
    noted.has(taskId) ? [taskId, `${taskId}~note`] : [taskId],
  );
  return (
    <ListFlip order={[...order, '~tail']} className={styles.tasks}>
      {tasks.map((task) => (
        <TaskRow
          key={task.taskId}
          task={task}
          avatarUrl={avatars.get(task.assigneeId ?? '') || task.assigneeAvatar}
          changedIn={changes.taskIds.has(task.taskId) ? changes.version : undefined}
          onNoteGone={() => onNoteGone(task.taskId)}
        />
      ))}
      <div data-row="~tail">
        <Tail card={card} changes={changes} hidden={missing(card, tasks.length)} />
      </div>
    </ListFlip>
  );
}

/**
 * Counts against the mission's total where the card has one, and otherwise against the tasks it
 * carries. Twelve tasks without a total and 8 rows give 4; one task of a total of 20 gives 19.
 */
function missing({ tasks, taskTotal = tasks.length }: MissionCardPayload, shown: number): number {
  return taskTotal - shown;
}

function TaskRow({
  task,
  avatarUrl,
  changedIn,
  onNoteGone,
}: {
  task: MissionCardTaskRow;
  avatarUrl: string | undefined;
  /** The version of the card, when it is that which changed the task. */
  changedIn: number | undefined;
  onNoteGone: () => void;
}) {
  const { taskId, title, assigneeId, assigneeName, status, blockedByCount } = task;
  const reduce = useMotionReduce();
  const blocked = isBlocked(task);
  // Compares with undefined, so that a version of 0 would still count. The flash is keyed by the
  // version: a second change mounts a new element and its animation starts over, while a plain
  // render leaves it alone.
  const changed = changedIn !== undefined;
  return (
    <div className={styles.row} data-row={taskId} data-testid={`mission-card-row-${taskId}`}>
      {changed && (
        <span key={changedIn} className={styles.flash} data-reduce={reduce || undefined} />
      )}
      <span className={styles.side}>
        <ChatCardChrome.Avatar
          id={assigneeId}
          name={assigneeName}
          size={24}
          explicitType={task.assigneeType}
          avatarUrl={avatarUrl}
        />
      </span>
      <div className={styles.words}>
        <div className={styles.title} data-status={blocked ? 'blocked' : status}>
          {title}
        </div>
        <ProjectQueueNote
          text={ProjectSwarmRule.queueReasonFor(status, task.queueReason)}
          icon="clock"
          className={styles.note}
          testId="mission-card-queue-reason"
          onGone={onNoteGone}
        />
      </div>
      <PopOnChange changed={changed} version={changedIn} className={styles.side}>
        <StatusPill
          status={status || 'todo'}
          waiting={task.waitingInput}
          autoStarted={task.autoStarted}
          queueBadge={status === 'queued' ? task.queuePosition : undefined}
          blockedCount={blocked ? blockedByCount : undefined}
          compact
        />
      </PopOnChange>
      <span className={styles.side}>
        <ProjectSwarmMarks.Concurrent
          count={ProjectSwarmRule.concurrentFor(status, task.concurrentCount)}
        />
      </span>
    </div>
  );
}

/** Pops its content in anew with each version that changed it. */
export function PopOnChange({
  changed,
  version,
  className,
  children,
}: {
  changed: boolean;
  version: number | undefined;
  className?: string;
  children: ReactNode;
}) {
  // The key does the work: a new version mounts PopScale and its content afresh, so the pop can
  // play again, and renders within one version keep the key. Content therefore loses any state of
  // its own on a change. With reduced motion the key still changes, but nothing plays.
  const reduce = useMotionReduce();
  return (
    <PopScale key={changed ? version : 'still'} play={changed && !reduce} className={className}>
      {children}
    </PopScale>
  );
}

function Tail({
  card,
  changes,
  hidden,
}: {
  card: MissionCardPayload;
  changes: MissionCardChanges;
  /** How many tasks are not on the card. */
  hidden: number;
}) {
  // A card without a total still says how many tasks it leaves out, but without the invitation to
  // view all. The summary needs a completed mission and a text; the version line pops for a change
  // of the status or of any task.
  const { status, summaryPreview, taskTotal, version, ts } = card;
  return (
    <>
      {hidden > 0 && (
        <div
          className={styles.more}
          data-testid={taskTotal === undefined ? undefined : 'mission-card-view-all'}
        >
          还有 {hidden} 项{taskTotal !== undefined && <b> · 查看全部</b>}
        </div>
      )}
      {status === 'completed' && summaryPreview && (
        <ChatCardChrome.Block lead={<ChatCardChrome.DoneTick />} text={summaryPreview} lines={2} />
      )}
      {status === 'cancelled' && (
        <ChatCardChrome.Note>未完成的任务已一并取消，已完成的产出保留在项目中</ChatCardChrome.Note>
      )}
      <PopOnChange
        changed={changes.status || changes.taskIds.size > 0}
        version={changes.version}
        className={styles.version}
      >
        v{version} · {verbs.get(status) ?? '更新'} {ChatMessageTime.timeOfDay(ts)}
      </PopOnChange>
    </>
  );
}

/**
 * Any other status falls back to the word for an update.
 */
const verbs = new Map([
  ['completed', '收官'],
  ['cancelled', '已取消'],
]);
