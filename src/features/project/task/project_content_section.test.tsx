import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ValueNotifier } from '../../../core/notifier';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ProjectContentEdit } from './project_content_edit';
import { ProjectContentEditSection } from './project_content_section';

test('writing goes on at the end of the text; a title that won’t do gets the focus', async () => {
  const edit = new ProjectContentEdit(
    { title: '标题', content: '内容', contentRev: 1 },
    new ValueNotifier({}),
  );
  const onSave = vi.fn(() => edit.checked());
  const { screen } = await showOverlayApp(
    <ProjectContentEditSection edit={edit} isSaving={false} onCancel={() => {}} onSave={onSave} />,
  );
  const save = screen.getByRole('button', { name: '保存' });
  await expect.element(save).toBeDisabled();
  await userEvent.keyboard('更多');
  await expect.element(screen.getByLabelText('任务内容')).toHaveValue('内容更多');
  const title = screen.getByLabelText('标题');
  await title.clear();
  await save.click();
  expect(onSave).toHaveReturnedWith(undefined);
  await expect.element(title).toHaveFocus();
  await expect.element(screen.getByRole('alert')).toHaveTextContent('标题不能为空');
});
