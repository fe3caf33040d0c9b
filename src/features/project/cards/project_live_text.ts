import { duration } from '../../../data/people/background_work_text';
import {
  type ProjectTaskStepView,
  type ProjectTaskView,
  waitingCoordinator,
} from '../../../protocol/project_task';
import type { WorkSpan } from '../clock/project_work_clock';
import * as ProjectFlowText from '../rules/project_flow_text';
import * as ProjectHoldText from '../rules/project_hold_text';
import * as ProjectTaskLogic from '../rules/project_task_logic';

/*
 * What changes on cards and rows of tasks while nobody touches them, read as `ProjectLiveText.work(task, spans)`.
 * Times are epoch milliseconds, spans milliseconds.
 */

const minute = 60_000;

/** `over`: past its time limit; `stopped`: its computer is offline. */
export type ProjectWorkMode = 'work' | 'over' | 'stopped';

export function stopped({ status, waitingInput, clock }: ProjectTaskView): boolean {
  if (status !== 'in_progress' || waitingInput) return false;
  return clock.hostOffline !== undefined || clock.pauseKind === 'offline';
}

/** It is known how long the running task has been worked on. */
export function hasWork({ status, clock }: ProjectTaskView): boolean {
  return status === 'in_progress' && clock.workedMs !== undefined;
}

export function modeOf(task: ProjectTaskView, workedMs: number): ProjectWorkMode {
  if (stopped(task)) return 'stopped';
  const limitMs = limitOf(task);
  return limitMs === undefined || limitMs >= workedMs ? 'work' : 'over';
}

/** Names how the work is told: with another one the line is a new line, not just a later time. */
export function modeKey({ clock }: ProjectTaskView, mode: ProjectWorkMode): string {
  if (mode !== 'work') return mode;
  return `work:${clock.limitMinutes}:${clock.limitBaseMinutes !== undefined}`;
}

export function work(
  task: ProjectTaskView,
  { workedMs, offlineMs }: { workedMs: number; offlineMs: number | undefined },
): string {
  if (!stopped(task)) return ProjectFlowText.work(workedMs, task.clock);
  if (offlineMs === undefined) return `已做 ${duration(workedMs)}`;
  return ProjectFlowText.workStopped(offlineMs, workedMs);
}

/** What the coordinator did about the task, else what its agent does. */
export function noteLine(
  { clock: { coordinatorNote: note }, status }: ProjectTaskView,
  {
    coordinatorName,
    isNoteOver,
    step,
  }: {
    coordinatorName: string | undefined;
    /** The note has shown for long enough. */
    isNoteOver: boolean;
    step: ProjectTaskStepView | undefined;
  },
): string | undefined {
  const isTold = note && coordinatorName && !isNoteOver && status === 'in_progress';
  const told = isTold && ProjectFlowText.coordinatorNote(note, coordinatorName);
  return oneLine(told || step?.text.trim() || '') || undefined;
}

/** The end of a row, which tells how the task is doing. */
export interface ProjectRowTail {
  readonly text: string;
  readonly alert?: boolean;
  /** The member is asked. */
  readonly mine?: boolean;
}

interface RowTailFacts {
  readonly myId: string;
  nameOf(memberId: string): string;
  /** Of a task that is still open. */
  openTitleOf(taskId: string): string | undefined;
}

/** `elapsedMs` is what `rowSpan` has come to. */
export function rowTail(
  task: ProjectTaskView,
  facts: RowTailFacts,
  elapsedMs: number | undefined,
): ProjectRowTail | undefined {
  const { status, hold } = task;
  const nameOf = (id: string | undefined) => (id ? facts.nameOf(id) : undefined);
  switch (status) {
    case 'in_progress':
      return runningTail(task, facts, elapsedMs);
    case 'queued': {
      const { position, ahead } = ProjectTaskLogic.spotOf(task);
      return { text: `排队 · ${position === 1 ? '第 1 位' : `前面还有 ${ahead} 张`}` };
    }
    case 'todo':
      if (hold.releaseWait) {
        return { text: ProjectHoldText.waitWord(nameOf(hold.releaseWait.releaserId)) };
      }
      return { text: openDepsText(task, openTitlesOf(task, facts.openTitleOf)) ?? '待办' };
    case 'done':
      return {
        text: hold.held ? ProjectHoldText.rowHeld(nameOf(hold.held.releaserId)) : '已完成',
      };
    case 'cancelled':
      return { text: '已取消' };
    default:
      return undefined;
  }
}

function runningTail(
  task: ProjectTaskView,
  { myId, nameOf }: RowTailFacts,
  elapsedMs: number | undefined,
): ProjectRowTail | undefined {
  const ask = ProjectTaskLogic.askWord(task, myId, nameOf);
  if (ask) {
    const { mine, word } = ask;
    return { text: elapsedMs === undefined ? word : `${word} · ${duration(elapsedMs)}`, mine };
  }
  if (task.execAlert) return { text: '卡住了', alert: true };
  const { workedMs, hostOffline } = task.clock;
  if (workedMs === undefined) return undefined;
  if (hostOffline) return { text: work(task, { workedMs, offlineMs: elapsedMs }) };
  const worked = elapsedMs ?? workedMs;
  const text = work(task, { workedMs: worked, offlineMs: undefined });
  return { text, alert: modeOf(task, worked) === 'over' };
}

/** The time that a row's tail tells, if it moves. */
export function rowSpan(task: ProjectTaskView): WorkSpan | undefined {
  const { status, execAlert, waitingInput, waitingSince, clock } = task;
  if (status !== 'in_progress') return undefined;
  if (waitingInput) {
    const isTimed = waitingCoordinator(task) && waitingSince !== undefined;
    return isTimed ? { workedAt: waitingSince } : undefined;
  }
  if (execAlert) return undefined;
  return clock.hostOffline ? { workedAt: clock.hostOffline.since } : workSpan(task);
}

/** The work on a task, while it goes on. */
export function workSpan(task: ProjectTaskView): WorkSpan | undefined {
  const { clockRunning, workedAt, workedMs } = task.clock;
  if (!clockRunning || workedAt === undefined || workedMs === undefined) return undefined;
  return { workedAt, baseMs: workedMs, limitMs: limitOf(task) };
}

/** The tasks that must be done first: by their titles if all are known. */
export function openDepsText(
  { depOpen = 0 }: ProjectTaskView,
  titles: readonly string[] = [],
): string | undefined {
  if (depOpen < 1) return undefined;
  if (titles.length !== depOpen) return `等 ${depOpen} 张做完`;
  return `等${titles.map((title) => `「${shortTitle(title)}」`).join('')}做完`;
}

export function openTitlesOf(
  { blockedBy }: ProjectTaskView,
  openTitleOf: (taskId: string) => string | undefined,
): readonly string[] {
  return blockedBy.flatMap((taskId) => openTitleOf(taskId) ?? []);
}

/** What stands before the colon of a title, if anything does. */
export function shortTitle(title: string): string {
  const colon = title.search(/[：:]/);
  return colon > 0 ? title.slice(0, colon).trim() : title;
}

export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ');
}

function limitOf({ clock: { limitMinutes } }: ProjectTaskView): number | undefined {
  return limitMinutes === undefined ? undefined : limitMinutes * minute;
}
