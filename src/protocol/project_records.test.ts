/*
 * Checks how loosely shaped JSON replies are read into project records, and how the helpers beside
 * those records combine and update them. A table drives the readers: each row names an entry of
 * `read`, the raw JSON that goes in and the part of the record that must come out. The later tests
 * build records with `of` or `fromJson`, pass them to a helper and compare what it returns. They
 * share only constants, so they can run in any order.
 */
import { expect, test } from 'vitest';
import { appended, lastAutoNudge, MissionDetail, MissionView } from './mission';
import { ProjectHome, withCounts } from './project';
import { assigneeLoadFromJson, loadOf } from './project_assignee_load';
import { laneScreenFromJson, missionLanesFromJson } from './project_lane';
import {
  ProjectTaskDownstreamView,
  ProjectTaskView,
  waitingCoordinator,
  withDerivedOf,
} from './project_task';
import { overMsAt, ProjectTaskClock } from './project_task_clock';
import { moved, noTasks, ofStatus, ProjectTaskCounts } from './project_task_counts';
import { ProjectTaskEventView, withMoreEvents } from './project_task_event';
import { ProjectTaskInputView } from './project_task_input';
import { mergeNote, ProjectTaskNote, withReceipt } from './project_task_note';

/**
 * The keys double as the first column of the table below, so a reader has to be listed here before
 * a row can name it. The functions are called as members of this object, so they cannot count on
 * `this` being their record.
 */
const read = {
  home: ProjectHome.fromJson,
  task: ProjectTaskView.fromJson,
  input: ProjectTaskInputView.fromJson,
  mission: MissionView.fromJson,
  detail: MissionDetail.fromJson,
  downstream: ProjectTaskDownstreamView.fromJson,
  // Fixes the second argument, so that this reader takes the JSON alone like the others.
  lanes: (json: unknown) => laneScreenFromJson(json, 'asked'),
};

/**
 * Stands for the whole map: the `v: 4` given in a task row must be gone, as it is not an object.
 * `memberType` is in no input, so "user" comes from the default of the record.
 */
const people = new Map([['u', expect.objectContaining({ name: '甲', memberType: 'user' })]]);

// Most rows pin down what happens to absent, null or malformed input. A `limitLevel` of 2.7 is cut
// to 2, for instance, while 3 is outside the known levels and gives 0. List entries that lack
// their key field are dropped, which also changes totals: `[a, {}, b]` with a stated total of 1
// gives 2 artifacts.
test.each<[keyof typeof read, unknown, unknown]>([
  [
    'home',
    { project: { taskCounts: 'x' } },
    { project: { taskCounts: undefined }, counts: noTasks, hasToday: false, me: { govern: false } },
  ],
  [
    'home',
    { project: { taskCounts: { todo: 2, overLimit: null } }, today: null },
    { counts: { todo: 2, waitFieldsSent: true }, hasToday: true, today: undefined },
  ],

  [
    'task',
    {},
    { status: 'todo', deps: undefined, artifacts: undefined, clock: { limitLevel: 0 }, hold: {} },
  ],
  [
    'task',
    {
      people: { u: { name: '甲' }, v: 4 },
      deps: {},
      waitingOn: {},
      artifacts: [{ kind: 'image' }],
    },
    { people, deps: undefined, waitingOn: [], artifacts: [] },
  ],
  [
    'task',
    { notesBlocked: 'other', limitLevel: 2.7, workedMs: 5 },
    { notesBlocked: 'unsupported', clock: { limitLevel: 2, workedMs: 5 } },
  ],
  [
    'task',
    { notesBlocked: 4, limitLevel: 3 },
    { notesBlocked: undefined, clock: { limitLevel: 0 } },
  ],
  [
    'task',
    { timeLedger: { rows: { working: 5.5, input: 'x' } } },
    { timeLedger: { rows: new Map([['working', 5]]) } },
  ],
  [
    'task',
    { canRelease: true, canAddNote: false },
    { hold: { canRelease: false, editFieldsSent: true } },
  ],
  [
    'task',
    { canRelease: true, held: {} },
    { hold: { canRelease: true, held: { downstream: undefined }, editFieldsSent: false } },
  ],
  [
    'task',
    { inputOptions: { options: [{ label: 'a' }, {}, { label: 'b' }], recommended: 2 } },
    { inputOptions: { options: ['a', 'b'], recommended: undefined } },
  ],
  [
    'task',
    { inputOptions: { options: [{ label: 'a' }, { label: 'b' }], recommended: 1 } },
    { inputOptions: { recommended: 1 } },
  ],
  ['task', { inputOptions: { options: [{}] } }, { inputOptions: undefined }],
  [
    'task',
    { inputRoute: { escalation: { suggestion: 1 } } },
    { inputRoute: { escalation: { by: 'timeout', suggestion: undefined, suggestionIndex: 1 } } },
  ],
  [
    'task',
    {
      reworkOf: { taskId: 't', via: { taskId: '', title: 'x' } },
      reworks: [{ title: 'x' }, { taskId: 'r' }],
    },
    { reworkOf: { viaTaskId: undefined, viaTitle: undefined }, reworks: [{ taskId: 'r' }] },
  ],
  ['task', { reworkOf: { title: 'x' } }, { reworkOf: undefined }],
  [
    'task',
    {
      artifacts: [
        { name: 'a', images: [{}, { url: '/i' }] },
        { name: 'b', host: { name: 'mac' } },
      ],
    },
    {
      artifacts: [
        { mine: undefined, images: [{ url: '/i' }] },
        { mine: false, hostName: 'mac' },
      ],
    },
  ],
  ['input', { waiting: 'true', question: 'x', route: {} }, { question: '', route: undefined }],
  ['input', { waiting: true, question: 'x', route: {} }, { question: 'x', route: {} }],

  ['mission', { status: 'new', swarm: null }, { status: 'new', swarm: false, swarmSent: true }],
  [
    'mission',
    { artifacts: { items: [{ name: 'a' }, {}, { name: 'b' }], total: 1 } },
    { swarmSent: false, artifacts: { source: 'tasks', total: 2 } },
  ],
  ['mission', { artifacts: { items: [{}], total: 3 } }, { artifacts: undefined }],
  [
    'detail',
    { mission: { projectId: 'p' }, tasks: [{ projectId: 'q' }], refs: { t: { title: 'x' }, u: 4 } },
    {
      tasks: [{ projectId: 'p' }],
      refs: new Map([['t', { taskId: 't', title: 'x', status: 'todo' }]]),
    },
  ],
  ['detail', { mission: {}, tasks: [{ projectId: 'q' }] }, { tasks: [{ projectId: 'q' }] }],
  ['downstream', { items: [{}, {}] }, { total: 2 }],
  ['downstream', { items: [{}, {}], total: 1 }, { total: 1 }],
  [
    'lanes',
    { missions: { m: '上线', n: 4 }, people: { u: { name: '甲' } }, groups: [{}] },
    {
      refs: { missions: new Map([['m', '上线']]), people },
      lanes: [],
      missionLanes: undefined,
      groups: [{ counts: noTasks, open: { key: '', rows: [] } }],
    },
  ],
])('%s from %j', (name, json, expected) => {
  // Only the fields named in a row are compared, so rows leave out what they are not about. Arrays
  // must still match in length, which is how a row proves that a bad entry was dropped.
  expect(read[name](json)).toMatchObject(expected as object);
});

test('every row of a board is in the project that was asked for', () => {
  const lane = { key: 'todo', rows: [{ taskId: 't', projectId: 'other' }] };
  const own = { key: 'todo', rows: [{ taskId: 't', projectId: 'asked' }] };
  // Puts the same foreign row in each place of the screen that holds rows. A place that
  // `laneScreenFromJson` did not map would keep "other". The second mission has no lanes and must
  // stay without them instead of getting an empty list.
  const screen = {
    lanes: [lane],
    groups: [{ open: lane }],
    needsMe: lane,
    missionLanes: [{ lanes: [lane] }, {}],
    otherLanes: [lane],
  };
  expect(laneScreenFromJson(screen, 'asked')).toMatchObject({
    lanes: [own],
    groups: [{ open: own }],
    needsMe: own,
    missionLanes: [{ lanes: [own] }, { lanes: undefined }],
    otherLanes: [own],
  });
  // This reply has its own reader, which replaces the project ids separately from the screen.
  expect(missionLanesFromJson({ lanes: [lane] }, 'asked').lanes).toMatchObject([own]);
});

test('counts follow a task from status to status', () => {
  const counts = ProjectTaskCounts.of({ queued: 0, inProgress: 1, held: 3 });
  // `queued` is already 0 and stays there: a count does not go negative when it lags behind the
  // tasks.
  expect(moved(counts, 'queued', 'in_progress')).toEqual({ ...counts, inProgress: 2 });
  // Without a former status nothing is taken away, only the new status grows.
  expect(moved(counts, undefined, 'todo')).toEqual({ ...counts, todo: 1 });
  // A status that has no count still takes the task out of its old one, 1 to 0, and adds no new
  // key.
  expect(moved(counts, 'in_progress', 'elsewhere')).toEqual({ ...counts, inProgress: 0 });
  expect(ofStatus(counts, 'in_progress')).toBe(1);
  // The lookup goes by the status word, not by the name of the field that holds its count.
  expect(ofStatus(counts, 'inProgress')).toBe(0);
});

test('newer counts of a home leave the others', () => {
  const home = ProjectHome.fromJson({ project: { taskCounts: { todo: 1 } }, countsAt: 3 });
  expect(withCounts(home, { counts: undefined, countsAt: 5 })).toEqual({ ...home, countsAt: 5 });
});

// The limit is 10 minutes, 600,000 ms. At 200,000 the clock has run 100,000 ms since `workedAt`,
// so 500,000 + 100,000 just meets the limit; one millisecond later it is over by 1. In the last
// row `now` lies before `workedAt`: the negative difference counts as 0, which leaves 600,007 -
// 600,000 = 7.
test.each([
  [{}, 200_000, 0],
  [{}, 200_001, 1],
  [{ clockRunning: false }, 900_000, 0],
  [{ limitMinutes: undefined }, 900_000, 0],
  [{ workedMs: 600_007 }, 0, 7],
])('a clock with %j is at %s over by %s ms', (changes, now, over) => {
  const clock = ProjectTaskClock.of({
    limitMinutes: 10,
    workedMs: 500_000,
    workedAt: 100_000,
    clockRunning: true,
  });
  // The spread also copies an explicit `undefined`, which is how a row removes the limit.
  expect(overMsAt({ ...clock, ...changes }, now)).toBe(over);
});

test('a fresh copy of a task keeps what the older one knew besides', () => {
  const older = ProjectTaskView.of({
    queuePos: 2,
    concurrentCount: 2,
    questionPreview: '哪个？',
    notes: [ProjectTaskNote.of({ noteId: 'n' })],
    deps: [],
    waitingQuestion: 'old',
  });
  // Status and assignee equal those of `older`, without which nothing would be carried over.
  // `concurrentCount` is left at its default, below 1, and so counts as not told.
  const fresh = ProjectTaskView.of({ title: '新', waitingInput: true, deps: [], depsMore: 2 });
  // `waitingQuestion` is not among the lasting fields, so the old text does not return. `deps` and
  // `depsMore` are cleared even though the fresh copy has them.
  expect(withDerivedOf(fresh, older)).toMatchObject({
    title: '新',
    queuePos: 2,
    concurrentCount: 2,
    questionPreview: '哪个？',
    notes: [{ noteId: 'n' }],
    waitingQuestion: undefined,
    deps: undefined,
    depsMore: 0,
  });
  const answered = { ...fresh, waitingInput: false, questionPreview: 'x', queuePos: 1 };
  // Once no question is open, the preview goes even if the fresh copy brings one. A `queuePos` of
  // its own, 1, wins over the older 2.
  expect(withDerivedOf(answered, older)).toMatchObject({ questionPreview: undefined, queuePos: 1 });
  const queued = { ...fresh, status: 'queued' };
  // A changed status makes the older knowledge stale, so the very same object comes back, with its
  // `deps` untouched.
  expect(withDerivedOf(queued, older)).toBe(queued);
});

test('the coordinator has a question only while one is open', () => {
  const task = ProjectTaskView.of({ inputStage: 'coordinator', waitingInput: true });
  expect(waitingCoordinator(task)).toBe(true);
  // The stage alone is not enough, since it can still be set when the question is closed.
  expect(waitingCoordinator({ ...task, waitingInput: false })).toBe(false);
});

test('a receipt never moves a time that is known', () => {
  const note = ProjectTaskNote.of({ noteId: 'n' });
  // Reading implies delivery, so a missing delivery time is filled with the same moment.
  expect(withReceipt(note, 'read', 9)).toMatchObject({ deliveredAt: 9, readAt: 9 });
  expect(withReceipt({ ...note, deliveredAt: 4 }, 'delivered', 9)).toMatchObject({
    deliveredAt: 4,
    readAt: undefined,
  });
  expect(withReceipt(note, 'added', 9)).toEqual(note);
  const other = { ...note, text: '快点', byId: 'x', readAt: 7 };
  // The other copy fills in the missing text, but neither its `readAt` of 7 nor its `byId`
  // replaces what the note has.
  expect(mergeNote({ ...note, readAt: 5 }, other)).toEqual({ ...note, text: '快点', readAt: 5 });
});

test('older events come in front, each once', () => {
  const event = (eventId: string) => ProjectTaskEventView.of({ eventId });
  const task = ProjectTaskView.of({});
  // A page lists the newest event first, while the loaded events run from old to new. The page is
  // therefore turned round, and `e4`, which is in both, must appear once.
  const page = { items: ['e4', 'e3', 'e2', 'e1'].map(event), nextCursor: 'c' };
  const ids = (events = [event('e4')]) =>
    withMoreEvents({ task, events, nextCursor: undefined }, page).events?.map((e) => e.eventId);
  expect(ids()).toEqual(['e1', 'e2', 'e3', 'e4']);
  // With no events loaded yet, the whole page becomes the list, and its cursor replaces the old
  // one.
  expect(withMoreEvents({ task, events: undefined, nextCursor: 'b' }, page)).toMatchObject({
    events: [{ eventId: 'e1' }, {}, {}, {}],
    nextCursor: 'c',
  });
});

test('a mission grows by a page, and tasks that are there need no reference', () => {
  // The task id serves as cursor too, so the result shows which page its cursor came from.
  const page = (taskId: string, refs: object) =>
    MissionDetail.fromJson({
      tasks: [{ taskId }],
      refs,
      people: { u: {} },
      tasksNextCursor: taskId,
    });
  const detail = appended(
    page('a', { b: {}, c: { title: 'old' } }),
    page('b', { c: { title: 'new' } }),
  );
  expect(detail.tasks.map(({ taskId }) => taskId)).toEqual(['a', 'b']);
  // `b` was a reference on the first page and leaves the map once the second brings it as a task.
  // For `c`, named by both, the later title wins.
  expect([...detail.refs.values()]).toMatchObject([{ taskId: 'c', title: 'new' }]);
  expect(detail).toMatchObject({ tasksNextCursor: 'b', people: new Map() });
});

test('the last automatic reminder may have others after it', () => {
  // A reminder without `byId` is an automatic one; here it sits between two sent by a member, so
  // taking the last entry would give 3.
  const nudges = [{ at: 1, byId: 'u' }, { at: 2 }, { at: 3, byId: 'u' }];
  const { wrapup } = MissionView.fromJson({ wrapup: { nudges } });
  expect(wrapup && lastAutoNudge(wrapup)).toMatchObject({ at: 2 });
});

test('who is not listed has no load', () => {
  // The same member twice: the later entry replaces the earlier, so `queued` is 2 and not the sum
  // 3. The unreadable `inProgress` becomes 0.
  const items = [
    { memberId: 'u', queued: 1 },
    { memberId: 'u', inProgress: 'x', queued: 2 },
  ];
  const loads = assigneeLoadFromJson({ items });
  expect(loadOf(loads, 'u')).toMatchObject({ inProgress: 0, queued: 2 });
  expect(loadOf(loads, 'v')).toMatchObject({ inProgress: 0, queued: 0 });
});
