import * as TimeStampUtil from '../../../../core/time_stamp_util';
import type { ProjectTaskState } from '../../../../data/projects/project_reads';
import type { ProjectTaskExecAlert, ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskInputReplyRecord } from '../../../../protocol/project_task_input';
import * as ProjectFlowText from '../../rules/project_flow_text';
import * as ProjectTaskLogic from '../../rules/project_task_logic';

/*
 * What stands over a running task, read as `TaskBannerRule.alertOf(snapshot)`.
 */

/** With all its events at hand they decide, else what the task says itself. */
export function alertOf({
  task,
  events,
  nextCursor,
}: ProjectTaskState): ProjectTaskExecAlert | undefined {
  if (task?.status !== 'in_progress') return undefined;
  if (nextCursor !== undefined || !events) return task.execAlert;
  return ProjectTaskLogic.activeAlert(task, events);
}

export interface TaskAnswered {
  readonly reply: ProjectTaskInputReplyRecord;
  /** When it has been told for long enough. */
  readonly until: number | undefined;
}

/** The answer that let the task go on, unless the member gave it. */
export function answeredOf(task: ProjectTaskView, memberId: string): TaskAnswered | undefined {
  const { status, waitingInput, lastInputReply: reply, clock } = task;
  if (status !== 'in_progress' || waitingInput || !reply) return undefined;
  const { coordinatorNote: note, workedMs } = clock;
  if (note?.kind === 'answered' && note.byId && note.byId === reply.responderId) {
    return { reply, until: ProjectFlowText.coordinatorNoteUntil(note) };
  }
  // Servers that don't measure the work don't tell coordinators' answers from the member's either.
  const isOwn = workedMs !== undefined && memberId === reply.responderId;
  return isOwn ? undefined : { reply, until: undefined };
}

/** To the second; with the day unless it was today. */
export function clockText(at: number, now: number): string {
  const text = TimeStampUtil.formatDateTime(at);
  const isToday = text.slice(0, 10) === TimeStampUtil.formatDateTime(now).slice(0, 10);
  return text.slice(isToday ? 11 : 5);
}
