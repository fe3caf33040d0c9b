import type { ProjectView } from '../../../protocol/project';

/** What a row of the list counts; none of it without task counts. */
export interface ProjectRowCounts {
  readonly waitingMe: number;
  readonly running: number;
  readonly queued: number;
  readonly alert: number;
  readonly done: number;
  /** Without the cancelled. */
  readonly total: number;
}

export function countsOf({ taskCounts, waitingMe }: ProjectView): ProjectRowCounts | undefined {
  if (!taskCounts) return undefined;
  const { todo, queued, inProgress: running, done, alert } = taskCounts;
  // A question that waits for the member makes the queue beside the point.
  const shownQueue = waitingMe > 0 ? 0 : queued;
  const total = todo + queued + running + done;
  return { waitingMe, running, queued: shownQueue, alert, done, total };
}

export const waitingMeText = (count: number) => `等你回答 ${count}`;
export const runningText = (count: number) => `进行中 ${count}`;
export const queuedText = (count: number) => `排队 ${count}`;
export const alertText = (count: number) => `异常 ${count}`;

/** The whole row in one sentence, for screen readers. */
export function spokenRow(name: string, sub: string, counts: ProjectRowCounts | undefined): string {
  const parts = [name, sub];
  if (counts) {
    const { waitingMe, running, queued, alert, done, total } = counts;
    if (waitingMe > 0) parts.push(waitingMeText(waitingMe));
    if (running > 0) parts.push(runningText(running));
    if (queued > 0) parts.push(queuedText(queued));
    if (alert > 0) parts.push(alertText(alert));
    if (total > 0) {
      parts.push(`已完成 ${done} / ${total}（${Math.round((done * 100) / total)}%）`);
    }
  }
  return parts.join('，');
}
