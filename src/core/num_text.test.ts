/*
 * Pins the grouping of digits, short token counts and worded durations, mostly at the edges
 * between their forms.
 */
import { expect, test } from 'vitest';
import * as NumText from './num_text';

test.each([
  [0, '0'],
  [999, '999'],
  [1000, '1,000'],
  [1234567, '1,234,567'],
  [-1234, '-1,234'],
  [-123, '-123'],
])('groups %i as %s', (n, text) => expect(NumText.group(n)).toBe(text));

// 9,999,999 rounds to 10,000 thousands, too many for its band, so it moves on and reads 1,000 万.
test.each([
  [-20_000, '-20,000'],
  [9999, '9,999'],
  [10_000, '1.0 万'],
  [12_345, '1.2 万'],
  [9_999_999, '1,000 万'],
  [12_345_678, '1,235 万'],
  [99_999_999, '1.00 亿'],
  [123_456_789, '1.23 亿'],
])('counts %i tokens as %s', (n, text) => expect(NumText.tokens(n)).toBe(text));

test.each([
  [-5, '不到 1 分钟'],
  [59_999, '不到 1 分钟'],
  [60_000, '1 分钟'],
  [3_600_000, '1 小时 0 分'],
  [5_400_000, '1 小时 30 分'],
  [90_000_000, '1 天 1 小时'],
])('words %i ms as %s', (ms, text) => expect(NumText.duration(ms)).toBe(text));
