import { expect, test } from 'vitest';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';
import { gridChange, noChange } from './grid_change';

const members = (ids: string) => [...ids].map((id) => ({ id, name: id }) as ChatDetailMemberCellVm);

test.each<[string, string, object | undefined]>([
  ['abc', 'abc', undefined],
  ['abc', 'abcde', { moved: [], entered: { d: 0, e: 1 }, left: [] }],
  ['abcd', 'acd', { moved: ['c2', 'd3'], entered: {}, left: ['b1'] }],
  ['abcd', 'dabc', { moved: ['d3', 'a0', 'b1', 'c2'], entered: {}, left: [] }],
])('from %s to %s', (before, after, expected) => {
  const change = gridChange(members(before), members(after));
  expect(
    change && {
      moved: [...change.moved].map(([id, from]) => id + from),
      entered: Object.fromEntries(change.entered),
      left: change.left.map(({ member, from }) => member.id + from),
    },
  ).toEqual(expected);
});

test.each([
  ['', 'abc'],
  ['abc', 'abcdefg'],
  ['abcd', 'ab'],
])('from %s to %s nobody moves', (before, after) => {
  expect(gridChange(members(before), members(after))).toBe(noChange);
});
