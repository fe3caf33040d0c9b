import { expect, test, vi } from 'vitest';
import { firstUnits } from '../../../core/first_units';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import type { AuthStore } from '../../../data/auth/auth_store';
import { authStore } from '../../../data/data_providers';
import { KeptEdits, keptEdits } from '../../../data/kept_edits';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import type { ChatDetailController } from '../model/chat_detail_controller';
import type { ChatDetailVm } from '../model/chat_detail_vms';
import { ChatAnnouncementPage, canSubmit } from './chat_announcement_page';
import { ChatRenamePage } from './chat_rename_page';

/** A page of the app, and what earlier ones have kept. */
async function showPage(kept = new Map<string, string>()) {
  const stored = new Map(kept);
  const edits = new KeptEdits({
    put: (id, text) => void (text ? stored.set(id, text) : stored.delete(id)),
    load: async () => kept,
    clearOnLogout: async () => {},
  });
  const container = new ProviderContainer([
    override(keptEdits, edits),
    override(authStore, { value: { loggedIn: true } } as AuthStore),
  ]);
  return { ...(await showOverlayApp(undefined, container)), stored };
}

test.each([
  ['群聊', 2, '群聊'],
  ['群聊名称', 3, '群聊名'],
  ['ab😀c', 3, 'ab'],
  ['ab😀c', 4, 'ab😀'],
])('of %s only the first %d units', (text, limit, start) => {
  expect(firstUnits(text, limit)).toBe(start);
});

test.each([
  ['旧 ', '旧', false],
  ['', '旧', true],
  ['新', '旧', true],
  ['长'.repeat(501), '旧', false],
])('whether %s can take the place of %s', (text, current, can) => {
  expect(canSubmit(text, current)).toBe(can);
});

test('a name that the server refuses stays, to be tried again; who has left by then is told', async () => {
  const refusal = new KelvoApiError({ status: 409, error: '该群聊已解散' });
  const renameGroup = vi.fn(async (_name: string, _delay: number) => {});
  const vm = new ValueNotifier({ name: '产品群' });
  const controller = { channelId: 'c', vm, renameGroup } as unknown as ChatDetailController;
  renameGroup.mockRejectedValueOnce(refusal).mockRejectedValueOnce(KelvoApiError.noReply());
  const { screen, stack, stored, toast } = await showPage();
  const open = () =>
    stack.open(MotionRoutes.push(() => <ChatRenamePage controller={controller} />));
  let page = open();
  const input = screen.getByTestId('rename-input');
  const done = screen.getByTestId('rename-done');
  await expect.element(done).toBeDisabled();
  await input.fill('  产品群 ');
  await expect.element(done).toBeDisabled();
  await input.fill(`  ${'新'.repeat(40)}`);
  await expect.element(input).toHaveValue(`  ${'新'.repeat(30)}`);
  page.pop();
  await page.gone;
  page = open();
  await expect.element(input).toHaveValue(`  ${'新'.repeat(30)}`);
  stack.maybePop();
  await screen.getByRole('alertdialog').getByRole('button', { name: '取消' }).click();

  await done.click();
  await expect.element(screen.getByText('该群聊已解散')).toBeVisible();
  await done.click();
  await expect.element(screen.getByText('改群名失败')).toBeVisible();
  await expect.element(input).toHaveValue(`  ${'新'.repeat(30)}`);
  toast.dismiss();
  renameGroup.mockImplementationOnce(async () => {
    await page.gone;
    throw refusal;
  });
  await done.click();
  stack.maybePop();
  await expect.element(screen.getByText('改群名失败')).toBeVisible();
  page = open();
  await expect.element(input).toHaveValue(`  ${'新'.repeat(30)}`);
  await done.click();
  await page.result;
  expect(renameGroup).toHaveBeenLastCalledWith('新'.repeat(30), 300);
  expect(stored.size).toBe(0);
});

test('an announcement is changed in its place; neither the way back nor 取消 gives it up unasked', async () => {
  const vm = new ValueNotifier({ announcement: '旧', isCreator: true, notice: 'none' });
  const setAnnouncement = vi.fn(async (text: string) => {
    vm.value = { ...vm.value, announcement: text };
  });
  const controller = { channelId: 'c', vm, setAnnouncement } as unknown as ChatDetailController;
  const { screen, stack, stored } = await showPage();
  stack.open(MotionRoutes.push(() => <ChatAnnouncementPage controller={controller} />));
  await screen.getByTestId('ann-edit').click();
  const input = screen.getByTestId('ann-input');
  await expect.element(input).toHaveFocus();
  await input.fill('旧 ');
  stack.maybePop();
  await expect.element(input).not.toBeInTheDocument();
  const question = screen.getByRole('alertdialog');
  for (const leave of [() => stack.maybePop(), () => screen.getByTestId('ann-cancel').click()]) {
    await screen.getByTestId('ann-edit').click();
    await input.fill('半句');
    await leave();
    await question.getByRole('button', { name: '取消' }).click();
    await expect.element(question).not.toBeInTheDocument();
    await expect.element(input).toHaveValue('半句');
    await leave();
    await question.getByRole('button', { name: '放弃修改' }).click();
    await expect.element(screen.getByText('旧')).toBeVisible();
  }
  expect(stored.size).toBe(0);
  await screen.getByTestId('ann-edit').click();
  await expect.element(input).toHaveValue('旧');
  await input.fill('新的公告');
  vm.value = { ...vm.value, announcement: '别人写的' };
  await screen.getByTestId('pte-swap').click();
  await expect.element(input).toHaveValue('别人写的');
  await screen.getByTestId('pte-swap').click();
  setAnnouncement.mockRejectedValueOnce(KelvoApiError.noReply());
  await screen.getByTestId('ann-done').click();
  await expect.element(screen.getByText('设置群公告失败')).toBeVisible();
  await expect.element(input).toHaveValue('新的公告');
  // Only the answer was lost.
  vm.value = { ...vm.value, announcement: '新的公告' };
  await expect.element(input).not.toBeInTheDocument();
  await expect.element(screen.getByText('新的公告')).toBeVisible();
  expect(stored.size).toBe(0);

  const notice: ChatDetailVm['notice'] = 'dissolved';
  vm.value = { ...vm.value, notice };
  await expect.element(screen.getByTestId('ann-edit')).not.toBeInTheDocument();
});

test('the next page goes on with an announcement that was not saved', async () => {
  const kept = new Map([['c.announcement', JSON.stringify(['写了一半', ''])]]);
  const vm = new ValueNotifier({ announcement: '', isCreator: true, notice: 'none' });
  const controller = { channelId: 'c', vm } as unknown as ChatDetailController;
  const { screen, stack } = await showPage(kept);
  const open = () =>
    stack.open(MotionRoutes.push(() => <ChatAnnouncementPage controller={controller} />));
  open();
  await expect.element(screen.getByTestId('ann-input')).toHaveValue('写了一半');
});
