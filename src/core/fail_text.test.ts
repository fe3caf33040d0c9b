/*
 * Pins which failures are told in the server's words and which in fixed sentences. Refusals below
 * 500 may speak for themselves; no reply, foreign errors and broken servers may not.
 */
import { expect, test } from 'vitest';
import * as FailText from './fail_text';
import { KelvoApiError } from './kelvo_api_error';

const refused = (status: number, error: string) => new KelvoApiError({ status, error });
const noServer = '无法连接服务器，请检查网络后重试。';
const brokenServer = '服务器暂时出了问题，请稍后重试。';

test.each([
  ['no reply', KelvoApiError.noReply(), noServer],
  ['a failure of the device', new Error('disk full'), noServer],
  ['a broken server, whatever it says', refused(503, '维护中'), brokenServer],
  ['a refusal without words', refused(400, 'HTTP 400'), '请求没有被服务器接受，请稍后重试。'],
])('%s is told behind what failed', (_, error, reason) => {
  // Without usable words from the server, both functions end in the same plain sentence, and
  // `headed` only puts the head before it.
  expect(FailText.reason(error)).toBe(reason);
  expect(FailText.headed(error, '没能保存')).toBe(`没能保存：${reason}`);
});

// A bare status is "HTTP " and exactly three digits, so "HTTP 4000" counts as words.
test.each([
  [refused(422, ' 名称太长 '), '名称太长', '名称太长'],
  [refused(400, 'HTTP 400'), undefined, undefined],
  [refused(400, 'HTTP 4000'), 'HTTP 4000', 'HTTP 4000'],
  [refused(502, 'HTTP 502'), undefined, undefined],
  [refused(500, '内部错误'), '内部错误', undefined],
  [KelvoApiError.noReply(), KelvoApiError.noReply().error, undefined],
  [new Error('disk full'), undefined, undefined],
])('what %s says, and whether it helps the member', (error, words, message) => {
  expect(FailText.wordsOf(error)).toBe(words);
  expect(FailText.apiMessage(error)).toBe(message);
});

test("the server's own words stand alone", () => {
  expect(FailText.headed(refused(404, ' 没有这台设备 '), '没能保存')).toBe('没有这台设备');
});
