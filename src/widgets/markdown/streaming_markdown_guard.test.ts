/*
 * Checks the weights that make up a structure score and the limits within which the guard keeps
 * showing an older text.
 */
import { expect, test } from 'vitest';
import { computeStructureScore, StreamingMarkdownGuard } from './streaming_markdown_guard';

// A loose list counts its two paragraphs, 4 + 1 + 1, while a tight one hides them. In the last
// case the heading lies inside an open fence: 1 + 6 + 7.
test.each([
  ['', 0],
  ['# a', 6],
  ['- a\n- b', 4],
  ['- a\n\n- b', 6],
  ['> a', 6],
  ['| a | b |\n|---|---|\n| 1 | 2 |', 7],
  ['a\n\n---\n\n```\n# b', 14],
])('structure of %j: %i', (text, score) => {
  expect(computeStructureScore(text)).toBe(score);
});

test('a collapse of the structure is held back for a while', () => {
  const guard = new StreamingMarkdownGuard();
  const before = 'x'.repeat(100);
  const after = (more: number) => before + 'y'.repeat(more);
  expect(guard.resolve(before, 12, 0)).toBe(before);
  // Held because 7 + 4 is below 12. The wait counts from here, so it ends at 1600.
  expect(guard.resolve(after(1), 7, 1000)).toBe(before);
  expect(guard.resolve(after(64), 7, 1599)).toBe(before);
  expect(guard.resolve(after(64), 7, 1600)).toBe(after(64));
  // What was let through is the new measure.
  expect(guard.resolve(after(65), 7, 1601)).toBe(after(65));
});

test('64 more characters, a small drop or a shorter text are not held back', () => {
  const guard = new StreamingMarkdownGuard();
  guard.resolve('abc', 12, 0);
  // 8 + 4 equals 12, which is not yet a collapse.
  expect(guard.resolve('abcd', 8, 0)).toBe('abcd');
  guard.resolve('abcde', 12, 0);
  expect(guard.resolve('abcdef', 7, 0)).toBe('abcde');
  const longer = `abcdef${'g'.repeat(64)}`;
  expect(guard.resolve(longer, 7, 1)).toBe(longer);
  guard.resolve(`${longer}h`, 20, 2);
  expect(guard.resolve('new', 1, 3)).toBe('new');
});
