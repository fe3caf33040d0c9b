/*
 * Drives the pure state functions behind `useRowLeave` without React: each change builds on the
 * state before it, and the outcome is read as one line of text.
 */
import { expect, test } from 'vitest';
import { afterChange, type LeaveState, shownRows, withoutGhost } from './row_leave';

/**
 * Only the first letter counts, so `b2` is a new look of row `b`, not another row.
 */
const keyOf = (row: string) => row.charAt(0);
const start = (text: string): LeaveState<string> => ({ rows: text.split(' '), ghosts: [] });
const change = (state: LeaveState<string>, text: string, reduce = false) =>
  afterChange(state, text.split(' ').filter(Boolean), keyOf, reduce);
/** Ghosts in brackets. */
const show = (state: LeaveState<string>) =>
  shownRows(state, keyOf)
    .map(({ row, leaving }) => (leaving ? `(${row})` : row))
    .join(' ');

test('a row that leaves alone stays where it stood, as it looked last', () => {
  const renamed = change(start('a b c d'), 'a b2 c d');
  expect(show(change(renamed, 'a c d'))).toBe('a (b2) c d');
  expect(show(change(start('a'), ''))).toBe('(a)');
});

test('rows that leave together, or under reduced motion, are gone at once', () => {
  expect(show(change(start('a b c d'), 'a d'))).toBe('a d');
  // One row fewer in all, yet both `b` and `c` have left, so neither stays.
  expect(show(change(start('a b c'), 'a x'))).toBe('a x');
  expect(show(change(start('a b c'), 'a c', true))).toBe('a c');
});

test('two that leave one after the other both stay; one that comes back is live again', () => {
  const first = change(start('a b c d'), 'a c d');
  const second = change(first, 'a d');
  expect(show(second)).toBe('a (b) (c) d');
  // Dropping `b` at index 1 moves the ghost `c` from 2 to 1; otherwise it would land behind `d`.
  expect(show(withoutGhost(second, 'b'))).toBe('a (c) d');
  expect(show(change(second, 'a c d'))).toBe('a (b) c d');
});
