import type { ProjectTaskView } from '../../../protocol/project_task';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import * as ProjectHoldText from '../rules/project_hold_text';
import * as ProjectResourceRule from '../rules/project_resource_rule';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import * as ProjectWaitRule from '../rules/project_wait_rule';
import * as ProjectLiveText from './project_live_text';

/*
 * What cards of tasks say, read as `ProjectCardText.statusLabel(task)`.
 */

export const retrying = '连续 3 次未推进 · 自动重试中';

const statusLabels = new Map([
  ['queued', '排队中'],
  ['in_progress', '进行中'],
  ['done', '已完成'],
  ['cancelled', '已取消'],
]);

/** Without the word for whom a running task asks, it asks somebody. */
export function statusLabel({ status, waitingInput }: ProjectTaskView, askWord = '等人回答') {
  if (status === 'in_progress' && waitingInput) return askWord;
  return statusLabels.get(status) ?? '待办';
}

/** When the task got where it is. */
export function timeOf(
  { status, doneAt, queueOrder, updatedAt }: ProjectTaskView,
  today?: number,
): string {
  const at = status === 'done' ? doneAt : status === 'queued' ? queueOrder : undefined;
  return ProjectTaskLogic.shortTime(at ?? updatedAt, today);
}

/** What a running task waits for or occupies. */
export interface ProjectWaitNote {
  readonly text: string;
  /** It is about things that only one task may use at a time. */
  readonly isResource: boolean;
}

export function waitNoteOf(task: ProjectTaskView): ProjectWaitNote | undefined {
  const resource = ProjectResourceRule.waitLineOf(task);
  if (resource) return { text: resource, isResource: true };
  const waiting = ProjectWaitRule.lineOf(task);
  if (waiting) return { text: waiting, isResource: false };
  const held = ProjectResourceRule.heldLineOf(task);
  return held ? { text: held, isResource: true } : undefined;
}

export function depsText({ blockedBy, depOpen = 0 }: ProjectTaskView): string {
  return `依赖 ${blockedBy.length} 项 · ${depOpen} 项未完成`;
}

/** Who is to release the task that this one waits for. */
function releaseWord({ status, hold }: ProjectTaskView, releaserName: string | undefined) {
  const waits = status === 'todo' && hold.releaseWait;
  return waits ? ProjectHoldText.waitWord(releaserName) : undefined;
}

/** On the board of missions: what comes before a task that has not begun. */
export function laneLine(
  task: ProjectTaskView,
  { releaserName, openDepTitles }: { releaserName?: string; openDepTitles?: readonly string[] },
): string | undefined {
  if (task.status === 'todo') {
    return releaseWord(task, releaserName) ?? ProjectLiveText.openDepsText(task, openDepTitles);
  }
  if (task.status !== 'queued') return undefined;
  const { position, ahead, runningTitle } = ProjectTaskLogic.spotOf(task);
  return position === 1 && runningTitle
    ? `排在「${ProjectLiveText.shortTitle(runningTitle)}」后面`
    : `前面还有 ${ahead} 张`;
}

/** The whole card for a screen reader. */
export function spoken(
  task: ProjectTaskView,
  {
    askWord,
    assigneeName = '未指派',
    isOffline,
    hold,
  }: {
    askWord: string | undefined;
    assigneeName: string | undefined;
    isOffline: boolean;
    /** The card tells of holds. */
    hold: { readonly releaserName?: string } | undefined;
  },
): string {
  const concurrent = ProjectSwarmRule.concurrentOf(task);
  const parts = [
    task.title,
    task.status === 'queued' ? queuedText(task) : statusLabel(task, askWord),
    concurrent > 0 && ProjectSwarmRule.concurrent(concurrent),
    isOffline && '电脑离线',
    ProjectSwarmRule.queueReasonOf(task),
    waitNoteOf(task)?.text,
    assigneeName,
    task.status === 'in_progress' && task.execAlert && retrying,
    hold && releaseSay(task, hold.releaserName),
  ];
  return parts.filter(Boolean).join('，');
}

export function queuedText(task: ProjectTaskView): string {
  return `排队中，第 ${ProjectTaskLogic.spotOf(task).position} 位`;
}

function releaseSay(task: ProjectTaskView, releaserName: string | undefined) {
  const isHeld = task.status === 'done' && task.hold.held;
  return isHeld ? ProjectHoldText.waitWord(releaserName) : releaseWord(task, releaserName);
}
