/*
 * Checks the rules of the task page without rendering anything: what the foot is for, which kind
 * of reassignment applies, and the wording for answers and cancelling. Tasks are built through
 * `ProjectTaskView.fromJson`, so the defaults for absent fields are part of what is tested. The
 * fixtures below are spread into one another, and each case overrides only what matters to it.
 */
import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../../protocol/project_task';
import * as CancelText from './cancel_text';
import { reassignKindOf } from './task_act_rule';
import * as TaskAnswerText from './task_answer_text';
import { kindOf } from './task_foot_rule';

const running = { status: 'in_progress', assigneeId: 'agent', assigneeType: 'agent' };
const asking = { ...running, waitingInput: true, waitingTargetId: 'zhou' };
const own = { assigneeId: 'me', assigneeType: 'user' };
const noted = { canAddNote: true, notesAccepted: true };
/**
 * A member without rights: neither governing nor owning an agent. Each case adds the one right it
 * is about.
 */
const visitor = { memberId: 'me', govern: false, isMyAgent: () => false };

// Each row holds a title, the task, changes to `visitor` and the expected kind. The waiting branch
// of `kindOf` comes first: the member's own task that asks `zhou` gives `readOnly`, not `summary`.
// A full task still gives `note` although `notesAccepted` is false, because `notesBlocked` is
// 'full'.
test.each<[string, object, object, string | undefined]>([
  ['a question to somebody else', asking, {}, 'readOnly'],
  ['to the member', { ...asking, waitingTargetId: 'me' }, {}, 'reply'],
  ['of a task that the member made', { ...asking, creatorId: 'me' }, {}, 'reply'],
  ['of the member’s agent', asking, { isMyAgent: (id: string) => id === 'agent' }, 'reply'],
  ['to those who govern', asking, { govern: true }, 'reply'],
  ['but not while nobody is signed in', asking, { govern: true, memberId: '' }, 'readOnly'],
  [
    'to the coordinator',
    { ...asking, inputStage: 'coordinator' },
    { govern: true },
    'waitCoordinator',
  ],
  ['a task of the member that asks', { ...asking, ...own }, {}, 'readOnly'],
  ['a task of the member', { ...own, status: 'todo' }, {}, 'summary'],
  ['one that is over', { ...own, status: 'done' }, {}, undefined],
  ['an agent at work', { ...running, ...noted }, {}, 'note'],
  [
    'that has enough notes',
    { ...running, canAddNote: true, notesAccepted: false, notesBlocked: 'full' },
    {},
    'note',
  ],
  ['that takes none from the member', { ...running, notesAccepted: true }, {}, undefined],
])('the foot is for: %s', (_, task, member, kind) => {
  expect(kindOf(ProjectTaskView.fromJson(task), { ...visitor, ...member })).toBe(kind);
});

// An absent `canAddNote` differs from false here: a queued task gives undefined without the field
// and `queue` with false.
test.each<[object, string | undefined]>([
  [{ status: 'todo' }, 'queue'],
  [{ status: 'queued' }, undefined],
  [{ status: 'queued', canAddNote: false }, 'queue'],
  [running, undefined],
  [{ ...running, canRestart: true }, 'restart'],
  [{ ...own, status: 'in_progress', canAddNote: false }, 'humanRunning'],
  [{ status: 'cancelled', canAddNote: false }, undefined],
])('another assignee for %o: %s', (task, kind) => {
  expect(reassignKindOf(ProjectTaskView.fromJson(task))).toBe(kind);
});

const choices = { options: [{ label: '蓝' }, { label: '绿' }, { label: '红' }] };

test('an answer says which option it was, and who goes on', () => {
  const task = ProjectTaskView.fromJson({ ...asking, inputOptions: choices });
  // Index 2 is the third option, 「红」, which the text below calls C. The blank text is dropped, as
  // the option is answer enough.
  const chosen = TaskAnswerText.toSend({ optionIndex: 2, text: ' ' }, task);
  expect(chosen).toEqual({ optionIndex: 2, text: undefined });
  expect(TaskAnswerText.doneText(chosen ?? {}, task, '阿启')).toBe('已回答「C　红」，阿启接着做');
  expect(TaskAnswerText.doneText({}, task, '')).toBe('已回答');
  // Three options end at index 2, so 3 matches none, and with blank text there is nothing left to
  // send.
  expect(TaskAnswerText.toSend({ optionIndex: 3, text: ' ' }, task)).toBeUndefined();
  const plain = ProjectTaskView.fromJson(asking);
  expect(TaskAnswerText.doneText({}, plain, '阿启')).toBe('回答已注入执行会话，任务继续执行');
});

test('before a task is cancelled, its own children are told from those that only wait for it', () => {
  // The first number counts the other tasks, the second how many of those are children. Cancelling
  // all adds the task itself: 3 + 1 = 4.
  expect([CancelText.lead(3, 0), CancelText.all(3), CancelText.only(3, 0)]).toEqual([
    '还没开工的 3 张在等它：',
    '一起取消（共 4 张）',
    '只取消这张，另 3 张照常开工',
  ]);
  // One of the 6 is a child and is cancelled along with the task in any case, so 6 - 1 = 5 go on.
  expect([CancelText.lead(6, 1), CancelText.only(6, 1)]).toEqual([
    '下面是一起取消会带上的 6 张，其中 1 张是它的子任务：',
    '只取消这张和 1 张子任务，\n另 5 张照常开工',
  ]);
});
