/*
 * Runs the toast host in a browser through `showOverlayApp`: each test shows toasts on the
 * returned `toast` and then looks at the page. Covered are taps on the pill and beside it, a toast
 * raised by another's action, and which element carries the entrance.
 */
import { expect, test, vi } from 'vitest';
import { playOut, stopTime } from '../../motion/test_time';
import { showOverlayApp } from './overlay_test_app';

test('an undo is taken on the toast, which lets touches through around it', async () => {
  const onTap = vi.fn();
  const { screen, toast } = await showOverlayApp(
    <button type="button" style={{ width: '100%', height: '100%' }} onClick={onTap}>
      页面
    </button>,
  );
  const undo = vi.fn();
  toast.show('check', '已忽略', { action: { label: '撤销', run: undo } });
  const status = screen.getByRole('status');
  await expect.element(status).toHaveTextContent('已忽略');
  // At x 8 the tap lands left of the pill's slot, which starts at least 24 px in.
  await screen.getByRole('button', { name: '页面' }).click({ position: { x: 8, y: 740 } });
  expect(onTap).toHaveBeenCalledOnce();

  await screen.getByRole('button', { name: '撤销' }).click();
  expect(undo).toHaveBeenCalledOnce();
  await expect.element(status).toBeEmptyDOMElement();
});

test('a toast that waits comes as soon as the one before it has left', async () => {
  const { screen, toast } = await showOverlayApp();
  // The action runs while its own toast is still on screen, so the plain '已恢复' is queued; `gone`
  // presents it as a new round once the exit has played.
  toast.show('check', '已忽略', {
    action: { label: '撤销', run: () => toast.show('ok', '已恢复') },
  });
  await screen.getByRole('button', { name: '撤销' }).click();
  await expect.element(screen.getByText('已恢复')).toBeVisible();
  await expect.element(screen.getByText('已忽略')).not.toBeInTheDocument();
});

test('the pane pops in and sinks away by itself, so that it keeps its blur', async () => {
  // Has to come before `show`, as the entrance must still be there when `getAnimations` counts it.
  await stopTime();
  const { screen, toast } = await showOverlayApp();
  toast.show('ok', '已保存');
  const text = await screen.getByText('已保存').findElement();
  const pane = text.closest('[data-glass]') as HTMLElement;
  expect(pane.getAnimations()).toHaveLength(1);
  // While an ancestor fades, `backdrop-filter` sees only what lies within that ancestor, and the
  // blur of the page is lost. So nothing around the pane may animate.
  for (let around = pane.parentElement; around; around = around.parentElement) {
    expect(around.getAnimations()).toHaveLength(0);
  }
  playOut();
  expect(getComputedStyle(pane).backdropFilter).toContain('blur(10px)');
});
