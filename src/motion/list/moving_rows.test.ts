/*
 * Feeds each result of `moved` into the next call and compares the rows as text, with `+` for born
 * and `-` for leaving.
 */
import { expect, test } from 'vitest';
import { moved } from './moving_rows';

const told = (rows: ReturnType<typeof moved<string>>) =>
  rows.map(({ key, born, leaving }) => `${key}${born ? '+' : ''}${leaving ? '-' : ''}`).join(' ');
const keyOf = (row: string) => row;

test('what leaves collapses where it stood, and may come back before it is gone', () => {
  const first = moved([], ['a', 'b', 'c'], keyOf);
  expect(told(first)).toBe('a b c');
  const left = moved(first, ['a', 'c', 'd'], keyOf);
  expect(told(left)).toBe('a b- c d+');
  expect(told(moved(left, ['a', 'b', 'c', 'd'], keyOf))).toBe('a b c d+');
  // A leaving row is a copy of the earlier one, so `d` stays born.
  expect(told(moved(left, [], keyOf))).toBe('a- b- c- d+-');
});
