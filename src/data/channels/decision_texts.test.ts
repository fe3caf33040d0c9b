/*
 * Checks the text an answer is sent as, and the error texts shown when sending fails. The batch
 * cases run `batchErrors` on a list of failures and compare each failed row with what
 * `answerError` gives for it alone, so just the focus row may differ.
 */
import { expect, test } from 'vitest';
import { ChatDecisionView } from '../../protocol/decision';
import { answerError, batchErrors, composeText, type FailedAnswer } from './decision_texts';

// Choice 2 is past the end of two options, so it adds no line and the words go alone; blank words
// with no choice give an empty answer.
test.each([
  [['Yes', 'No'], { choice: 1, text: '' }, 'No'],
  [['Yes', 'No'], { choice: 1, text: ' but later ' }, 'No\nbut later'],
  [['Yes', 'No'], { text: '  ' }, ''],
  [['Yes', 'No'], { choice: 2, text: 'neither' }, 'neither'],
  [undefined, { choice: 0, text: 'free' }, 'free'],
])('of the options %j, the draft %j is sent as %j', (options, draft, expected) => {
  expect(composeText(ChatDecisionView.of({ options }), draft)).toBe(expected);
});

/**
 * Without a reason the text falls back to 服务器超时.
 */
const refused = (decisionId: string, reason?: string): FailedAnswer => ({
  decisionId,
  offline: false,
  reason,
});
const offline = (decisionId: string): FailedAnswer => ({ decisionId, offline: true });

// After the name come the failures, the sent count, the open row, the expected focus and its text.
// The open row takes the focus only when nothing was sent and every failure is offline; otherwise
// the first failure does.
test.each<[string, FailedAnswer[], number, string | undefined, string, string]>([
  [
    'one of three refused',
    [refused('a', '太长')],
    2,
    'b',
    'a',
    '已发出 2 件，这件没发出去：太长。所选和草稿都在。',
  ],
  [
    'two of three refused',
    [refused('a'), offline('b')],
    1,
    'b',
    'a',
    '已发出 1 件，还有 2 件没发出去：服务器超时。',
  ],
  [
    'all offline, with one of them open',
    [offline('a'), offline('b'), offline('c')],
    0,
    'b',
    'b',
    '网络没连上，这 3 件还没发出去。连上以后再发。',
  ],
  [
    'all offline, with another row open',
    [offline('a'), offline('b')],
    0,
    'z',
    'a',
    '网络没连上，这 2 件还没发出去。连上以后再发。',
  ],
  [
    'none sent, for several reasons',
    [offline('a'), refused('b')],
    0,
    'b',
    'a',
    '2 件都没发出去：网络没连上。你选的和写的都还在。',
  ],
  ['the only one offline', [offline('a')], 0, undefined, 'a', answerError(offline('a')).text],
  ['the only one refused', [refused('a')], 0, undefined, 'a', answerError(refused('a')).text],
])('a batch with %s', (_, failed, sentCount, openId, focusId, text) => {
  const report = batchErrors({ failed, sentCount, openId });
  expect(report.focusId).toBe(focusId);
  for (const answer of failed) {
    const own = answerError(answer);
    const isFocus = answer.decisionId === focusId;
    // The summary replaces `text` alone; `shortText` and the flags stay the row's own.
    expect(report.errors.get(answer.decisionId)).toEqual(isFocus ? { ...own, text } : own);
  }
});
