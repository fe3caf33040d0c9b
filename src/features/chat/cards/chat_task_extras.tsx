/*
 * Chooses the one block that stands below a task card: its place in the queue, a summary, a
 * question, a notice of retries or the fate of a question. extrasOf goes through the cases in
 * order and returns the first that fits, as a view together with a key. TaskExtras passes both to
 * a ChatCardSwap, so a block with the same key is updated in place and another key brings in a new
 * one.
 */
import type { ReactNode } from 'react';
import type { ProjectTaskCardPayload } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { ChatCardSwap } from '../../../widgets/cards/chat_card_swap';
import { ProjectQueueNote } from '../../../widgets/cards/project_queue_note';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as ChatMessageTime from '../model/chat_message_time';
import styles from './chat_task_card.module.css';
import type { ChatTaskState } from './chat_task_state';

interface TaskProps {
  readonly card: ProjectTaskCardPayload;
  readonly state: ChatTaskState;
}

/** Below a task: what its state asks to be told besides. */
export function TaskExtras(task: TaskProps) {
  // The state without a block has a key of its own, so that a block can come from nothing and
  // leave to nothing.
  const { key, view } = extrasOf(task) ?? { key: 'none', view: null };
  return (
    <ChatCardSwap kind="land" swapKey={key}>
      {view}
    </ChatCardSwap>
  );
}

/** The key names what is told: only with another one the block moves. */
function extrasOf({ card, state }: TaskProps): { key: string; view: ReactNode } | undefined {
  const { event, queuePosition, summaryPreview, redispatchCount = 0, inputState } = card;
  const { status, asks, waiting, answer } = state;
  // A question of blanks alone becomes empty and is treated as no question.
  const question = card.question?.trim() ?? '';
  // Tests for undefined and not for truth, so position 0 has its block too. Moving up from 2 to 1
  // changes the key from q2 to q1.
  if (status === 'queued' && queuePosition !== undefined) {
    return { key: `q${queuePosition}`, view: <QueuePlace card={card} position={queuePosition} /> };
  }
  if (status === 'done' && summaryPreview) {
    const lead = <ChatCardChrome.DoneTick />;
    const view = <ChatCardChrome.Block lead={lead} text={summaryPreview} lines={2} />;
    return { key: `sum|${summaryPreview}`, view };
  }
  if (status !== 'in_progress') return undefined;
  // Stands before the alert: a task that waits for input shows its question, or nothing, even if
  // its event is 'execAlert'.
  if (waiting)
    return question ? { key: `ask|${question}`, view: <Question text={question} /> } : undefined;
  if (event === 'execAlert') {
    // A missing or zero count is told as 3; a count of 5 gives `alert5`.
    const times = redispatchCount > 0 ? redispatchCount : 3;
    return { key: `alert${times}`, view: <Retrying times={times} /> };
  }
  // A missing `inputState` counts as waiting in stateOf, so the state in this key is a real one. A
  // state without its own text gets the general sentence.
  if (asks && answer === 'void') {
    const view = (
      <>
        {question && <Question text={question} over secondary />}
        <ChatCardChrome.Note>
          {voidTexts.get(inputState) ?? '该提问不再等待回答'}
        </ChatCardChrome.Note>
      </>
    );
    return { key: `void|${inputState}`, view };
  }
  // A card that stands for the question repeats it above the answer; other cards say instead that
  // the task goes on.
  if (answer === 'given' && (event === 'inputRequested' || event === 'inputReplied')) {
    const view = (
      <>
        {asks && question && <Question text={question} over />}
        <Answered card={card} goesOn={!asks} />
      </>
    );
    return { key: `ans|${answererOf(card)}|${card.inputAnsweredAt}|${asks}`, view };
  }
  return undefined;
}

/**
 * The key type admits undefined so that the optional `inputState` can be looked up directly.
 */
const voidTexts = new Map<string | undefined, string>([
  ['superseded', '该提问已被新提问覆盖，以最新提问卡为准'],
  ['cancelled', '任务已取消，该提问不再等待回答'],
  ['completed', '任务已完成，该提问不再等待回答'],
  ['reassigned', '任务已改派，该提问不再等待回答'],
]);

/**
 * Passes 'queued' as a fixed status, because extrasOf comes here only in that state, while the
 * card of a past event may carry no status itself.
 */
function QueuePlace({ card, position }: { card: ProjectTaskCardPayload; position: number }) {
  return (
    <ChatCardChrome.Block
      lead={<ChatCardChrome.QposBadge position={position} />}
      text={`前方还有 ${position} 个任务`}
      below={
        <ProjectQueueNote
          text={ProjectSwarmRule.queueReasonFor('queued', card.queueReason)}
          className={styles.note}
          testId="task-card-queue-reason"
        />
      }
    />
  );
}

function Question({
  text,
  over = false,
  secondary = false,
}: {
  text: string;
  /** Nobody waits for an answer any more. */
  over?: boolean;
  secondary?: boolean;
}) {
  return (
    <ChatCardChrome.Block
      lead={<ChatCardChrome.QuestionMark mute={over} />}
      text={text}
      lines={3}
      secondary={secondary}
    />
  );
}

function Retrying({ times }: { times: number }) {
  return (
    <ChatCardChrome.Block
      lead={
        <span className={styles.retry}>
          <KelvoLineIcon kind="retry" size={16} />
        </span>
      }
      text={`连续 ${times} 次未能推进，系统将持续自动重试，恢复后自动续跑`}
    />
  );
}

function Answered({ card, goesOn }: { card: ProjectTaskCardPayload; goesOn: boolean }) {
  const { inputAnsweredAt } = card;
  // Without a time of the answer the separator goes too, so no loose dot is left behind.
  const time = inputAnsweredAt ? ` · ${ChatMessageTime.timeOfDay(inputAnsweredAt)}` : '';
  return (
    <ChatCardChrome.Note>
      <b>{answererOf(card)}</b> 已回答{time}
      {goesOn && '，任务继续执行'}
    </ChatCardChrome.Note>
  );
}

function answererOf({ inputAnsweredByName, inputAnsweredById }: ProjectTaskCardPayload): string {
  // Falls back from name to id, and to an empty text when both are missing; the key of the answer
  // block uses the same result.
  return inputAnsweredByName ?? inputAnsweredById ?? '';
}
