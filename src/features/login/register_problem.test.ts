/*
 * Pins down the order in which an entry is checked on the device, and the words that a failed call
 * turns into.
 */
import { expect, test } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { problemIn, problemOf } from './register_problem';

const entry = { name: '小王', account: 'wang', password: 'secret', confirm: 'secret' };

// Rows that break two fields show the order: with name and account both empty, only the name is
// told. The trailing space in the last row makes the passwords differ, so they are compared
// untrimmed.
test.each([
  [{ name: '', account: '' }, '请输入姓名', ['name']],
  [{ account: '', password: '' }, '请输入账号', ['account']],
  [{ password: '12345', confirm: '' }, '密码至少 6 位', ['password']],
  [{ confirm: 'secret ' }, '两次输入的密码不一致', ['password', 'confirm']],
])('%o is told as the first thing to correct', (change, message, fields) => {
  expect(problemIn({ ...entry, ...change })).toEqual({ message, fields });
});

test('the form of the account is left to the server', () => {
  expect(problemIn({ ...entry, account: '1 !' })).toBeUndefined();
});

// A known code wins over the text beside it, here 'taken'. Without a code the server's own words
// are shown, but a bare 'HTTP 404' gives way to a general sentence.
test.each([
  [new Error('storage'), '无法连接服务器，请检查网络后重试'],
  [KelvoApiError.noReply(), '无法连接服务器，请检查网络后重试'],
  [apiError(409, 'taken', 'ACCOUNT_CONFLICT'), '该账号已被占用，请换一个'],
  [apiError(403, '暂停注册'), '暂停注册'],
  [apiError(404, 'HTTP 404'), '请求没有被服务器接受，请稍后重试。'],
  [apiError(503, 'HTTP 503'), '服务器暂时出了问题，请稍后重试。'],
])('%s becomes words for the member', (failure, message) => {
  expect(problemOf(failure).message).toBe(message);
});

function apiError(status: number, error: string, code?: string): KelvoApiError {
  return new KelvoApiError({ status, error, code });
}
