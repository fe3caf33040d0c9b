import { beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { testAnswer } from '../../../core/testing/test_answer';
import { MemoryKeyValueStorage } from '../../../platform/key_value_storage';
import {
  ProjectLanePage,
  ProjectLaneRowsResult,
  ProjectLaneScreen,
  ProjectMissionLanes,
} from '../../../protocol/project_lane';
import { ProjectTaskView } from '../../../protocol/project_task';
import { SteadyReads } from '../../link/steady_reads';
import type { ProjectLaneClient } from './lane_board';
import { ProjectLaneFolds } from './lane_folds';
import { ProjectLaneStore } from './lane_store';

const byMission = { view: 'board', by: 'mission' } as const;
const task = (taskId: string) => ({ taskId, status: 'todo', createdAt: 1, updatedAt: 1 });
const mission = (missionId: string) => ({ missionId, name: missionId });

let client: { [call in keyof ProjectLaneClient]: ReturnType<typeof vi.fn> };
let lanes: ProjectLaneStore;
let storage: MemoryKeyValueStorage;

beforeEach(() => {
  client = {
    getTaskLanes: vi.fn(async () => ProjectLaneScreen.of({})),
    getMissionBoard: vi.fn(async () =>
      ProjectLaneScreen.fromJson({ missionLanes: ['a', 'b', 'c', 'd', 'e'].map(mission) }),
    ),
    getMissionLaneHeads: vi.fn(async () => ProjectLaneScreen.of({})),
    getTaskRows: vi.fn(),
    getProjectTask: vi.fn(),
    pageProjectTasks: vi.fn(async () => ProjectLanePage.of({})),
    pageOtherLane: vi.fn(async () => ProjectLanePage.of({})),
    fetchMissionLanes: vi.fn(async () =>
      ProjectMissionLanes.fromJson({ lanes: [{ key: 'todo', rows: [task('t')] }] }),
    ),
    pageMissionLane: vi.fn(async () => ProjectLanePage.fromJson({ rows: [task('t')] })),
  };
  storage = new MemoryKeyValueStorage();
  lanes = new ProjectLaneStore({
    projectId: 'p',
    client: client as unknown as ProjectLaneClient,
    onMine: () => {},
    rememberPeople: () => {},
    reads: new SteadyReads(),
    folds: new ProjectLaneFolds(storage, { memberId: 'm', projectId: 'p' }),
  });
  lanes.attach();
});

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('however often a load is asked for while one runs, one more follows', async () => {
  lanes.show({ view: 'group' });
  for (const id of ['a', 'b']) lanes.applyTaskPush({ bulk: false, taskIds: [id] });
  void lanes.refresh();
  void lanes.refresh();
  await settled();
  expect(client.getTaskLanes).toHaveBeenCalledTimes(2);
});

test('what changes while the first load is on its way is read after it', async () => {
  const done = { ...task('a'), status: 'done', summary: '好了', updatedAt: 2 };
  const beside = { ...task('b'), status: 'in_progress', assigneeId: 'x' };
  const lanesOf = (...rows: object[]) => [
    { key: 'open', rows },
    { key: 'done', rows: [] },
  ];
  client.getTaskLanes.mockResolvedValue(
    ProjectLaneScreen.fromJson({ lanes: lanesOf(beside, task('a')) }),
  );
  client.getTaskRows.mockResolvedValue(ProjectLaneRowsResult.fromJson({ rows: [done] }));
  lanes.show({ view: 'list' });
  lanes.applyTaskPush({ bulk: false, taskIds: ['a'], assignees: ['x'] });
  await settled();
  expect(client.getTaskRows.mock.calls).toEqual([['p', ['a', 'b']]]);
  expect(lanes.shown?.lanes.map(({ rows }) => rows.length)).toEqual([1, 1]);
  expect(client.getTaskLanes).toHaveBeenCalledOnce();

  lanes.show(byMission);
  lanes.applyTaskPush({ bulk: false, taskIds: ['a'] });
  await settled();
  expect(client.getMissionBoard).toHaveBeenCalledTimes(2);
});

test('the missions that were open the last time come with the first board, the others after it', async () => {
  const left = { a: true, b: true, c: true, d: true, e: false };
  storage.values.set('kelvo.project.laneFolds.m.p', JSON.stringify(left));
  lanes.show(byMission);
  await settled();
  expect(client.getMissionBoard).toHaveBeenCalledOnce();
  expect(client.getMissionBoard.mock.calls[0]?.[1]).toMatchObject({ expand: ['b', 'c', 'd'] });
  const fetched = client.fetchMissionLanes.mock.calls.map(([{ missionId }]) => missionId);
  expect(fetched.sort()).toEqual(['a', 'b', 'c', 'd']);
  expect(lanes.shown?.missionLanes.map(({ lanes }) => lanes.length)).toEqual([1, 1, 1, 1, 0]);
});

test('the tasks are loaded again when the last one has ended that an offline computer held up', async () => {
  const heldUp = (id: string) => ({
    ...task(id),
    status: 'in_progress',
    assigneeId: 'x',
    pauseKind: 'offline',
  });
  const open = { key: 'open', rows: ['a', 'b'].map(heldUp) };
  const stalledHosts = [{ agentIds: ['x'] }];
  client.getTaskLanes.mockResolvedValue(
    ProjectLaneScreen.fromJson({ lanes: [open], stalledHosts }),
  );
  lanes.show({ view: 'list' });
  await settled();
  for (const [id, loads] of [
    ['a', 1],
    ['b', 2],
  ] as const) {
    const rows = [{ ...heldUp(id), status: 'done' }];
    client.getTaskRows.mockResolvedValue(ProjectLaneRowsResult.fromJson({ rows }));
    lanes.applyTaskPush({ bulk: false, taskIds: [id] });
    await settled();
    expect(client.getTaskLanes).toHaveBeenCalledTimes(loads);
  }
});

test.each([
  ['a new mission reads', 2, {}],
  ['one of a further page does not read', 1, { done: 1 }],
])('news of %s a long board again', async (_, loads, counts) => {
  client.getMissionBoard.mockResolvedValue(
    ProjectLaneScreen.fromJson({ missionLanes: [mission('a')], missionCursor: 'n' }),
  );
  const missionLanes = [{ ...mission('z'), counts }];
  client.getMissionLaneHeads.mockResolvedValue(ProjectLaneScreen.fromJson({ missionLanes }));
  lanes.show(byMission);
  await settled();
  lanes.applyMissionPush(['z']);
  await settled();
  expect(client.getMissionBoard).toHaveBeenCalledTimes(loads);
});

test('a server that knows no lanes of missions is asked for them one by one', async () => {
  const refusal = new KelvoApiError({ status: 400, code: 'MISSION_INVALID', error: '' });
  client.fetchMissionLanes.mockRejectedValue(refusal);
  lanes.show(byMission);
  await settled();
  lanes.folds.put('a', true);
  await settled();
  lanes.folds.put('b', true);
  await settled();
  expect(client.fetchMissionLanes).toHaveBeenCalledOnce();
  expect(client.pageMissionLane).toHaveBeenCalledTimes(8);
  expect(lanes.shown?.missionLanes[1]?.lanes.map(({ key }) => key)).toEqual([
    'in_progress',
    'queued',
    'todo',
    'done',
  ]);
});

test('a mission whose tasks did not come can be tried again', async () => {
  client.fetchMissionLanes.mockRejectedValueOnce(new Error('offline'));
  lanes.show(byMission);
  await settled();
  lanes.folds.put('a', true);
  await settled();
  expect(lanes.missions.hasFailed('a')).toBe(true);
  lanes.missions.want('a');
  await settled();
  expect([lanes.missions.hasFailed('a'), lanes.shown?.missionLanes[0]?.lanes.length]).toEqual([
    false,
    1,
  ]);
});

test('what changed in a mission while it was closed is there when it is opened again', async () => {
  lanes.show(byMission);
  await settled();
  lanes.folds.put('a', true);
  await settled();
  lanes.folds.put('a', false);
  lanes.applyTaskPush({ bulk: false, taskIds: ['new'], missionIds: ['a'] });
  await settled();
  expect(client.fetchMissionLanes).toHaveBeenCalledOnce();
  lanes.folds.put('a', true);
  expect(lanes.shown?.missionLanes[0]?.lanes.length).toBe(1);
  expect(client.fetchMissionLanes).toHaveBeenCalledTimes(2);
});

test('further pages stay when some tasks changed, and are read again with a forgotten cursor', async () => {
  const first = { lanes: [{ key: 'todo', rows: [task('a')], nextCursor: 'n' }] };
  client.getTaskLanes.mockImplementation(async () => ProjectLaneScreen.fromJson(first));
  const pageOf = (...ids: string[]) =>
    ProjectLanePage.fromJson({ rows: ids.map(task), nextCursor: 'm' });
  client.pageProjectTasks.mockResolvedValueOnce(pageOf('b', 'c'));
  const rows = () => lanes.shown?.lanes[0]?.rows.map(({ taskId }) => taskId);
  lanes.show({ view: 'group' });
  await settled();
  const lane = () => lanes.shown?.lanes[0] ?? expect.fail();
  expect(await lanes.pages.more(lane())).toBe(true);
  expect(rows()).toEqual(['a', 'b', 'c']);
  client.getTaskRows.mockResolvedValueOnce(ProjectLaneRowsResult.fromJson({ missing: ['b'] }));
  lanes.applyTaskPush({ bulk: false, taskIds: ['b'] });
  await settled();
  expect(rows()).toEqual(['a', 'c']);

  client.pageProjectTasks.mockRejectedValueOnce(new Error('offline'));
  expect(await lanes.pages.more(lane())).toBe(false);
  const refusal = new KelvoApiError({ status: 400, code: 'CURSOR_INVALID', error: '' });
  client.pageProjectTasks.mockRejectedValueOnce(refusal).mockResolvedValueOnce(pageOf('a', 'd'));
  expect(await lanes.pages.more(lane())).toBe(true);
  await settled();
  expect(rows()).toEqual(['a', 'd']);
});

test('tasks of further pages that move up while the first is read again stand in their order', async () => {
  const open = (taskId: string, updatedAt: number) => ({ ...task(taskId), updatedAt });
  const first = (row: object) =>
    ProjectLaneScreen.fromJson({ lanes: [{ key: 'open', rows: [row], nextCursor: 'n' }] });
  const others = { rows: [open('b', 2), open('c', 1)], nextCursor: 'm' };
  client.getTaskLanes.mockResolvedValueOnce(first(open('a', 3)));
  client.pageProjectTasks.mockResolvedValueOnce(ProjectLanePage.fromJson(others));
  lanes.show({ view: 'group' });
  await settled();
  await lanes.pages.more(lanes.shown?.lanes[0] ?? expect.fail());
  client.getTaskLanes
    .mockResolvedValueOnce(first(open('a', 3)))
    .mockResolvedValue(first(open('c', 5)));
  client.getTaskRows.mockResolvedValue(ProjectLaneRowsResult.of({}));
  lanes.applyTaskPush({ bulk: false, taskIds: ['elsewhere'] });
  for (const row of [open('b', 4), open('c', 5)]) lanes.applyWritten(ProjectTaskView.fromJson(row));
  await settled();
  expect(lanes.shown?.lanes[0]?.rows.map(({ taskId }) => taskId)).toEqual(['c', 'b', 'a']);
});

test('a task that gets another assignee between two pages of a load stands once', async () => {
  const page = (assigneeId: string, rows: object[], nextGroupCursor?: string) => {
    const groups = [{ assigneeId, open: { key: 'open', rows } }];
    return ProjectLaneScreen.fromJson({ groups, nextGroupCursor });
  };
  client.getTaskLanes
    .mockResolvedValueOnce(page('a', [task('t')], 'n'))
    .mockResolvedValueOnce(page('b', []))
    .mockResolvedValueOnce(page('a', [task('t')], 'n'))
    .mockResolvedValueOnce(page('b', [task('t')]));
  lanes.show({ view: 'group' });
  await settled();
  await lanes.pages.moreGroups();
  await lanes.refresh();
  expect(lanes.shown?.groups.map(({ open }) => open.rows.length)).toEqual([0, 1]);
});

test('cancelled tasks stay unfolded when the board is loaded again, and go on to change', async () => {
  lanes.show(byMission);
  await settled();
  const cancelled = () => lanes.shown?.lanes.find(({ key }) => key === 'cancelled');
  const over = (taskId: string) => ({ ...task(taskId), status: 'cancelled' });
  client.pageOtherLane.mockResolvedValueOnce(ProjectLanePage.fromJson({ rows: [over('b')] }));
  await lanes.pages.more(cancelled() ?? expect.fail());
  client.getTaskRows.mockResolvedValueOnce(ProjectLaneRowsResult.fromJson({ rows: [over('a')] }));
  lanes.applyTaskPush({ bulk: false, taskIds: ['a'] });
  await settled();
  expect(cancelled()?.rows.map(({ taskId }) => taskId)).toEqual(['a', 'b']);
});

test('an answered question leaves the list of tasks, though the board that was to tell so never came', async () => {
  const needsMe = { key: 'needsMe', rows: [{ ...task('a'), status: 'in_progress' }] };
  client.getMissionBoard
    .mockResolvedValueOnce(ProjectLaneScreen.fromJson({ missionLanes: [], needsMe }))
    .mockRejectedValueOnce(new Error('offline'));
  lanes.show(byMission);
  await settled();
  expect(lanes.needsMe.rows?.rows).toHaveLength(1);
  const list = testAnswer<ProjectLaneScreen>();
  client.getTaskLanes.mockReturnValueOnce(list.promise);
  lanes.applyTaskPush({ bulk: false, taskIds: ['a'] });
  lanes.show({ view: 'list' });
  await settled();
  list.resolve(ProjectLaneScreen.of({}));
  await settled();
  expect(lanes.needsMe.rows?.rows).toEqual([]);
});

test('what takes the room of answered questions was there all along, unlike one that was just asked', async () => {
  const asking = (ids: string) =>
    [...ids].map((id) => ({ ...task(id), status: 'in_progress', waitingInput: true }));
  const needsMe = { key: 'needsMe', rows: asking('bcd'), nextCursor: 'd' };
  client.getTaskLanes.mockResolvedValue(ProjectLaneScreen.fromJson({ needsMe }));
  lanes.show({ view: 'board' });
  await settled();
  const late = testAnswer<ProjectLanePage>();
  client.pageProjectTasks.mockReturnValueOnce(late.promise);
  const more = lanes.needsMe.more();
  client.pageProjectTasks.mockResolvedValue(
    ProjectLanePage.fromJson({ rows: asking('acde'), nextCursor: 'e' }),
  );
  await lanes.needsMe.refresh();
  const shown = () => lanes.needsMe.rows?.rows.map(({ taskId }) => taskId).join('');
  expect(shown()).toBe('acde');
  expect([...lanes.needsMe.pagedIds]).toEqual(['e']);

  // The next page begins elsewhere by now.
  client.pageProjectTasks.mockImplementation(async (_, { cursor }) =>
    ProjectLanePage.fromJson({ rows: asking(cursor === 'e' ? 'f' : 'x') }),
  );
  late.resolve(ProjectLanePage.fromJson({ rows: asking('e') }));
  await more;
  expect(shown()).toBe('acdef');
});

test('steady news keeps no question away, however slow the answers are', async () => {
  const needsMe = { key: 'needsMe', rows: [] };
  client.getTaskLanes.mockResolvedValue(ProjectLaneScreen.fromJson({ needsMe }));
  lanes.show({ view: 'board' });
  await settled();
  const first = testAnswer<ProjectLanePage>();
  client.pageProjectTasks.mockReturnValueOnce(first.promise).mockReturnValue(new Promise(() => {}));
  for (let news = 0; news < 3; news++) void lanes.needsMe.refresh();
  const question = { ...task('a'), status: 'in_progress', waitingInput: true };
  first.resolve(ProjectLanePage.fromJson({ rows: [question] }));
  await settled();
  expect(lanes.needsMe.rows?.rows).toHaveLength(1);
});

test('an older question that is asked late does not push out the last one that was on screen', async () => {
  let asked = 'bcdefghijklm';
  const first = (length: number) => ({
    rows: [...asked].slice(0, length).map((id) => ({
      ...task(id),
      status: 'in_progress',
      waitingInput: true,
    })),
    nextCursor: 'more',
  });
  client.getTaskLanes.mockImplementation(async () =>
    ProjectLaneScreen.fromJson({ needsMe: { key: 'needsMe', ...first(10) } }),
  );
  client.pageProjectTasks.mockImplementation(async (_, { limit }) =>
    ProjectLanePage.fromJson(first(limit)),
  );
  const seen = new Set<string>();
  lanes.listen(() => {
    seen.add(lanes.needsMe.rows?.rows.map(({ taskId }) => taskId).join('') ?? '');
  });
  lanes.show({ view: 'board' });
  await settled();
  asked = `a${asked}`;
  await lanes.refresh();
  await settled();
  asked = `A${asked}`;
  await lanes.needsMe.refresh();
  expect([...seen]).toEqual(['', 'bcdefghijk', 'abcdefghijk', 'Aabcdefghijk']);

  // One that was answered meanwhile is not among them.
  asked = asked.replace('k', '');
  await lanes.refresh();
  await settled();
  expect(lanes.needsMe.rows?.rows.map(({ taskId }) => taskId)).not.toContain('k');
});
