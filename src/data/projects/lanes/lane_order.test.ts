/*
 * Checks where `placeRow` puts a task among lanes and when it leaves the task out. The lanes are
 * built with `laneRows`, and `idsOf` turns the result into joined ids per lane, so that one
 * comparison shows both lane and order. The last test compares by identity instead, since
 * unchanged lanes must remain the same objects.
 */
import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../protocol/project_task';
import { placeRow, withoutRow } from './lane_order';
import { laneRows, type ProjectLaneRows } from './lane_state';

const task = (taskId: string, fields: Partial<ProjectTaskView> = {}) =>
  ProjectTaskView.of({ taskId, updatedAt: 1, ...fields });

const idsOf = (lanes: readonly ProjectLaneRows[]) =>
  Object.fromEntries(lanes.map(({ key, rows }) => [key, rows.map(({ taskId }) => taskId).join()]));

// The row 'x' falls between 'a' and 'b' by its own field, such as queue order 2 between 1 and 3.
// Without a queue order it ties with 'c', and the task id decides, so it comes last.
test.each<[string, string, Partial<ProjectTaskView>, string]>([
  ['a queue by its order, those without one last', 'queued', { queueOrder: 2 }, 'a,x,b,c'],
  ['the queue, without a place', 'queued', {}, 'a,b,c,x'],
  ['what is done, latest first', 'done', { doneAt: 25 }, 'a,x,b,c'],
  ['what is to do, oldest first', 'todo', { createdAt: 15 }, 'a,x,b,c'],
])('%s', (_, key, place, order) => {
  const status = key;
  const rows = [
    task('a', { status, queueOrder: 1, doneAt: 30, createdAt: 10 }),
    task('b', { status, queueOrder: 3, doneAt: 20, createdAt: 20 }),
    task('c', { status, doneAt: 10, createdAt: 30 }),
  ];
  const { lanes, isNew } = placeRow([laneRows({ key, rows })], task('x', { status, ...place }));
  expect([idsOf(lanes), isNew]).toEqual([{ [key]: order }, true]);
});

// The tasks arrive in the reverse of the expected order, so the result comes from the rank of the
// status and not from the order of insertion.
test('a list of open tasks shows what runs, then what waits', () => {
  const open = laneRows({ key: 'open', rows: [task('t', { status: 'todo' })] });
  const queued = placeRow([open], task('q', { status: 'queued' }));
  const running = placeRow(queued.lanes, task('r', { status: 'in_progress' }));
  expect(idsOf(running.lanes)).toEqual({ open: 'r,q,t' });
});

/**
 * The done lane has a cursor: what ranks after 'z' belongs to a page still to come. The cancelled
 * lane is folded and takes no rows.
 */
const board = [
  laneRows({ key: 'todo', rows: [task('a', { status: 'todo', createdAt: 1 })] }),
  laneRows({ key: 'done', cursor: 'next', rows: [task('z', { status: 'done', doneAt: 9 })] }),
  laneRows({ key: 'cancelled', opened: false }),
];

// Each case gives the fresh copy of 'a', the lanes expected afterwards and the options. With
// `doneAt` 1 it ranks after 'z' with 9, so it shows only with `force`. An `updatedAt` of 0 is
// older than the loaded 1, so nothing moves.
test.each<[string, ProjectTaskView, object, object]>([
  [
    'moves to its new lane',
    task('a', { status: 'done', doneAt: 10 }),
    { todo: '', done: 'a,z' },
    {},
  ],
  ['hides behind a fold', task('a', { status: 'cancelled' }), { todo: '', done: 'z' }, {}],
  ['waits for its page', task('a', { status: 'done', doneAt: 1 }), { todo: '', done: 'z' }, {}],
  [
    'shows before its page when the member made it',
    task('a', { status: 'done', doneAt: 1 }),
    { todo: '', done: 'z,a' },
    { force: true },
  ],
  [
    'stays when the news is old',
    task('a', { status: 'done', updatedAt: 0 }),
    { todo: 'a', done: 'z' },
    {},
  ],
])('a task %s', (_, row, left, options) => {
  expect(idsOf(placeRow(board, row, options).lanes)).toEqual({ ...left, cancelled: '' });
});

test('lanes that nothing happens to stay the same for those who show them', () => {
  const [, done] = placeRow(board, task('a', { status: 'todo', createdAt: 1, title: 'new' })).lanes;
  expect(done).toBe(board[1]);
  expect(withoutRow(board, 'nowhere')).toBe(board);
});
