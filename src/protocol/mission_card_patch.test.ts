/*
 * Checks that merging a patch into a stored card gives the expected rows, or nothing when the two
 * don't fit. The table cases compare joined titles, so one string shows both order and content.
 */
import { expect, test } from 'vitest';
import { applyMissionCardPatch, MissionCardPatch } from './mission_card_patch';

const task = (taskId: string, title = taskId) => ({ taskId, title });
const card = {
  missionId: 'm',
  status: 'in_progress',
  version: 3,
  tasks: [task('A'), task('B'), task('C')],
};
/**
 * Leaves A, B and D, so an `order` must name exactly these: two ids fail on length, X on lookup,
 * and a second A because the first used it up.
 */
const change = { rows: [task('B', 'B2'), task('D')], removedTaskIds: ['C'] };

function titlesAfter(patch: object, stored: object = card) {
  const merged = applyMissionCardPatch(MissionCardPatch.fromJson(patch), { ...stored }, 4);
  return (merged?.tasks as { title: string }[] | undefined)?.map(({ title }) => title).join(' ');
}

// A row sent twice keeps its first place but its last content, as a `Map` does: D, E, D2 gives D2
// E.
test.each([
  ['nothing changes', {}, 'A B C'],
  ['a changed, a new and a removed task', change, 'A B2 D'],
  ['the same in a new order', { ...change, order: ['D', 'A', 'B'] }, 'D A B2'],
  ['a task both changed and removed', { rows: [task('A', 'A2')], removedTaskIds: ['A'] }, 'B C'],
  ['a new row twice', { rows: [task('D'), task('E'), task('D', 'D2')] }, 'A B C D2 E'],
  ['an order that is too short', { ...change, order: ['D', 'A'] }, undefined],
  ['an order with a stranger', { ...change, order: ['D', 'A', 'X'] }, undefined],
  ['an order that names a task twice', { ...change, order: ['D', 'A', 'A'] }, undefined],
  ['a row without an id', { rows: [{ title: 'x' }] }, undefined],
  ['a row that is no map', { rows: [task('D'), 4] }, undefined],
])('%s', (_, patch, titles) => {
  expect(titlesAfter(patch)).toBe(titles);
});

test('a card whose tasks can not be read is fetched anew', () => {
  expect(titlesAfter({}, { ...card, tasks: null })).toBeUndefined();
  expect(titlesAfter({}, { ...card, tasks: [task('A'), { title: 'B' }] })).toBeUndefined();
});

test('the header changes the card, but not what identifies it', () => {
  // `projectId` is not on `card`, so letting it through would add a key and fail `toEqual`.
  const header = { status: 'completed', missionId: 'x', projectId: 'x', tasks: [], version: 99 };
  const merged = applyMissionCardPatch(MissionCardPatch.fromJson({ header }), card, 4);
  expect(merged).toEqual({ ...card, status: 'completed', version: 4 });
  // `card` was passed uncopied, so this proves the merge leaves its input alone.
  expect(card.status).toBe('in_progress');
});
