import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../protocol/project_task';
import { depsOf, releaserNameOf, resourcesOf, stripOf, waitsOf } from './task_section_data';
import { peopleOf } from './use_task_people';

const known = new Map([
  ['zhou', '周宁'],
  ['aqi', '阿启'],
]);
const people = peopleOf((id) => ({
  id,
  name: known.get(id) ?? id,
  isAgent: false,
  avatarUrl: undefined,
}));
const factsOf = (fields: object) => ({
  task: ProjectTaskView.fromJson(fields),
  events: [],
  memberId: 'me',
  people,
});
const running = { status: 'in_progress', assigneeId: 'aqi', assigneeType: 'agent' };
const asking = { ...running, waitingInput: true };

test.each<[string, object, object]>([
  ['a place in the queue', { status: 'queued', queuePos: 3 }, { queuePos: 3 }],
  ['none once it runs', { ...running, queuePos: 3 }, { queuePos: undefined }],
  [
    'a question for the member',
    { ...asking, waitingTargetId: 'me' },
    { ask: { title: '等你回答', mine: true } },
  ],
  [
    'one for somebody else',
    { ...asking, waitingTargetId: 'zhou' },
    { ask: { title: '等周宁回答', mine: false } },
  ],
  [
    'who is to release it',
    { status: 'todo', releaseWait: { taskId: 'x', releaserId: 'zhou' } },
    { holdNote: '等周宁放行' },
  ],
  [
    'the time it took',
    { status: 'done', totalMs: 5000 },
    { spent: { totalMs: 5000, humanWaitMs: 0 } },
  ],
  [
    'that an agent could be replaced',
    { ...running, canRestart: true },
    { reassignKind: 'restart' },
  ],
])('the strip tells %s', (_, fields, part) => {
  expect(stripOf(factsOf(fields))).toMatchObject(part);
});

test('only a running task waits for others and for resources, and what it waits for comes first', () => {
  const waits = {
    waitingOn: [{ taskId: 'a', title: '甲' }],
    heldResources: ['机器'],
    waitingResources: [{ name: '环境', heldBy: { taskId: 'b', title: '乙' } }],
  };
  const task = ProjectTaskView.fromJson({ ...running, ...waits });
  expect(waitsOf(task)).toMatchObject({ items: [{ taskId: 'a' }], canStop: true });
  expect(resourcesOf(task)).toMatchObject({
    held: false,
    items: [{ name: '环境', holder: { title: '乙' } }],
  });
  const queued = ProjectTaskView.fromJson({ ...waits, status: 'queued' });
  expect([waitsOf(queued), resourcesOf(queued)]).toEqual([undefined, undefined]);
});

test('a task before this one opens unless the server has kept it from the member', () => {
  const depsWith = (fields: object) =>
    depsOf(ProjectTaskView.fromJson({ blockedBy: ['a', 'b'], ...fields }), people);
  const deps = [{ taskId: 'a', title: '甲', status: 'done' }];
  const releaseWait = { taskId: 'a', releaserId: 'zhou' };
  expect(depsWith({ deps, releaseWait })).toMatchObject([
    { title: '甲', value: '已完成 · 等周宁放行', canOpen: true },
    { title: 'b', value: '待办', canOpen: false },
  ]);
  expect(depsWith({ deps, depsMore: 1 })?.[1]?.canOpen).toBe(true);
  expect(depsWith({})?.[1]).toMatchObject({ value: undefined, canOpen: true });
});

test.each([
  [{ held: { releaserId: 'zhou' }, creatorId: 'me' }, '周宁'],
  [{ creatorId: 'me' }, '你'],
  [{ creatorId: 'me', missionId: 'm', coordinatorId: 'aqi' }, '阿启'],
  [{ creatorId: 'me', missionId: 'm' }, undefined],
  [{ creatorId: 'nobody' }, undefined],
])('released by: %o', (fields, name) => {
  expect(releaserNameOf(factsOf(fields))).toBe(name);
});
