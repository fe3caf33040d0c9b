import { duration } from '../../../data/people/background_work_text';
import type { ProjectTaskView } from '../../../protocol/project_task';
import { overMsAt } from '../../../protocol/project_task_clock';
import * as ProjectFlowText from './project_flow_text';

/*
 * The time limits of tasks, in minutes, read as `ProjectLimitRule.minutesText(45)`.
 */

/** What a member may do to a task's limit: anything, only raise it, or set one longer than what was worked. */
export type ProjectLimitEdit = 'none' | 'set' | 'extend' | 'late';

const minute = 60_000;
/** Undefined stands for no limit. */
export const limitChoices: readonly (number | undefined)[] = [undefined, 15, 30, 45, 60, 120];
const extensions = [20, 25, 30, 45, 60, 90, 120, 180, 240];
const mostOptions = 5;
const longest = 24 * 60;

export function editOf(status: string, limitMinutes: number | undefined): ProjectLimitEdit {
  if (status === 'todo' || status === 'queued') return 'set';
  if (status !== 'in_progress') return 'none';
  return limitMinutes === undefined ? 'late' : 'extend';
}

export function minutesText(minutes: number): string {
  return minutes < 60 || minutes % 60 !== 0 ? `${minutes} 分钟` : `${minutes / 60} 小时`;
}

export function value(limitMinutes: number | undefined): string {
  return limitMinutes === undefined ? '不设上限' : minutesText(limitMinutes);
}

export const extendItem = (minutes: number) => `加到 ${minutesText(minutes)}`;
export const lateHead = (workedMs: number) => `已做 ${duration(workedMs)} · 上限要比它长`;
export const extendHead = (workedMs: number) => `进行中只能加 · 已做 ${duration(workedMs)}`;

/** Said once the limit is changed. */
export function okText(limitMinutes: number | undefined, extended: boolean): string {
  if (limitMinutes === undefined) return '已不设上限';
  return `${extended ? '上限加到' : '上限改成'} ${minutesText(limitMinutes)}`;
}

/** Limits for a task that runs without one. */
export function lateOptions(workedMs: number): readonly number[] {
  const worked = Math.floor(workedMs / minute);
  const longer = limitChoices.filter((choice) => choice !== undefined && choice > worked);
  return padded(worked, longer as readonly number[], 3);
}

/** Longer limits for a running task. */
export function extendOptions(
  limitMinutes: number | undefined,
  workedMs: number,
): readonly number[] {
  const base = limitMinutes ?? Math.floor(workedMs / minute);
  return padded(
    base,
    extensions.filter((choice) => choice > base),
    1,
  );
}

/** Beside the limit's value: how much of it is used. */
export function note({
  limitMinutes,
  status,
  workedMs = 0,
}: {
  limitMinutes: number | undefined;
  status: string;
  workedMs?: number;
}): { text: string; over: boolean } | undefined {
  if (limitMinutes === undefined) return undefined;
  if (status === 'todo' || status === 'queued') return { text: '开工后起算', over: false };
  if (status !== 'in_progress') return undefined;
  const over = workedMs - limitMinutes * minute;
  return over > 0
    ? { text: ProjectFlowText.overLimit(over), over: true }
    : { text: `已做 ${duration(workedMs)}`, over: false };
}

/** What became of a task over its limit: the coordinator was called, or has looked at it. */
export function overLineOf(task: ProjectTaskView, now: number): 'called' | 'reviewed' | undefined {
  const { clock, status, missionId } = task;
  const { coordinatorNote, limitMinutes, limitLevel } = clock;
  if (status !== 'in_progress' || missionId === undefined || !coordinatorNote) return undefined;
  if (coordinatorNote.kind === 'called') {
    const isOver = limitLevel > 0 || overMsAt(clock, now) > 0;
    return limitMinutes !== undefined && isOver ? 'called' : undefined;
  }
  const isShown =
    coordinatorNote.kind === 'reviewed' &&
    ProjectFlowText.coordinatorNoteShown(coordinatorNote, now, status);
  return isShown ? 'reviewed' : undefined;
}

/** When that is told no longer. */
export function overLineUntil({ clock }: ProjectTaskView): number | undefined {
  const { coordinatorNote } = clock;
  return coordinatorNote?.kind === 'reviewed'
    ? ProjectFlowText.coordinatorNoteUntil(coordinatorNote)
    : undefined;
}

/** Where fewer than `least` are left, every further half an hour fills up. */
function padded(base: number, choices: readonly number[], least: number): readonly number[] {
  const all = new Set(choices);
  let next = Math.floor(base / 30) * 30 + 30;
  for (; choices.length < least && all.size < mostOptions && next <= longest; next += 30) {
    all.add(next);
  }
  return [...all].sort((a, b) => a - b).slice(0, mostOptions);
}
