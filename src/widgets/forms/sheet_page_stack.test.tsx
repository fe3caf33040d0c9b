import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { showOverlayApp } from '../overlays/overlay_test_app';
import { SheetPageStack } from './sheet_page_stack';
import { SheetPickPage } from './sheet_pick_page';

const options = ['红', '绿', '蓝'].map((value) => ({ value, label: value }));

function Colours({ onPick }: { onPick: (value: string) => void }) {
  const [picks, setPicks] = useState(false);
  const root = (
    <>
      <input aria-label="名称" />
      <button type="button" onClick={() => setPicks(true)}>
        颜色
      </button>
    </>
  );
  const close = () => setPicks(false);
  const pick = (
    <SheetPickPage title="颜色" options={options} current="红" onBack={close} onPick={onPick} />
  );
  return <SheetPageStack pages={picks ? [root, pick] : [root]} onBack={close} />;
}

test('the first of two quick choices counts; the way back leads to the page beneath, which is as it was', async () => {
  const onPick = vi.fn();
  const { screen, overlays, stack } = await showOverlayApp();
  void overlays.showSheet(() => <Colours onPick={onPick} />);
  const name = screen.getByLabelText('名称');
  const open = screen.getByRole('button', { name: '颜色' });
  await name.fill('船');

  await open.click();
  const [green, blue] = ['绿', '蓝'].map((name) => screen.getByRole('radio', { name }).element());
  expect(document.activeElement?.contains(green ?? null)).toBe(true);
  (green as HTMLElement).click();
  (blue as HTMLElement).click();
  await expect.poll(() => onPick.mock.calls).toEqual([['绿']]);

  await open.click();
  // The page before may still be on its way out.
  await screen.getByRole('radio', { name: '红' }).last().click();
  await open.click();
  expect(stack.maybePop()).toBe(false);
  await expect.element(open).toHaveFocus();
  await expect.element(name).toHaveValue('船');
  expect(onPick).toHaveBeenCalledTimes(1);
  await expect.poll(() => stack.maybePop()).toBe(true);
});
