import type { ChatDecisionView } from '../../protocol/decision';

/** What the member has picked and written and not sent yet. */
export interface DecisionDraft {
  /** Index of the picked option. */
  readonly choice?: number;
  readonly text: string;
}

/** Why the last action on a decision failed. */
export interface DecisionRowError {
  readonly text: string;
  /** For a row that shows one line. */
  readonly shortText: string;
  /** The answer can be sent again as it is. */
  readonly retryable: boolean;
  readonly offline: boolean;
}

/** How sending one answer ended, where it failed. */
export interface FailedAnswer {
  readonly decisionId: string;
  readonly offline: boolean;
  readonly reason?: string;
}

export const listFailure = '网络超时，列表没拉下来。入口上的件数是上次同步的。';

/** The answer as it is sent: the option, the member's words, or both. */
export function composeText(decision: ChatDecisionView, { choice, text }: DecisionDraft): string {
  const option = choice === undefined ? undefined : decision.options?.[choice];
  return [option, text.trim()].filter(Boolean).join('\n');
}

/** Why a decision that has the member's draft can't be answered any more. */
export function frozenText(state: string, askerName: string): string {
  return `${frozenCause(state, askerName)}。这里写的还没发，可以复制留着。`;
}

function frozenCause(state: string, askerName: string): string {
  switch (state) {
    case 'gone':
      return '这件已经不用你定了';
    case 'answered':
      return '这件你已经在别处答了';
    case 'dismissed':
      return '这件你已经在别处忽略了';
    case 'withdrawn':
      return '提出这件事的消息被撤回了';
    default:
      return `${askerName}把这件销了`;
  }
}

export function answerError(answer: FailedAnswer): DecisionRowError {
  const { offline } = answer;
  const reason = reasonOf(answer);
  return {
    text: offline
      ? '网络没连上，这条还没发出去。连上以后点重发。'
      : `没发出去：${reason}。你选的和写的都还在。`,
    shortText: offline ? '网络没连上，还没发出去' : `没发出去：${reason}`,
    retryable: true,
    offline,
  };
}

export function dismissError(reason = '网络没连上'): DecisionRowError {
  const text = `没忽略成：${reason}`;
  return { text, shortText: text, retryable: false, offline: false };
}

interface BatchReport {
  readonly failed: readonly FailedAnswer[];
  readonly sentCount: number;
  /** The row that the member has open. */
  readonly openId: string | undefined;
}

/** The errors of a batch's failed answers by decision; the one in focus speaks for the batch. */
export function batchErrors({ failed, sentCount, openId }: BatchReport): {
  focusId: string | undefined;
  errors: ReadonlyMap<string, DecisionRowError>;
} {
  const errors = new Map(failed.map((answer) => [answer.decisionId, answerError(answer)]));
  const nothingSent = sentCount === 0 && failed.every((answer) => answer.offline);
  const open = nothingSent ? failed.find((answer) => answer.decisionId === openId) : undefined;
  const focus = open ?? failed[0];
  const error = focus && errors.get(focus.decisionId);
  if (!error) return { focusId: undefined, errors };
  const text = nothingSent
    ? offlineSummary(failed.length)
    : summary(focus, failed.length, sentCount);
  if (text) errors.set(focus.decisionId, { ...error, text });
  return { focusId: focus.decisionId, errors };
}

function offlineSummary(failedCount: number): string | undefined {
  if (failedCount === 1) return undefined;
  return `网络没连上，这 ${failedCount} 件还没发出去。连上以后再发。`;
}

function summary(focus: FailedAnswer, failedCount: number, sentCount: number): string | undefined {
  const reason = reasonOf(focus);
  if (sentCount > 0) {
    return failedCount === 1
      ? `已发出 ${sentCount} 件，这件没发出去：${reason}。所选和草稿都在。`
      : `已发出 ${sentCount} 件，还有 ${failedCount} 件没发出去：${reason}。`;
  }
  return failedCount === 1
    ? undefined
    : `${failedCount} 件都没发出去：${reason}。你选的和写的都还在。`;
}

function reasonOf({ offline, reason }: FailedAnswer): string {
  return offline ? '网络没连上' : reason || '服务器超时';
}
