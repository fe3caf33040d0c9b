import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showOverlayApp, touch } from './overlay_test_app';

const rows = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十'];
const list = (count: number) => (
  <div style={{ height: 200, overflowY: 'auto' }}>
    {rows.slice(0, count).map((row) => (
      <p key={row}>第{row}行</p>
    ))}
  </div>
);

const rest = (y: number) => ({ y, ms: 150 });

test.each([
  ['dragged by a third closes', 2, [{ y: 90, ms: 200 }, rest(90)], true],
  ['flicked closes', 2, [{ y: 60, ms: 80 }], true],
  ['dragged a little returns', 2, [{ y: 60, ms: 200 }, rest(60)], false],
  ['drawn upwards stays', 2, [{ y: -150, ms: 100 }], false],
  ['scrolled inside stays', 10, [{ y: 90, ms: 80 }], false],
])('a sheet that is %s', async (_, count, path, closes) => {
  const { screen, overlays, stack } = await showOverlayApp();
  void overlays.showSheet(() => list(count));
  const row = await screen.getByText('第二行').findElement();
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  const { top } = row.getBoundingClientRect();
  await touch(row, path);
  if (closes) {
    await expect.element(screen.getByText('第二行')).not.toBeInTheDocument();
  } else {
    await expect.poll(() => row.getBoundingClientRect().top).toBeCloseTo(top, 0);
    expect(stack.entries.value).toHaveLength(1);
  }
});

test('a sheet with more than the screen can show stays on it, and scrolls inside', async () => {
  const { screen, overlays } = await showOverlayApp();
  void overlays.showSheet(() => (
    <div data-testid="long" style={{ overflowY: 'auto' }}>
      <div style={{ height: 3000 }} />
    </div>
  ));
  const content = await screen.getByTestId('long').findElement();
  expect(content.clientHeight).toBeGreaterThan(500);
  expect(content.clientHeight).toBeLessThan(844);
});

test('toasts float 12 above a sheet, and fall back as soon as it is closed', async () => {
  const { screen, overlays, stack, toast } = await showOverlayApp();
  void overlays.showSheet(() => list(2));
  await expect.poll(() => toast.sheetTop.value).toBeGreaterThan(200);
  toast.show('ok', '已保存');
  const pill = await screen.getByText('已保存').findElement();
  const bottom = () => {
    const pane = pill.closest('[data-glass]') as HTMLElement;
    const slot = pane.parentElement as HTMLElement;
    return 844 - slot.getBoundingClientRect().bottom;
  };
  expect(bottom()).toBeCloseTo(toast.sheetTop.value + 12, 0);
  stack.pop();
  await expect.poll(bottom).toBe(86);
});

test('a confirmation answers true only to its own button', async () => {
  const { screen, overlays } = await showOverlayApp();
  const ask = () =>
    overlays.confirmDanger({ title: '删除设备？', message: '无法恢复。', confirmLabel: '删除' });

  const agreed = ask();
  const alert = screen.getByRole('alertdialog', { name: '删除设备？' });
  await expect.element(alert.getByRole('button', { name: '取消' })).toHaveFocus();
  await alert.getByRole('button', { name: '删除' }).click();
  expect(await agreed).toBe(true);
  await expect.element(alert).not.toBeInTheDocument();

  const left = ask();
  await alert.getByRole('button', { name: 'alert' }).click({ position: { x: 20, y: 20 } });
  expect(await left).toBe(false);
});

test('an action runs inside its alert, which cannot be left meanwhile and shows the error', async () => {
  const { screen, browser, overlays, stack } = await showOverlayApp();
  const answers: ((error?: string) => void)[] = [];
  const action = vi.fn((_: string) => new Promise<string | undefined>((end) => answers.push(end)));
  const done = overlays.actionAlert(action, {
    title: '输入兑换码',
    confirmLabel: '兑换',
    field: { kind: 'code' },
  });
  const field = screen.getByRole('textbox', { name: '输入兑换码' });
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('kelvo1{Enter}{Enter}');
  expect(action.mock.calls).toEqual([['KELVO1']]);

  await browser.back();
  await userEvent.keyboard('{Escape}');
  expect(stack.entries.value).toHaveLength(1);
  answers[0]?.('兑换码无效');
  await expect.element(screen.getByRole('alert')).toHaveTextContent('兑换码无效');

  await userEvent.keyboard('x');
  await expect.element(field).toHaveValue('X');
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  answers[1]?.();
  expect(await done).toBe(true);
});

test('the tap that opened it does not send', async () => {
  const { screen, overlays } = await showOverlayApp();
  const run = vi.fn(async () => undefined);
  const sent = overlays.confirmObject({ head: <h2>发送给 设计组</h2>, preview: null, run });
  const send = (await screen.getByRole('button', { name: '发送' }).findElement()) as HTMLElement;
  send.click();
  expect(run).not.toHaveBeenCalled();
  await new Promise((resolve) => setTimeout(resolve, 310));
  send.click();
  expect(await sent).toBe(true);
  expect(run).toHaveBeenCalledOnce();
});
