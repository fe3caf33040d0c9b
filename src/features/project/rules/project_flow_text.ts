import { daysAgo } from '../../../core/calendar_days';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { two } from '../../../core/time_stamp_util';
import { retryAfterOf } from '../../../data/api/mission_api';
import { duration } from '../../../data/people/background_work_text';
import { lastAutoNudge, type MissionWrapupInfo } from '../../../protocol/mission';
import type { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskCoordinatorNote } from '../../../protocol/project_task_clock';

/*
 * How times, limits, questions and nudges of tasks and missions are told, read as `ProjectFlowText.clock(at, now)`.
 * Times are epoch milliseconds, spans milliseconds; what is not known shortens the text.
 */

const minute = 60_000;
/** So long does a coordinator's answer show, and so long may a coordinator take for one. */
const coordinatorTime = 5 * minute;
export const nudgePause = minute;

/** The time of day, with the day unless that is today. */
export function clock(at: number, now: number): string {
  const when = new Date(at);
  const time = `${two(when.getHours())}:${two(when.getMinutes())}`;
  const days = daysAgo(at, new Date(now));
  if (days === 0) return time;
  if (days === -1) return `明天 ${time}`;
  if (days === 1) return `昨天 ${time}`;
  return `${two(when.getMonth() + 1)}-${two(when.getDate())} ${time}`;
}

export const waited = (ms: number) => `已等 ${duration(ms)}`;
export const overLimit = (ms: number) => `已超上限 ${duration(ms)}`;
export const stopped = (ms: number) => `停了 ${duration(ms)}`;
export const limit = (minutes: number) => duration(minutes * minute);
export const extendedTo = (minutes: number) => `加到 ${limit(minutes)}`;
export const coordinatorTimeoutHint = () => `${duration(coordinatorTime)}没接会转给你`;

/** How long a task has been worked on, and what of its limit is left to tell. */
export function work(
  workedMs: number,
  { limitMinutes, limitBaseMinutes }: { limitMinutes?: number; limitBaseMinutes?: number },
): string {
  const done = `已做 ${duration(workedMs)}`;
  if (limitMinutes === undefined) return done;
  const over = workedMs - limitMinutes * minute;
  if (over > 0) return overLimit(over);
  const wasRaised = limitBaseMinutes !== undefined;
  return `${done} · ${wasRaised ? extendedTo(limitMinutes) : `上限 ${limit(limitMinutes)}`}`;
}

export function workStopped(stoppedMs: number, workedMs: number): string {
  return `已做 ${duration(workedMs)} · ${stopped(stoppedMs)}`;
}

/** Whom a task's question is for, and how it got there. */
export type ProjectInputWord =
  | 'askYou'
  | 'askOther'
  | 'askCoordinator'
  /** The coordinator passed it on to the member. */
  | 'forwarded'
  /** Nobody took it, so it came to the member. */
  | 'missed'
  /** The member answers in place of the one who was asked. */
  | 'takeOver';

export function inputWord(word: ProjectInputWord, name = ''): string {
  switch (word) {
    case 'askYou':
      return '等你回答';
    case 'askOther':
      return name ? `等${name}回答` : '等人回答';
    case 'askCoordinator':
      return `等${name}回答`;
    case 'forwarded':
      return `${name}转给你`;
    case 'missed':
      return `${name}没接，转给你`;
    case 'takeOver':
      return `原本问${name}，你来答`;
  }
}

/** Nothing for a task that does not wait for an answer. */
export function inputWordOfTask(task: ProjectTaskView, myId: string): ProjectInputWord | undefined {
  if (!task.waitingInput) return undefined;
  if (task.inputStage === 'coordinator') return 'askCoordinator';
  if (task.waitingTargetId !== myId) return 'askOther';
  const by = task.inputRoute?.escalation?.by ?? task.inputRouteLite?.escalatedBy;
  if (by === 'coordinator') return 'forwarded';
  return by === 'timeout' || by === 'unavailable' ? 'missed' : 'askYou';
}

/** What the coordinator did about a running task. */
export function coordinatorNote(
  { kind, text }: Pick<ProjectTaskCoordinatorNote, 'kind' | 'text'>,
  name: string,
): string | undefined {
  if (kind === 'answered') return `${name}答了：${text}`;
  if (kind === 'called') return `已叫${name}来看`;
  return kind === 'reviewed' ? `${name}看过：${text}` : undefined;
}

/** When the note has shown for long enough; never for a coordinator who is still to come. */
export function coordinatorNoteUntil({
  kind,
  at,
}: Pick<ProjectTaskCoordinatorNote, 'kind' | 'at'>): number | undefined {
  return kind === 'called' ? undefined : at + coordinatorTime;
}

export function coordinatorNoteShown(
  note: ProjectTaskCoordinatorNote | undefined,
  now: number,
  status: string,
): boolean {
  if (!note || status !== 'in_progress' || coordinatorNote(note, '') === undefined) return false;
  return now < (coordinatorNoteUntil(note) ?? Number.POSITIVE_INFINITY);
}

/** Whether the coordinator can be reminded to wrap a mission up, and if not, from when on. */
export type ProjectNudgeView =
  { readonly state: 'ready' | 'sending' } | { readonly state: 'sent'; readonly until: number };

export function nudgeOf(
  { nudges }: MissionWrapupInfo,
  { blockedUntil = 0, isSending, now }: { blockedUntil?: number; isSending: boolean; now: number },
): ProjectNudgeView {
  if (isSending) return { state: 'sending' };
  const last = nudges.at(-1);
  const until = Math.max(blockedUntil, last ? last.at + nudgePause : 0);
  return now >= until ? { state: 'ready' } : { state: 'sent', until };
}

/** Until when a refused nudge need not be tried again. */
export function nudgeBlockedUntil(error: unknown, now: number): number | undefined {
  if (!(error instanceof KelvoApiError)) return undefined;
  const pause = retryAfterOf(error);
  return pause === undefined ? undefined : now + pause;
}

/** Who reminded the coordinator last. */
export function nudgeNote(
  wrapup: MissionWrapupInfo,
  myId: string,
  now: number,
): string | undefined {
  const last = wrapup.nudges.at(-1);
  if (last?.byId) {
    const who = last.byId === myId ? '你' : (last.byName ?? '有人');
    return `${who} ${clock(last.at, now)} 催过`;
  }
  const auto = lastAutoNudge(wrapup);
  if (!auto || wrapup.autoNudges < 1) return undefined;
  return `平台 ${clock(auto.at, now)} 补发过 ${wrapup.autoNudges} 次`;
}

/** How often the text of a task was changed. */
export function contentEdited(count: number, lastAt: number, now: number): string {
  return `改过 ${count} 次 · 最近 ${clock(lastAt, now)}`;
}
