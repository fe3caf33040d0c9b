/*
 * Drives `NewTaskForm` against a fake repository and checks what reaches the server, which errors
 * appear and when they go away. Each test builds its own form through `formOf`, enters values as
 * the fields would, then submits. The last one also covers how `OpenTasks` pages, picks and begins
 * again.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { ProjectHome } from '../../../protocol/project';
import { ProjectLanePage } from '../../../protocol/project_lane';
import { ProjectTaskView } from '../../../protocol/project_task';
import type { ProjectTaskDraft } from '../../../protocol/project_task_edit';
import { type NewTaskEntries, NewTaskForm } from './new_task_form';

/**
 * Each letter becomes one task id: 'ab' gives the tasks a and b, and '' an empty page. Without a
 * cursor it is the last page.
 */
const pageOf = (ids: string, nextCursor?: string) =>
  ProjectLanePage.of({
    rows: [...ids].map((taskId) => ProjectTaskView.of({ taskId })),
    nextCursor,
  });

function formOf(home?: object) {
  const repository = {
    createProjectTask: vi.fn(async (_: string, draft: ProjectTaskDraft) =>
      ProjectTaskView.of({ title: draft.title }),
    ),
    pageOpenTasks: vi.fn(async (_: string, _cursor?: string) => pageOf('')),
    // Without a home this gives undefined, and the form then offers neither limit nor hold.
    cachedHome: () => home && ProjectHome.fromJson(home),
  };
  const onCreated = vi.fn();
  const entries = new ValueNotifier<Partial<NewTaskEntries>>({});
  const form = new NewTaskForm({ projectId: 'p', entries, repository, onCreated });
  return { form, repository, onCreated };
}

const shownIds = (form: NewTaskForm) => form.openTasks.shown.value.map(({ taskId }) => taskId);

/**
 * Zero and null are enough here: the case below expects limit and hold to be sent although neither
 * value is truthy.
 */
const knowsAll = { project: { taskCounts: { overLimit: 0 } }, today: null };

test.each([
  ['a home that is not loaded', undefined, {}],
  ['a server that knows both', knowsAll, { limitMinutes: 60, holdAfterDone: true }],
])('limit and hold are sent only to a server that knows them: %s', async (_, home, sent) => {
  const { form, repository, onCreated } = formOf(home);
  form.enterTitle('  整理数据 ');
  // Only the ends are trimmed; the blank line between the two paragraphs must survive.
  form.enterContent(' 一\n\n二 ');
  form.limitMinutes.value = 60;
  form.holdAfterDone.value = true;
  const task = await form.submit();
  // This comparison treats undefined properties as absent, so the unset assignee, dependencies and
  // `parallel` need no mention. Hold is listed because the draft sends false, not undefined, when
  // it isn't offered.
  expect(repository.createProjectTask).toHaveBeenCalledExactlyOnceWith('p', {
    title: '整理数据',
    content: '一\n\n二',
    holdAfterDone: false,
    ...sent,
  });
  expect(onCreated).toHaveBeenCalledExactlyOnceWith(task);
});

test.each([
  ['   ', '请填写任务标题'],
  ['字'.repeat(257), '任务标题不超过 256 字'],
])('a title that won’t do is not sent', async (title, error) => {
  const { form, repository } = formOf();
  form.enterTitle(title);
  await form.submit();
  expect(form.titleError.value).toBe(error);
  // With its two spaces this is 258 characters long, but 256 after trimming, which is just
  // allowed.
  form.enterTitle(` ${'字'.repeat(256)} `);
  // Typing clears the error without checking the title; only the `submit` below proves that it
  // will do.
  expect(form.titleError.value).toBeUndefined();
  expect(repository.createProjectTask).not.toHaveBeenCalled();
  expect(await form.submit()).toBeDefined();
});

const refusal = (status: number, code: string, error: string) =>
  new KelvoApiError({ status, code, error });

test.each([
  [
    refusal(400, 'PROJECT_INVALID', '负责人不在项目里'),
    '没能创建任务：负责人或依赖任务已变化，请重新选择后重试',
  ],
  [
    refusal(403, 'PROJECT_FORBIDDEN', '不行'),
    '没能创建任务：你已看不到这个项目。可以刷新页面，或请项目创建人把你加回项目',
  ],
  [refusal(429, 'BUSY', '太快了，歇一会儿'), '太快了，歇一会儿'],
  [refusal(500, 'SERVER_ERROR', 'boom'), '没能创建任务，请检查网络后重试'],
])('a refusal is told until something is changed: %s', async (error, text) => {
  const { form, repository } = formOf();
  // Only the first attempt is refused, so the same form can succeed at the end.
  repository.createProjectTask.mockRejectedValueOnce(error);
  form.enterTitle('整理数据');
  expect(await form.submit()).toBeUndefined();
  expect(form.serverError.value).toBe(text);
  expect(form.busy.value).toBe(false);
  // A change of hold is kept in the draft but leaves the refusal standing, whereas `parallel` goes
  // through `#changed`, which clears it.
  form.holdAfterDone.value = true;
  expect(form.serverError.value).toBe(text);
  form.parallel.value = true;
  expect(form.serverError.value).toBeUndefined();
  expect(await form.submit()).toBeDefined();
});

test('tasks to wait for are sent in the order of picking, and stay picked while more are loaded', async () => {
  const { form, repository } = formOf();
  form.begin(pageOf('ab', 'next'));
  // The picks go from [a] to [a, b], then [b], then [b, a]: a task picked again moves to the end.
  for (const id of ['a', 'b', 'a', 'a']) form.openTasks.toggle(id);
  repository.pageOpenTasks.mockRejectedValueOnce(new Error('offline'));
  // A failed load keeps the cursor, so the next call asks for the same page.
  expect(await form.openTasks.more()).toBe(false);
  expect(form.openTasks.hasMore.value).toBe(true);
  repository.pageOpenTasks.mockResolvedValueOnce(pageOf('bc'));
  // The second call finds `loadingMore` set and returns true without fetching. Together with the
  // failed attempt that makes two requests, not three.
  const [first, second] = [form.openTasks.more(), form.openTasks.more()];
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(repository.pageOpenTasks.mock.calls).toEqual([
    ['p', 'next'],
    ['p', 'next'],
  ]);
  expect(shownIds(form)).toEqual(['a', 'b', 'c']);
  expect(form.openTasks.hasMore.value).toBe(false);

  // The sheet opens once more, and what was picked is further down now.
  form.begin(pageOf('xb'));
  // The new first page comes first; b is already in it, so only a is appended.
  expect(shownIds(form)).toEqual(['x', 'b', 'a']);
  form.enterTitle('整理数据');
  await form.submit();
  // `begin` rebuilds the shown list but leaves `picked` alone, so the order of picking holds.
  expect(repository.createProjectTask.mock.lastCall?.[1].blockedBy).toEqual(['b', 'a']);
});
