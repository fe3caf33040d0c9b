/*
 * Follows the avatar form of the bar from its dot to its menu, inside an app that can show
 * overlays and go back. The two notifiers stand for the two kinds of news, a count and a glow, and
 * both belong to the tab that is not current.
 */
import { expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../core/notifier';
import { showOverlayApp } from '../overlays/overlay_test_app';
import { PadTabBar } from './pad_tab_bar';
import type { TabBarItem } from './tab_bar_item';

test('under the narrowest list one button tells of any news, and leads to every tab', async () => {
  const waiting = new ValueNotifier(0);
  const running = new ValueNotifier(false);
  const items: readonly TabBarItem[] = [
    { icon: 'messages', label: '消息' },
    {
      icon: 'project',
      label: '项目',
      badge: { changes: waiting, count: () => waiting.value },
      glow: running,
    },
  ];
  const onTap = vi.fn();
  const { screen, browser } = await showOverlayApp(
    <PadTabBar density="avatar" items={items} current={0} onTap={onTap} />,
  );
  const dot = screen.getByTestId('pad-tabbar-fab-dot');
  expect(dot.elements()).toEqual([]);
  running.value = true;
  await expect.element(dot).toBeInTheDocument();
  // The glow goes out before the count rises, so each is shown to light the dot by itself.
  running.value = false;
  await expect.element(dot).not.toBeInTheDocument();
  waiting.value = 1;
  await expect.element(dot).toBeInTheDocument();

  const button = screen.getByRole('button', { name: '切换页面，当前消息' });
  const menu = screen.getByRole('dialog', { name: '切换页面' });
  await button.click();
  await menu.getByRole('button', { name: '项目' }).click();
  // The second item has index 1, and the menu hands it on once.
  await expect.poll(() => onTap.mock.calls).toEqual([[1]]);
  await expect.element(menu).not.toBeInTheDocument();
  await button.click();
  await expect.element(menu).toBeInTheDocument();
  await browser.back();
  await expect.element(menu).not.toBeInTheDocument();
  // Going back closed the menu without a choice, so the only call is still the one from before.
  expect(onTap).toHaveBeenCalledOnce();
});
