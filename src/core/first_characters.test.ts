/*
 * Checks that the cut counts visible characters: joined emoji and skin tones stay whole.
 */
import { expect, test } from 'vitest';
import { firstCharacters } from './first_characters';

test.each([
  ['备注', 2, '备注'],
  ['备注名', 2, '备注'],
  ['😀😀😀', 2, '😀😀'],
  ['👨‍👩‍👧👍🏽é好', 3, '👨‍👩‍👧👍🏽é'],
])('of %s only the first %d characters', (text, most, start) => {
  expect(firstCharacters(text, most)).toBe(start);
});
