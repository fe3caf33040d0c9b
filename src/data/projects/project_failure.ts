import { KelvoApiError } from '../../core/kelvo_api_error';

/*
 * What a failed call means to the member, read as `ProjectFailRule.taskFail(error, act)`.
 */

/** What the member wanted to do to a task. */
export type ProjectTaskAct =
  | 'complete'
  | 'cancel'
  | 'reopen'
  | 'reassign'
  | 'reply'
  | 'parallel'
  | 'stopWaiting'
  | 'releaseResources'
  | 'limit'
  | 'hold'
  | 'content';

export type ProjectTaskFail =
  /** The task changed meanwhile. */
  | 'stateChanged'
  /** Only its assignee may complete it. */
  | 'completeNotYou'
  /** The member is no longer among those who may answer. */
  | 'replyNotAllowed'
  | 'forbidden'
  | 'notFound'
  | 'generic';

export function taskFail(error: unknown, act: ProjectTaskAct): ProjectTaskFail {
  if (!(error instanceof KelvoApiError)) return 'generic';
  const { status, code } = error;
  if (status === 400 && code === 'PROJECT_INVALID') return 'stateChanged';
  if (status === 403 && code === 'PROJECT_FORBIDDEN') {
    if (act === 'complete') return 'completeNotYou';
    return act === 'reply' ? 'replyNotAllowed' : 'forbidden';
  }
  return status === 404 ? 'notFound' : 'generic';
}

/** Whether the task should be loaded again, to show how it stands now. */
export function needsRefresh(fail: ProjectTaskFail): boolean {
  return fail === 'stateChanged' || fail === 'completeNotYou' || fail === 'replyNotAllowed';
}
