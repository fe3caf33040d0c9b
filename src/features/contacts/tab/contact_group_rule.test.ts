/*
 * Checks the layout rules of the contacts tab: where removed friends stay, how guides share a row,
 * and how far down a letter begins. Each test builds a model from small lists and reads it back
 * through the rule's own functions.
 */
import { expect, test } from 'vitest';
import { emptyGroup } from '../../../data/people/friend_group';
import { GuideAgentLite } from '../../../protocol/guide_agent';
import { OrgSummaryLite } from '../../../protocol/organisation';
import { UserCard } from '../../../protocol/user_card';
import * as ContactGroupRule from './contact_group_rule';

const friendGroups = [emptyGroup('B', 3), emptyGroup('#', 1)];
const agent = (id: string, builtinRole?: string) => GuideAgentLite.fromJson({ id, builtinRole });
const card = (id: string) => UserCard.fromJson({ id });

test('removed friends keep their place, their letter too when it has nobody else', () => {
  // The keys are the slots that the removed friends held, given out of order on purpose, as are
  // the letters.
  const ghosts = new Map([
    [
      '#',
      new Map([
        [5, card('late')],
        [9, card('later')],
      ]),
    ],
    ['C', new Map([[0, card('c')]])],
    [
      'B',
      new Map([
        [3, card('b3')],
        [1, card('b1')],
      ]),
    ],
  ]);
  const model = ContactGroupRule.build({ friendGroups, myAgents: [], orgs: [], ghosts });
  // Slots come back sorted and letters in order. C has no friend group left, hence the index -1.
  // The group "#" has one friend, so its ghosts at 5 and 9 move up to 1 and 2, leaving no gap.
  expect(
    model.groups.map(({ letter, groupIndex, ghosts }) => [letter, groupIndex, [...ghosts.keys()]]),
  ).toEqual([
    ['B', 0, [1, 3]],
    ['C', -1, [0]],
    ['#', 1, [1, 2]],
  ]);
  const [b] = model.groups;
  if (!b) throw new Error('no group');
  // Three friends and two ghosts fill five slots. The friend index skips ghosts: slot 2 holds
  // friend 1, because b1 takes slot 1.
  const slots = [0, 1, 2, 3, 4].map((slot) => ContactGroupRule.slotAt(b, slot));
  expect(slots.map(({ ghost, friendIndex }) => ghost?.id ?? friendIndex)).toEqual([
    0,
    'b1',
    1,
    'b3',
    2,
  ]);
  // The header of B with 5 rows, that of C with one.
  const distance =
    ContactGroupRule.letterOffsetOf(model, '#') - ContactGroupRule.letterOffsetOf(model, 'B');
  // Two headers of 28 and six rows of 60 make 416.
  expect(distance).toBe(2 * 28 + 6 * 60);
});

test('several guides share the row of the first', () => {
  const myAgents = [agent('x'), agent('g1', 'guide'), agent('y'), agent('g2', 'guide')];
  const rowsOf = (guides: GuideAgentLite[], agents = myAgents) =>
    ContactGroupRule.build({ friendGroups, myAgents: agents, orgs: [], guides }).agents.map(
      (row) => `${row.agent.id} ${ContactGroupRule.subOf(row, row.agent.id)}`,
    );
  // The first in guides heads the shared row, so g2 appears in the place where g1 stood among the
  // agents. The number is that of the guides given, 3, though g3 is not among the agents.
  expect(rowsOf([agent('g2'), agent('g1'), agent('g3')])).toEqual([
    'x @x',
    'g2 @g2 · 3 台设备',
    'y @y',
  ]);
  // With no guides given, g1 is an ordinary row in spite of its role.
  expect(rowsOf([], myAgents.slice(0, 2))).toEqual(['x @x', 'g1 @g1']);
  // Guides alone add no row when none of the agents is one.
  expect(rowsOf([agent('g1'), agent('g2')], [agent('x')])).toEqual(['x @x']);
});

test('a letter begins below all that stands above the friends', () => {
  const orgs = [OrgSummaryLite.fromJson({ id: 'o1' }), OrgSummaryLite.fromJson({ id: 'o2' })];
  const offsetWith = (myAgents: GuideAgentLite[], agentsHaveMore: boolean) =>
    ContactGroupRule.letterOffsetOf(
      ContactGroupRule.build({ friendGroups, myAgents, orgs, agentsHaveMore }),
      'B',
    );
  // Two organisations take 120, and with 28 and 44 the letter begins at 192.
  expect(offsetWith([], false)).toBe(2 * 60 + 28 + 44);
  // One agent's row brings it to 252; that more agents are to come adds nothing further.
  expect(offsetWith([agent('x')], true)).toBe(2 * 60 + 28 + 60 + 44);
});
