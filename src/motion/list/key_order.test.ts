/*
 * Checks the comparison of two key orders and the plan built on it, writing each order as a string
 * with one letter per row.
 */
import { expect, test } from 'vitest';
import { keyOrderDiff } from './key_order_diff';
import * as ListMotionPlan from './list_motion_plan';

const keys = (text: string) => [...text];

// From "XABCY" to "XBCAY" the common X and Y are cut off, which leaves ABC against BCA: A went
// from 1 to 3. "AB" to "BA" could be told as either key moving; the upward move is tried first, so
// B is named.
test.each([
  ['', '', { change: 'same' }],
  ['', 'A', { change: 'inserted', key: 'A', to: 0 }],
  ['A', '', { change: 'removed', key: 'A', from: 0 }],
  ['ABC', 'AC', { change: 'removed', key: 'B', from: 1 }],
  ['AB', 'ABC', { change: 'inserted', key: 'C', to: 2 }],
  ['AB', 'BA', { change: 'moved', key: 'B', from: 1, to: 0 }],
  ['ABCD', 'DABC', { change: 'moved', key: 'D', from: 3, to: 0 }],
  ['ABCD', 'BCDA', { change: 'moved', key: 'A', from: 0, to: 3 }],
  ['XABCY', 'XBCAY', { change: 'moved', key: 'A', from: 1, to: 3 }],
  ['ABCD', 'BADC', { change: 'other' }],
  ['ABC', 'AXC', { change: 'other' }],
  ['ABC', 'CBA', { change: 'other' }],
  ['A', 'ABC', { change: 'other' }],
])('from "%s" to "%s"', (before, after, expected) => {
  expect(keyOrderDiff(keys(before), keys(after))).toEqual(expected);
});

// The fourth entry of each case is read only by the title.
test.each([
  ['', 'A', false, 'from nothing'],
  ['ABC', 'XAYBZC', true, 'three arrive'],
  ['ABC', 'WXAYBZC', false, 'four arrive'],
  ['ABC', 'AC', true, 'one leaves'],
  ['ABC', 'A', false, 'two leave'],
  ['ABCDEF', 'DABFCE', true, 'two move'],
  ['ABCDE', 'EDCBA', false, 'all turn round'],
])('from "%s" to "%s" is small: %s (%s)', (before, after, expected) => {
  expect(ListMotionPlan.playable(keys(before), keys(after))).toBe(expected);
});

// A was there before and B is gone, so neither is listed.
test('arriving keys keep their new order', () => {
  expect(ListMotionPlan.addedKeys(keys('AB'), keys('CAD'))).toEqual(['C', 'D']);
});
