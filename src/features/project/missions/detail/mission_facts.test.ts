/*
 * Checks the wording that a mission's facts lead to: the rows of its task list, the offer to show
 * more tasks, and the note that says what a running mission waits for. The cases build a
 * MissionDetail from partial JSON through factsOf, with a small fixed set of names and 'me' as the
 * signed-in member. The expected texts are the exact ones shown on the page.
 */
import { expect, test } from 'vitest';
import { MissionDetail, MissionEtaView } from '../../../../protocol/mission';
import { noTasks } from '../../../../protocol/project_task_counts';
import { type MissionFacts, statusLineOf } from './mission_facts';
import { moreTasksText, taskCountOf, taskRowsOf } from './mission_task_rows';
import { missionNamesOf } from './use_mission_names';

const known = new Map([
  ['zhou', '周宁'],
  ['paidan', '派单员'],
]);
/**
 * An id outside the map gets the id itself as its name. The expectations show that such a name is
 * not displayed for people: 'x' becomes 等人回答, and the agent 'a' becomes 数字同事.
 */
const names = missionNamesOf((id) => ({
  id,
  name: known.get(id) ?? id,
  isAgent: false,
  avatarUrl: undefined,
}));
/**
 * Tasks are numbered from 0, so the first is t0 with the title 第0单; a task's own fields come last
 * and may replace these defaults.
 */
const factsOf = (tasks: readonly object[], rest = {}): MissionFacts => ({
  detail: MissionDetail.fromJson({
    mission: { projectId: 'p', coordinatorAgentId: 'paidan' },
    tasks: tasks.map((task, index) => ({ taskId: `t${index}`, title: `第${index}单`, ...task })),
    ...rest,
  }),
  memberId: 'me',
  names,
});
const asking = { status: 'in_progress', waitingInput: true };

test.each<[string, object, object]>([
  [
    'a question for the member',
    { ...asking, waitingTargetId: 'me' },
    { status: '等你回答', mark: 'asksMe' },
  ],
  [
    'a question for somebody else',
    { ...asking, waitingTargetId: 'zhou' },
    { status: '等周宁回答', mark: 'asks' },
  ],
  [
    'a question for nobody known',
    { ...asking, waitingTargetId: 'x' },
    { status: '等人回答', mark: 'asks' },
  ],
  [
    'a question for the coordinator',
    { ...asking, inputStage: 'coordinator' },
    { status: '等派单员回答', mark: 'asks' },
  ],
  [
    'a place in the queue',
    { status: 'queued', queuePos: 2, queueReason: 'busy' },
    { status: '排队 · 第 2 位', mark: 'queued', queueReason: '等手上的单做完' },
  ],
  [
    'what was delivered, without its marks',
    { status: 'done', summary: '**好了**' },
    { status: '已完成', mark: 'done', outcome: '好了' },
  ],
  ['nothing delivered', { status: 'done' }, { outcome: undefined }],
  [
    'what it depends on, as far as that is known',
    { blockedBy: ['t0', 'far', 'unknown'] },
    { blockers: '第0单、远处的单、unknown', mark: undefined, status: '待办' },
  ],
  [
    'an agent without a name',
    { assigneeId: 'a', assigneeType: 'agent' },
    { assignee: { id: 'a', name: '数字同事', isAgent: true, avatarUrl: undefined } },
  ],
])('a task of the list tells %s', (_, task, told) => {
  const refs = { far: { title: '远处的单' } };
  // The empty task in front makes the tested one row 1 and gives it t0 to depend on. Of the three
  // blockers, t0 is found in the list and 'far' in refs, while 'unknown' falls back to its id.
  // Only the properties named in the case are compared.
  expect(taskRowsOf(factsOf([{}, task], { refs }))[1]).toMatchObject(told);
});

test('the list offers what is left of the tasks, or a page of them', () => {
  const { detail } = factsOf(Array.from({ length: 100 }, () => ({})));
  // 30 + 10 + 80 makes 120 tasks, of which 100 are loaded, so 20 are left. With 260 done there are
  // 300 in all and 200 left, but no more than a page of 50 is offered.
  const counts = { ...noTasks, todo: 30, inProgress: 10, done: 80 };
  expect(taskCountOf(detail)).toBe(100);
  expect(moreTasksText({ ...detail, counts })).toBe('展开更多 20 个');
  expect(moreTasksText({ ...detail, counts: { ...counts, done: 260 } })).toBe('展开更多 50 个');
});

const held = { status: 'done', held: { since: 1, releaserId: 'zhou' } };
/**
 * The date is built in local time, so 09:05 is expected whatever the time zone of the machine.
 */
const estimate = {
  remaining: { likelyMs: 60_000 },
  likelyAt: new Date(2026, 0, 2, 9, 5).getTime(),
};
/**
 * Tells of a release without any held task in the list, so the coordinator is named instead of a
 * releaser.
 */
const blocked = { ...estimate, blocked: [{ reason: 'waitingRelease' }] };

// In the member's case a task is held as well: a question for the member goes before a release.
// Once the coordinator has the question, the member is not asked, even as its target.
test.each<[string, readonly object[], object | undefined, string | undefined]>([
  ['its end', [], estimate, '预计 09:05 做完'],
  ['nothing without an estimate', [], undefined, undefined],
  ['the member', [held, { ...asking, waitingTargetId: 'me' }], estimate, '等你回答，答完约 1 分钟'],
  ['a release', [held], estimate, '等周宁放行，放行后再估'],
  ['the release of a task that is not loaded', [], blocked, '等派单员放行，放行后再估'],
  [
    'nobody while the coordinator has the question',
    [{ ...asking, waitingTargetId: 'me', inputStage: 'coordinator' }],
    undefined,
    undefined,
  ],
])('a running mission waits for %s', (_, tasks, eta, note) => {
  const now = new Date(2026, 0, 2, 8).getTime();
  const view = eta && MissionEtaView.fromJson(eta);
  expect(statusLineOf(factsOf(tasks), view, now).note).toBe(note);
});
