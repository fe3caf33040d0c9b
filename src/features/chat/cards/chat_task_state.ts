import type { ProjectTaskCardPayload } from '../../../protocol/card_payloads';

const statuses = ['todo', 'queued', 'in_progress', 'done', 'cancelled'];

/** How a task stands, as its card tells it. */
export interface ChatTaskState {
  readonly status: string;
  /** The card stands for the question itself, and not for the task as it is now. */
  readonly asks: boolean;
  /** Somebody is to answer. */
  readonly waiting: boolean;
  readonly answer: 'open' | 'given' | 'void';
}

export function stateOf(card: ProjectTaskCardPayload): ChatTaskState {
  const live = isLive(card);
  const { event, inputState = 'waiting' } = card;
  const asks = !live && event === 'inputRequested';
  return {
    status: live ? (card.status ?? '') : deriveStatus(event),
    asks,
    waiting: live ? card.waitingInput : asks && inputState === 'waiting',
    answer: inputState === 'waiting' ? 'open' : inputState === 'answered' ? 'given' : 'void',
  };
}

/** The card follows its task; others tell of one moment. */
export function isLive({ live, status }: ProjectTaskCardPayload): boolean {
  return live && status !== undefined && statuses.includes(status);
}

/** The status that a task has right after the event. */
function deriveStatus(event: string): string {
  switch (event) {
    case 'queued':
    case 'cancelled':
      return event;
    case 'started':
    case 'execAlert':
    case 'inputRequested':
    case 'inputReplied':
      return 'in_progress';
    case 'completed':
      return 'done';
    default:
      return 'todo';
  }
}
