/*
 * Checks which tasks get a row on a full mission card and which differences between two versions
 * count as a change.
 */
import { expect, test } from 'vitest';
import { MissionCardPayload, MissionCardTaskRow } from '../../../protocol/card_payloads';
import { changesBetween, visibleRows } from './chat_mission_rows';

const rows = (statuses: readonly string[]) =>
  statuses.map((status, index) => MissionCardTaskRow.of({ taskId: `t${index}`, status }));

test('of many tasks the open ones are shown, and as many others as there is room for', () => {
  // Tasks 2, 9 and 11 are open. Of the 8 places 5 remain, which go to the first closed ones: 0, 1,
  // 3, 4 and 5.
  const statuses = Array.from({ length: 12 }, (_, index) =>
    [2, 9, 11].includes(index) ? 'queued' : index % 2 ? 'done' : 'cancelled',
  );
  expect(visibleRows(rows(statuses)).map(({ taskId }) => taskId)).toEqual(
    [0, 1, 2, 3, 4, 5, 9, 11].map((index) => `t${index}`),
  );
});

// The last case is the counterpart: title and queue position may differ, and a blocked count of 0
// equals none.
test.each([
  [{ status: 'done' }, true],
  [{ autoStarted: true }, true],
  [{ waitingInput: true }, true],
  [{ blockedByCount: 2 }, true],
  [{ blockedByCount: 0, title: '改了名', queuePosition: 3 }, false],
])('a task that became %j has changed: %s', (change, expected) => {
  const [task = MissionCardTaskRow.of({})] = rows(['todo']);
  const card = (version: number, row: MissionCardTaskRow) =>
    MissionCardPayload.of({ version, tasks: [row] });
  const { taskIds } = changesBetween(card(1, task), card(2, { ...task, ...change }));
  expect(taskIds.has('t0')).toBe(expected);
});
