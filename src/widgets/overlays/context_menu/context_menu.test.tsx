import { expect, onTestFinished, test, vi } from 'vitest';
import { quint } from '../../../motion/motion_tokens';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { showOverlayApp, touch } from '../overlay_test_app';
import type { ContextMenuLift } from './context_menu_lift';
import { KelvoContextMenuPress } from './context_menu_press';

async function showRow(enabled = true) {
  const lifts: ContextMenuLift[] = [];
  const app = await showOverlayApp(
    <>
      <KelvoContextMenuPress enabled={enabled} onOpen={(lift) => lifts.push(lift)}>
        <p data-testid="row" style={{ margin: 0, height: 72 }}>
          设计组
        </p>
      </KelvoContextMenuPress>
      <input aria-label="消息" />
    </>,
  );
  const row = await app.screen.getByTestId('row').findElement();
  return { ...app, row, lifts };
}

test('a long press opens the menu over a copy of the item, until a choice has been made', async () => {
  const { screen, overlays, row, lifts } = await showRow();
  await touch(row, [{ y: 0, ms: 600 }]);
  const [lift] = lifts;
  expect(lifts).toHaveLength(1);
  expect(lift?.startScale).toBeGreaterThan(0.965);
  expect(lift?.startScale).toBeLessThanOrEqual(1);
  expect([lift?.rect.width, lift?.rect.height]).toEqual([390, 72]);
  expect(lift?.rect.left).toBeCloseTo(0, 3);

  const chosen = overlays.showContextMenu({
    lift: lift as ContextMenuLift,
    items: [[{ value: 'pin', label: '置顶', icon: 'pin' }]],
    growth: { from: 0.92, curve: quint },
  });
  const item = row.parentElement as HTMLElement;
  const choice = screen.getByRole('dialog', { name: '菜单' }).getByRole('button', { name: '置顶' });
  await expect.element(choice).toBeVisible();
  expect([item.style.opacity, screen.getByText('设计组').elements().length]).toEqual(['0', 2]);

  await choice.click();
  expect(await chosen).toBe('pin');
  expect([item.style.opacity, screen.getByText('设计组').elements().length]).toEqual(['', 1]);
});

test('who leaves the page with a finger still on it gets no menu', async () => {
  const { screen, stack } = await showOverlayApp();
  const onOpen = vi.fn();
  const page = () => (
    <KelvoContextMenuPress onOpen={onOpen}>
      <p style={{ height: 72 }}>设计组</p>
    </KelvoContextMenuPress>
  );
  void stack.push(MotionRoutes.push(page));
  const row = await screen.getByText('设计组').findElement();
  await expect.poll(() => stack.layers.value[0]?.phase).toBe('standing');
  // The page is still on its way out when the press has become a long one.
  row.addEventListener('pointerdown', () => setTimeout(() => stack.pop(), 350));
  await touch(row, [{ y: 0, ms: 700 }]);
  expect(onOpen).not.toHaveBeenCalled();
});

test.each(['tap on the item', 'turned window'])('a %s closes the menu unanswered', async (way) => {
  const { screen, stack, overlays, row, lifts, metrics } = await showRow();
  row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  const chosen = overlays.showContextMenu({
    lift: lifts[0] as ContextMenuLift,
    items: [[{ value: 'pin', label: '置顶', icon: 'pin' }]],
    growth: { from: 0.92, curve: quint },
  });
  await expect.element(screen.getByRole('button', { name: '置顶' })).toBeVisible();
  await expect.poll(() => stack.entries.value[0]?.driver.value).toBe(1);
  if (way === 'turned window') metrics.value = { ...metrics.value, width: 844, height: 390 };
  else await touch(row, []);
  expect(await chosen).toBeUndefined();
});

test.each([
  ['stays with the field that has the keyboard', 300],
  ['goes to the menu', 0],
])('the focus %s', async (_, keyboard) => {
  const { screen, overlays, row, lifts, metrics } = await showRow();
  const field = screen.getByRole('textbox', { includeHidden: true });
  await field.click();
  metrics.value = { ...metrics.value, keyboard };
  row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  const chosen = overlays.showContextMenu({
    lift: lifts[0] as ContextMenuLift,
    items: [[{ value: 'pin', label: '置顶', icon: 'pin' }]],
    growth: { from: 0.92, curve: quint },
  });
  const choice = screen.getByRole('button', { name: '置顶' });
  await expect.element(choice).toBeVisible();
  const hasFocus = () => document.activeElement === field.element();
  await expect.poll(hasFocus).toBe(keyboard > 0);
  const onBlur = vi.fn();
  field.element().addEventListener('blur', onBlur);
  await choice.click();
  expect([await chosen, hasFocus(), onBlur.mock.calls.length]).toEqual(['pin', true, 0]);
});

test.each([
  ['moves on', true, ['pointerdown', 'pointermove'], []],
  ['has moved on, though a busy page hears of it late', true, ['pointerdown'], ['pointermove']],
  ['is lifted early', true, ['pointerdown', 'pointerup'], []],
  ['presses what has no menu just now', false, ['pointerdown'], []],
])('nothing opens when the finger %s', async (_, enabled, early, late) => {
  const { row, lifts } = await showRow(enabled);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  let clientY = 0;
  const tell = (type: string) => {
    const finger = { bubbles: true, isPrimary: true, pointerType: 'touch', clientY };
    row.dispatchEvent(new PointerEvent(type, finger));
    clientY += 20;
  };
  early.forEach(tell);
  vi.advanceTimersByTime(600);
  late.forEach(tell);
  await new Promise(requestAnimationFrame);
  vi.advanceTimersByTime(1);
  expect(lifts).toHaveLength(0);
  expect(row.parentElement?.dataset.squeezed).toBeUndefined();
});
