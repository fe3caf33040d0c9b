import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ProjectContentEdit } from './project_content_edit';
import { ProjectContentEditSection } from './project_content_section';

async function showEdit() {
  const edit = new ProjectContentEdit({ title: '标题', content: '内容', contentRev: 1 });
  const onSave = vi.fn(() => edit.checked());
  const { screen, metrics } = await showOverlayApp(
    <div data-testid="page" style={{ height: 500, overflow: 'auto' }}>
      <div style={{ height: 300 }} />
      <ProjectContentEditSection edit={edit} isSaving={false} onCancel={() => {}} onSave={onSave} />
      <div style={{ height: 900 }} />
    </div>,
  );
  return { screen, metrics, onSave };
}

test('writing goes on at the end of the text; a title that won’t do gets the focus', async () => {
  const { screen, onSave } = await showEdit();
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

test('when the keyboard goes, the page is back where the writing began', async () => {
  const { screen, metrics } = await showEdit();
  const page = screen.getByTestId('page').element();
  const before = page.scrollTop;
  const setKeyboard = (keyboard: number) => {
    metrics.value = { ...metrics.value, keyboard };
  };
  setKeyboard(300);
  page.scrollTop = before + 200;
  setKeyboard(0);
  await expect.poll(() => page.scrollTop).toBe(before);
});
