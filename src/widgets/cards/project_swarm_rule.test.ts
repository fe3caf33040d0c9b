/*
 * Tables pin down when a count or a reason is worth showing, and a last test which choices a task
 * offers. Zero stands for "no mark", undefined for "no reason".
 */
import { expect, test } from 'vitest';
import * as ProjectSwarmRule from './project_swarm_rule';

test.each([
  ['in_progress', 1, 0],
  ['in_progress', 3, 3],
  ['queued', 3, 0],
])('a task that is %s and counts %d shows %d', (status, count, shown) => {
  expect(ProjectSwarmRule.concurrentFor(status, count)).toBe(shown);
});

// Both conditions are needed: an agent with 1 task shows 0, and so does a user with 4.
test.each([
  ['agent', 1, 0],
  ['agent', 4, 4],
  ['user', 4, 0],
])('a member of type %s with %d tasks shows %d', (memberType, inFlightCount, shown) => {
  expect(ProjectSwarmRule.inFlightOf({ memberType, inFlightCount })).toBe(shown);
});

test.each([
  ['queued', 'host_full', '这台电脑同时在做的单已满'],
  ['in_progress', 'busy', undefined],
  ['queued', undefined, undefined],
] as const)('why a task that is %s waits: %s', (status, reason, text) => {
  expect(ProjectSwarmRule.queueReasonFor(status, reason)).toBe(text);
});

// The second argument tells whether the task is in a mission. Outside one, "exclusive" is offered
// only while it is the current choice.
test('only what may be exclusive, or already is, can be made so', () => {
  const offersExclusive = (...choice: Parameters<typeof ProjectSwarmRule.parallelOptions>) =>
    ProjectSwarmRule.parallelOptions(...choice).includes('exclusive');
  expect(offersExclusive('follow', false)).toBe(false);
  expect(offersExclusive('follow', true)).toBe(true);
  expect(offersExclusive('exclusive', false)).toBe(true);
});
