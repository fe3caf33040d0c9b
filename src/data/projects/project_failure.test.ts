/*
 * Runs `taskFail` through a table of error, attempted act and expected meaning: the same 403 reads
 * differently for each act, a 404 counts whatever its code, and a status without a rule is
 * generic.
 */
import { expect, test } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import * as ProjectFailRule from './project_failure';

const failure = (status: number, code?: string) => new KelvoApiError({ status, code, error: '' });

test.each([
  [failure(400, 'PROJECT_INVALID'), 'cancel', 'stateChanged'],
  [failure(403, 'PROJECT_FORBIDDEN'), 'complete', 'completeNotYou'],
  [failure(403, 'PROJECT_FORBIDDEN'), 'reply', 'replyNotAllowed'],
  [failure(403, 'PROJECT_FORBIDDEN'), 'cancel', 'forbidden'],
  [failure(404, 'ANY'), 'cancel', 'notFound'],
  [failure(409), 'cancel', 'generic'],
] as const)('%s of a task: %s failed as %s', (error, act, fail) => {
  expect(ProjectFailRule.taskFail(error, act)).toBe(fail);
});
