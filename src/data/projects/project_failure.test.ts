import { expect, test } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import * as ProjectFailRule from './project_failure';

const failure = (status: number, code?: string, error = '') =>
  new KelvoApiError({ status, code, error });

test.each([
  [failure(422, undefined, ' 名称太长 '), '名称太长'],
  [failure(400, undefined, 'HTTP 400'), undefined],
  [failure(400, undefined, 'HTTP 4000'), 'HTTP 4000'],
  [failure(500, undefined, '内部错误'), undefined],
  [KelvoApiError.noReply(), undefined],
  [new Error('x'), undefined],
])('of %s the member is told %s', (error, text) => {
  expect(ProjectFailRule.apiMessage(error)).toBe(text);
});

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
