/*
 * Checks which missions count as open by driving `ProjectLaneFolds` over an in-memory storage.
 * Each test builds its own folds, feeds them through `put`, `meet`, `attach` or `drop`, and
 * compares `allOpen` or the stored JSON. `put` and `drop` start a write without waiting for it, so
 * a test that looks at the stored value awaits `settled` first.
 */
import { expect, test } from 'vitest';
import { testAnswer } from '../../../core/testing/test_answer';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import { ProjectLaneScreen } from '../../../protocol/project_lane';
import { ProjectLaneFolds } from './lane_folds';
import { landedMission } from './lane_landing';

/**
 * Has to equal the key that the class builds from member 'm' and project 'p', or the prepared
 * values would not be found.
 */
const key = 'kelvo.project.laneFolds.m.p';
const foldsOf = (storage = new MemoryKeyValueStorage()) =>
  new ProjectLaneFolds(storage, { memberId: 'm', projectId: 'p' });
/**
 * The timer fires after the pending promise callbacks, so a started read, merge and write are
 * through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** Missions with so many tasks in progress each. */
const missionsOf = (inProgress: Readonly<Record<string, number>>) =>
  Object.entries(inProgress)
    .flatMap(([missionId, count]) => {
      const head = { missionId, counts: { inProgress: count } };
      return ProjectLaneScreen.fromJson({ missionLanes: [head] }).missionLanes ?? [];
    })
    .map((head) => landedMission(undefined, head, { changed: new Set(), seq: 0 }));

// The read is held back, so at first 'd' is open by default and 'e' by choice. Once it is through,
// the stored 'd: false' beats the default, while the later 'b: false' beats the stored 'true'. The
// value of 'c' is no boolean and is dropped.
test('what the member opens and closes counts, though the device tells only later how they left the missions', async () => {
  const storage = new MemoryKeyValueStorage([[key, '{"a":true,"b":true,"c":"?","d":false}']]);
  const told = testAnswer();
  const { read } = storage;
  storage.read = (name) => told.promise.then(() => read.call(storage, name));
  const folds = foldsOf(storage);
  folds.meet(missionsOf({ d: 1 }), () => true);
  folds.put('b', false);
  folds.put('e', true);
  expect(folds.allOpen).toEqual(['d', 'e']);
  told.resolve();
  await settled();
  expect(folds.allOpen).toEqual(['a', 'e']);

  const next = foldsOf(storage);
  await next.load();
  expect(['a', 'b', 'c', 'd', 'e'].map((id) => next.isOpen(id))).toEqual([
    true,
    false,
    false,
    false,
    true,
  ]);
});

// All 42 stay open in memory, but the write takes the last 40, so 'm0' and 'm1' are missing from
// the storage.
test('however many missions are open, the last 40 are open the next time; those that ended are not', async () => {
  const storage = new MemoryKeyValueStorage([[key, 'not JSON']]);
  const folds = foldsOf(storage);
  const ids = Array.from({ length: 42 }, (_, i) => `m${i}`);
  for (const id of ids) folds.put(id, true);
  expect(folds.allOpen).toEqual(ids);
  await settled();
  expect(Object.keys(JSON.parse(storage.values.get(key) ?? ''))).toEqual(ids.slice(2));
  folds.drop((id) => id !== 'm5');
  await settled();
  expect(storage.values.get(key)).toBe('{"m5":true}');
});

test.each([
  ['few missions with much room, where something goes on', { a: 1, b: 0 }, true, ['a']],
  ['little room', { a: 1, b: 0 }, false, []],
  ['many missions', { a: 1, b: 1, c: 1 }, true, []],
])('by default: %s', (_, missions, hasRoom, open) => {
  const folds = foldsOf();
  folds.attach();
  folds.meet(missionsOf(missions), () => hasRoom);
  expect(folds.allOpen).toEqual(open);
});

// The second `meet` finds both missions already met, so 'b' stays closed though it is busy now.
// Another `attach` forgets what was met, and the third `meet` opens 'b'. The defaults go when the
// count of boards falls from 1 to 0.
test('what is open by default stays until the last board goes, and nothing joins it under the eyes of the reader', () => {
  const folds = foldsOf();
  const leave = folds.attach();
  folds.meet(missionsOf({ a: 1, b: 0 }), () => true);
  folds.meet(missionsOf({ a: 0, b: 1 }), () => true);
  expect(folds.allOpen).toEqual(['a']);
  const leaveOther = folds.attach();
  folds.meet(missionsOf({ a: 0, b: 1 }), () => true);
  leaveOther();
  expect(folds.allOpen).toEqual(['a', 'b']);
  leave();
  expect(folds.allOpen).toEqual([]);
});
