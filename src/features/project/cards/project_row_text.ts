import type { ProjectTaskView } from '../../../protocol/project_task';
import * as ProjectSwarmRule from '../../../widgets/cards/project_swarm_rule';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import * as ProjectCardText from './project_card_text';
import * as ProjectLiveText from './project_live_text';

/*
 * What rows of tasks say, read as `ProjectRowText.descOf(task)`.
 */

/** What all rows of a list share. There is a new one whenever names or titles have changed. */
export interface ProjectTaskRowEnv {
  readonly myId: string;
  /** The server tells enough for rows that end with how a task is doing. */
  readonly liveTails: boolean;
  nameOf(memberId: string): string;
  missionTitleOf(missionId: string): string | undefined;
  /** Of a task that is still open. */
  openTitleOf(taskId: string): string | undefined;
}

type Names = Pick<ProjectTaskRowEnv, 'myId' | 'nameOf'>;

export function askOf(task: ProjectTaskView, { myId, nameOf }: Names) {
  return ProjectTaskLogic.askWord(task, myId, nameOf);
}

export function statusText(task: ProjectTaskView, names: Names): string {
  return ProjectCardText.statusLabel(task, askOf(task, names)?.word);
}

/** `elapsedMs` is what `ProjectLiveText.rowSpan` has come to. */
export function tailOf(
  task: ProjectTaskView,
  env: ProjectTaskRowEnv,
  elapsedMs: number | undefined,
): ProjectLiveText.ProjectRowTail | undefined {
  if (!env.liveTails) return undefined;
  return ProjectLiveText.rowTail(task, env, elapsedMs);
}

/** What a tail says apart from its times: with another wording it is a new tail. */
export function tailKey({ text, alert = false, mine = false }: ProjectLiveText.ProjectRowTail) {
  return `${text.replace(/[0-9]+ (秒|分钟|小时)/g, '#')}|${alert}|${mine}`;
}

/** How the task is doing, where there is no tail. */
export function descOf(task: ProjectTaskView, today?: number): string {
  const { status, waitingInput, startedAt, doneAt, updatedAt } = task;
  const shortTime = (ms: number) => ProjectTaskLogic.shortTime(ms, today);
  switch (status) {
    case 'in_progress':
      if (waitingInput) return `请求输入 ${shortTime(updatedAt)}`;
      return startedAt === undefined ? '执行中' : `开工 ${shortTime(startedAt)}`;
    case 'queued':
      return `前方还有 ${ProjectTaskLogic.spotOf(task).ahead} 个任务`;
    case 'done':
      return doneAt === undefined ? '已完成' : `完成 ${shortTime(doneAt)}`;
    case 'cancelled':
      return `取消 ${shortTime(updatedAt)}`;
    default:
      return `更新 ${shortTime(updatedAt)}`;
  }
}

export function depsTextOf(task: ProjectTaskView): string | undefined {
  const isBlocked = task.status === 'todo' && task.blockedBy.length > 0;
  return isBlocked ? ProjectCardText.depsText(task) : undefined;
}

/** What the task waits for or occupies, or why it waits in the queue. */
export function noteOf(task: ProjectTaskView): ProjectCardText.ProjectWaitNote | undefined {
  const reason = ProjectSwarmRule.queueReasonOf(task);
  const queued = reason ? { text: reason, isResource: false } : undefined;
  return ProjectCardText.waitNoteOf(task) ?? queued;
}

/** The whole row for a screen reader. */
export function spoken(
  task: ProjectTaskView,
  env: ProjectTaskRowEnv,
  {
    tail,
    assigneeName,
    today,
  }: { tail: string | undefined; assigneeName: string | undefined; today?: number },
): string {
  const concurrent = ProjectSwarmRule.concurrentOf(task);
  const mission = task.missionId && env.missionTitleOf(task.missionId);
  const parts = [
    task.execAlert && '重试中',
    task.title,
    task.status === 'queued' ? ProjectCardText.queuedText(task) : statusText(task, env),
    concurrent > 0 && ProjectSwarmRule.concurrent(concurrent),
    assigneeName,
    tail ?? descOf(task, today),
    mission && `Mission ${mission}`,
    depsTextOf(task),
    noteOf(task)?.text,
  ];
  return parts.filter(Boolean).join('，');
}
