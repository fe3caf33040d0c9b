import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import type { FormDraft } from '../../../data/form_drafts';
import { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectContentEdit, type TaskText } from './project_content_edit';

const old = { title: '旧标题', content: '旧内容', contentRev: 3 };
const editOf = (task = old, draft: FormDraft<TaskText> = new ValueNotifier({})) =>
  new ProjectContentEdit(task, draft);

test('only what differs can be saved, added spaces included', () => {
  const edit = editOf();
  edit.enterBody('旧内容 ');
  expect(edit.canSave).toBe(true);
  edit.enterBody('旧内容');
  expect(edit.canSave).toBe(false);
  edit.enterTitle(' 新标题 ');
  edit.enterBody('');
  expect(edit.checked()).toEqual({ title: '新标题', content: '', contentRev: 3 });
});

test('a title that won’t do keeps its error until it will', () => {
  const edit = editOf();
  edit.enterTitle('  ');
  expect(edit.checked()).toBeUndefined();
  expect(edit.titleError.value).toBe('标题不能为空');
  edit.enterTitle('字'.repeat(257));
  expect(edit.titleError.value).toBe('标题不能为空');
  expect(edit.checked()).toBeUndefined();
  expect(edit.titleError.value).toBe('任务标题不超过 256 字');
  edit.enterTitle('字'.repeat(256));
  expect(edit.titleError.value).toBeUndefined();
});

test('the second try replaces only what the member has changed, and tells of it; a task that has begun is left alone', () => {
  const edit = editOf();
  edit.enterBody('新内容');
  const task = ProjectTaskView.of({ title: '别人的标题', content: '别人写的', contentRev: 7 });
  edit.rejected({ reason: 'edited', message: '内容已被改过', task });
  expect([edit.canSave, edit.news]).toEqual([true, ['别人写的']]);
  expect(edit.checked()).toEqual({ title: '别人的标题', content: '新内容', contentRev: 7 });
  // They have agreed, should it have to be sent again.
  expect(edit.news).toEqual([]);
  edit.rejected({ reason: 'started', message: '任务已开工', task });
  expect(edit.canSave).toBe(false);
  expect(edit.dirty.value).toBe(true);
});

test('a task that was sent back can be changed again, but a late look at its old state does not say so', () => {
  const edit = editOf();
  edit.enterBody('新内容');
  const task = ProjectTaskView.of({ updatedAt: 5 });
  edit.rejected({ reason: 'started', message: '任务已开工', task });
  edit.reopened({ updatedAt: 4 });
  expect(edit.canSave).toBe(false);
  edit.reopened({ updatedAt: 6 });
  expect([edit.canSave, edit.stale.value]).toEqual([true, undefined]);
});

test('what is written during a save is left to be saved, upon the new text', () => {
  const edit = editOf({ title: '标题', content: '内容', contentRev: 1 });
  edit.enterBody('内容一');
  const patch = edit.checked();
  edit.enterBody('内容一二');
  const saved = { title: '标题', content: patch?.content ?? '', contentRev: 2 };
  expect([edit.saved(saved), edit.canSave]).toEqual([false, true]);
  expect(edit.checked()).toEqual({ title: '标题', content: '内容一二', contentRev: 2 });
  expect(edit.saved({ ...saved, content: '内容一二', contentRev: 3 })).toBe(true);
});

test('what was sent and lost its answer is no news; what somebody else saved is', () => {
  const edit = editOf();
  edit.enterBody('新内容');
  edit.checked();
  edit.enterBody('新内容二');
  edit.seen({ title: '旧标题', content: '新内容', contentRev: 4 });
  edit.seen({ title: '旧标题', content: '别人写的', contentRev: 5 });
  expect(edit.checked()).toEqual({ title: '旧标题', content: '新内容二', contentRev: 4 });
  const task = ProjectTaskView.of({ title: '旧标题', content: '新内容二', contentRev: 6 });
  edit.rejected({ reason: 'edited', message: '内容已被改过', task });
  expect(edit.canSave).toBe(false);
});

test('the next page goes on with what was written, and what somebody else saved since is still asked about', () => {
  const draft: FormDraft<TaskText> = new ValueNotifier({});
  editOf(old, draft).enterBody('新内容');
  const changed = { title: '别人的标题', content: '别人写的', contentRev: 4 };
  const next = editOf(changed, draft);
  expect(next.written.value).toEqual({ title: '别人的标题', content: '新内容' });
  expect([next.canSave, next.news]).toEqual([true, ['别人写的']]);
  // It had arrived, though nobody heard of it.
  const saved = { title: '旧标题', content: '新内容', contentRev: 4 };
  const after = editOf(saved, draft);
  expect([after.canSave, draft.value]).toEqual([false, {}]);
  after.enterBody('新内容二');
  expect(after.checked()?.contentRev).toBe(4);
  after.enterBody('新内容三');
  expect(editOf({ ...saved, content: '新内容二', contentRev: 5 }, draft).news).toEqual([]);
});
