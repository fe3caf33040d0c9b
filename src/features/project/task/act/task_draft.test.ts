import { expect, test } from 'vitest';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { TaskDraft } from './task_draft';

const asking = (question: string, fields: object = {}) =>
  ProjectTaskView.fromJson({ waitingInput: true, waitingQuestion: question, ...fields });

function shelf() {
  let stored: string | undefined;
  return {
    read: async () => stored,
    write: (text: string) => {
      stored = text || undefined;
    },
  };
}

async function begin(kept = shelf()) {
  const draft = new TaskDraft(kept);
  await draft.loaded;
  const written = () => [draft.answer.text.value, draft.answer.option.value, draft.note.value];
  return { draft, written, kept };
}

test.each<[string, ProjectTaskView, [string, number | undefined, string]]>([
  ['goes on', asking('颜色？', { updatedAt: 5 }), ['蓝', 1, '另外']],
  ['is another one', asking('大小？'), ['', undefined, '另外\n蓝']],
  ['was answered by somebody else', ProjectTaskView.of({}), ['', undefined, '另外\n蓝']],
  [
    'has the answer, whose reply was lost',
    ProjectTaskView.fromJson({ lastInputReply: { responderId: 'me', replyText: 'B\n蓝' } }),
    ['', undefined, '另外'],
  ],
])('an unsent answer when its question %s', async (_, task, expected) => {
  const { draft, written, kept } = await begin();
  draft.follow(asking('颜色？'), 'me');
  draft.answer.text.value = '蓝';
  draft.answer.option.value = 1;
  draft.note.value = '另外';

  // Also when that happened while the member was away.
  const later = await begin(kept);
  for (const one of [{ draft, written }, later]) {
    one.draft.follow(task, 'me');
    expect(one.written()).toEqual(expected);
  }
});

test('a summary that the task ended with is done with, also when only the next page learns of it', async () => {
  const { draft, kept } = await begin();
  draft.summary.value = '做完了 ';
  const done = (summary: string) => ProjectTaskView.fromJson({ status: 'done', summary });
  draft.follow(done('别人写的'), 'me');
  expect(draft.summary.value).toBe('做完了 ');

  const next = new TaskDraft(kept);
  const seen: string[] = [];
  next.summary.listen(() => queueMicrotask(() => seen.push(next.summary.value)));
  next.follow(done('做完了'), 'me');
  await next.loaded;
  expect([draft, next].map((one) => one.summary.value)).toEqual(['做完了 ', '']);
  // It was not to be seen for a moment.
  expect(seen).not.toContain('做完了 ');
  expect(await kept.read()).toBeUndefined();
});

test('a board that lags behind, or has only the beginning of the question, takes no answer away', async () => {
  const { draft, written } = await begin();
  draft.follow(asking('哪一种颜色？', { waitingSince: 5 }), 'me');
  draft.answer.text.value = '蓝';
  draft.follow(ProjectTaskView.fromJson({ waitingInput: true, waitingSince: 5 }), 'me');
  draft.follow(asking('大小？', { waitingSince: 3 }), 'me');
  expect(written()).toEqual(['蓝', undefined, '']);
  draft.follow(asking('现在？', { waitingSince: 7 }), 'me');
  expect(written()).toEqual(['', undefined, '蓝']);
});

test('a page that still shows the task from before its question takes no answer away', async () => {
  const { draft, written } = await begin();
  draft.follow(asking('颜色？', { waitingSince: 5, updatedAt: 5 }), 'me');
  draft.answer.text.value = '蓝';
  draft.follow(ProjectTaskView.fromJson({ updatedAt: 4 }), 'me');
  expect(written()).toEqual(['蓝', undefined, '']);
  draft.follow(ProjectTaskView.fromJson({ updatedAt: 6 }), 'me');
  expect(written()).toEqual(['', undefined, '蓝']);
});

test('an answer on its way is left alone until it is known what became of it', async () => {
  const { draft, written } = await begin();
  draft.follow(asking('颜色？'), 'me');
  draft.answer.text.value = '蓝';
  draft.answer.sending.value = true;
  draft.follow(ProjectTaskView.of({}), 'me');
  expect(written()).toEqual(['蓝', undefined, '']);
  draft.answer.sending.value = false;
  draft.follow(ProjectTaskView.of({}), 'me');
  expect(written()).toEqual(['', undefined, '蓝']);
});
