/*
 * Checks which problem is told first and where the limits on length lie.
 */
import { expect, test } from 'vitest';
import { passwordProblem, profileProblem } from './account_rules';

// The third row ends in a full-width ６, which is another character than 6.
test.each([
  [{ old: '', fresh: '12345', confirm: 'x' }, 'old'],
  [{ old: 'a', fresh: '12345', confirm: 'x' }, 'fresh'],
  [{ old: 'a', fresh: '123456', confirm: '12345６' }, 'confirm'],
  [{ old: 'a', fresh: '123456', confirm: '123456' }, undefined],
])('the first field of %o that keeps the password from being changed', (entered, field) => {
  expect(passwordProblem(entered)?.field).toBe(field);
});

// 24 waves pass although they are 48 UTF-16 units; a name that is too long is told before the
// signature.
test.each([
  ['', '', '昵称不能为空'],
  ['🌊'.repeat(24), '', undefined],
  ['名'.repeat(25), '签'.repeat(61), '昵称最多 24 个字'],
  ['名', '签'.repeat(60), undefined],
  ['名', '签'.repeat(61), '签名最多 60 个字'],
])('a profile of %s and %s', (name, signature, text) => {
  expect(profileProblem({ name, signature })?.text).toBe(text);
});
