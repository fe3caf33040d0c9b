/*
 * Checks the limit of 80,000 code points on both sides. The mixed text has 120,001 units, fewer
 * than twice the limit, so only a real count finds its 80,001 characters.
 */
import { expect, test } from 'vitest';
import { isTooLong } from './message_text_limit';

test.each([
  ['nothing', '', false],
  ['as many characters as may be', '字'.repeat(80_000), false],
  ['one more', '字'.repeat(80_001), true],
  ['as many that take two units each', '😀'.repeat(80_000), false],
  ['these and half a character', `${'😀'.repeat(79_999)}\ud83d`, false],
  ['these and one half too many', `${'😀'.repeat(80_000)}\ud83d`, true],
  ['one more that takes two units', '😀'.repeat(80_001), true],
  ['two-unit characters among others', `${'😀'.repeat(40_000)}${'字'.repeat(40_001)}`, true],
])('%s', (_, text, tooLong) => {
  expect(isTooLong(text)).toBe(tooLong);
});
