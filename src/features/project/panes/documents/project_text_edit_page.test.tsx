/*
 * Runs the edit page in an overlay app with a real EditedText, while the save function, the login
 * and the store of kept drafts are fakes. The helper `open` puts the page over a plain one and
 * returns its handles, among them `stored`, a map that shows whether a draft is still kept. The
 * page's result tells how it closed: true once the text is saved, false when the edit was
 * discarded.
 */
import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { override, ProviderContainer } from '../../../../core/providers';
import type { AuthStore } from '../../../../data/auth/auth_store';
import { authStore } from '../../../../data/data_providers';
import { EditedText } from '../../../../data/edited_text';
import { KeptEdits, keptEdits } from '../../../../data/kept_edits';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import type { ProjectTextEdit } from '../../../../widgets/forms/project_text_edit';
import { showOverlayApp } from '../../../../widgets/overlays/overlay_test_app';
import { ProjectTextEditPage } from './project_text_edit_page';

async function open(edit: Partial<ProjectTextEdit> = {}, kept = new Map<string, string>()) {
  // Starts with the same drafts that `load` returns, but as a copy, so later writes don't alter
  // what was loaded.
  const stored = new Map(kept);
  const edits = new KeptEdits({
    // An empty text deletes its entry, so `stored.size` is 0 once nothing is kept.
    put: (id, text) => void (text ? stored.set(id, text) : stored.delete(id)),
    load: async () => kept,
    clearOnLogout: async () => {},
  });
  const save = vi.fn(async (_text: string) => {});
  const all: ProjectTextEdit = {
    id: 'duty',
    title: '职责',
    initial: '设计',
    follow: () => () => {},
    hint: '写一句',
    save,
    failText: '没能保存职责，请检查网络后重试',
    ...edit,
  };
  const text = new EditedText(all.id, all.initial, edits);
  // Has to come before the page opens, as in `useTextEditor`, or the field would start from
  // `initial` and not from the kept draft.
  await text.resume();
  const container = new ProviderContainer([
    override(keptEdits, edits),
    override(authStore, { value: { loggedIn: true } } as AuthStore),
  ]);
  const app = await showOverlayApp(<p>成员</p>, container);
  const page = app.stack.open(
    MotionRoutes.push<boolean>(() => <ProjectTextEditPage edit={all} text={text} />),
  );
  const { screen } = app;
  const input = screen.getByTestId('pte-input');
  await expect.element(input).toHaveFocus();
  return { ...app, page, save, stored, input, button: screen.getByTestId('pte-save') };
}

test('what the server refuses stays as it was typed, and is kept until it is saved', async () => {
  const { screen, save, stored, input, button, page } = await open();
  await button.click();
  await expect.element(screen.getByText('没有需要保存的修改')).toBeVisible();
  await input.fill('  设计和测试 ');
  expect(stored.size).toBe(1);
  // The first refusal carries the server's words, which are shown; the second is a plain error, so
  // the page falls back on `failText`. The third click gets the mock's default, which succeeds.
  save
    .mockRejectedValueOnce(new KelvoApiError({ status: 400, error: '不能这么写' }))
    .mockRejectedValueOnce(new Error());
  for (const failure of ['不能这么写', '没能保存职责，请检查网络后重试']) {
    await button.click();
    await expect.element(screen.getByText(failure)).toBeVisible();
    await expect.element(input).toHaveValue('  设计和测试 ');
    expect(stored.size).toBe(1);
  }
  await button.click();
  await expect.element(screen.getByTestId('pte-saved')).toBeVisible();
  // What is sent is trimmed, though the field kept its spaces through both failures.
  expect(save).toHaveBeenLastCalledWith('设计和测试');
  expect(stored.size).toBe(0);
  // Going back now closes the page at once with true, without waiting for its own timer.
  page.maybePop();
  expect(await page.result).toBe(true);
});

test('the way back asks before it drops what was written, and then forgets it', async () => {
  // The `=` in front belongs to the way a draft is kept, not to its text: the field shows only
  // what follows it.
  const { screen, stored, page, input } = await open({}, new Map([['duty', '=上次写的']]));
  await expect.element(input).toHaveValue('上次写的');
  await input.fill('上次写的，改了');
  page.maybePop();
  await expect.element(screen.getByText('放弃对职责的修改？')).toBeVisible();
  // The page has a button of the same name, so `last()` takes the one in the question, which comes
  // later in the document.
  await screen.getByRole('button', { name: '取消' }).last().click();
  await expect.element(input).toHaveValue('上次写的，改了');
  await screen.getByTestId('pte-cancel').click();
  await screen.getByRole('button', { name: '放弃修改' }).last().click();
  expect(await page.result).toBe(false);
  expect(stored.size).toBe(0);
});

test('what others save meanwhile is offered; what turns out to be saved needs no question', async () => {
  let tell = (_text: string) => {};
  const follow: ProjectTextEdit['follow'] = (onSaved) => {
    tell = onSaved;
    return () => {};
  };
  const { screen, input, save, button, page } = await open({ follow });
  await input.fill('设计、测试和发布');
  tell('只做设计');
  const swap = screen.getByTestId('pte-swap');
  await expect.element(swap).toHaveTextContent('换回最新的');
  await swap.click();
  await expect.element(input).toHaveValue('只做设计');
  // Swapping once more brings back the member's own text, and that is what the next click sends.
  await swap.click();
  save.mockRejectedValueOnce(KelvoApiError.noReply());
  await button.click();
  await expect.element(screen.getByText('没能保存职责，请检查网络后重试')).toBeVisible();
  page.maybePop();
  const question = screen.getByText('放弃对职责的修改？');
  await expect.element(question).toBeVisible();
  // The save seemed to fail, yet the followed text now equals what was sent. The open question
  // goes away by itself and the page closes with true, as after a save that was answered.
  tell('设计、测试和发布');
  await expect.element(question).not.toBeInTheDocument();
  expect(await page.result).toBe(true);
});

test('a text is cut at its limit, never through a character; it can be emptied at once', async () => {
  const { screen, input, save } = await open({ maxLength: 10, clearLabel: '清空职责' });
  // The emoji takes two UTF-16 units, so the text has 9 + 2 = 11 against a limit of 10. Cutting at
  // 10 would leave half a surrogate pair, so the whole emoji goes and 9 remain.
  await input.fill(`${'长'.repeat(9)}😀`);
  await expect.element(input).toHaveValue('长'.repeat(9));
  await expect.element(screen.getByTestId('pte-count')).toHaveTextContent('已修改 · 9 / 10 字');
  await input.fill('长'.repeat(12));
  await expect.element(screen.getByTestId('pte-count')).toHaveTextContent('10 / 10 字 · 已到上限');
  await screen.getByTestId('pte-clear').click();
  expect(save).toHaveBeenCalledWith('');
});
