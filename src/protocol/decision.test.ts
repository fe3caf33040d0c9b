/*
 * Covers the defaults of a decision, the check of its recommended choice, the sort order, and the
 * count that goes with a list.
 */
import { expect, test } from 'vitest';
import { ChatDecisionList, ChatDecisionView, compareDecisions, isOpenDecision } from './decision';

test('a decision that says nothing is the first question of its message, and closed', () => {
  const decision = ChatDecisionView.fromJson({});
  expect(decision).toMatchObject({ idx: 1, state: 'closed', options: undefined });
  expect(isOpenDecision(decision)).toBe(false);
});

// The index is checked against the choices left after non-text ones are dropped. With "a", 1, "b",
// index 1 means "b", and index 2 is out of range although the raw list has three entries.
test.each([
  [['a', 1, 'b'], 1, ['a', 'b'], 1],
  [['a', 'b'], 1.9, ['a', 'b'], 1],
  [['a', 1, 'b'], 2, ['a', 'b'], undefined],
  [['a'], -1, ['a'], undefined],
  [[], 0, undefined, undefined],
  [[1], 0, undefined, undefined],
  ['a', 0, undefined, undefined],
])('options %j with %j recommended', (options, recommended, choices, index) => {
  const decision = ChatDecisionView.fromJson({ options, recommended });
  expect(decision).toMatchObject({ options: choices, recommended: index });
});

test('decisions come oldest first, then by question, then by id', () => {
  const decision = (id: string, createdAt: number, idx: number) =>
    ChatDecisionView.of({ id, createdAt, idx });
  const sorted = [
    decision('late', 2, 1),
    decision('second', 1, 2),
    decision('b', 1, 1),
    decision('a', 1, 1),
  ].sort(compareDecisions);
  expect(sorted.map(({ id }) => id)).toEqual(['a', 'b', 'second', 'late']);
});

// Entries without an id are skipped. A missing `openTotal` becomes the number of decisions kept,
// here 2, while a given 12 stands beside a list of one.
test.each([
  [{ decisions: [{ id: 'a' }, {}, 4, { id: 'b' }] }, ['a', 'b'], 2],
  [{ decisions: [{ id: 'a' }], openTotal: 12 }, ['a'], 12],
  [null, [], 0],
])('the list %j', (json, ids, openTotal) => {
  const list = ChatDecisionList.fromJson(json);
  expect(list.decisions.map(({ id }) => id)).toEqual(ids);
  expect(list.openTotal).toBe(openTotal);
});
