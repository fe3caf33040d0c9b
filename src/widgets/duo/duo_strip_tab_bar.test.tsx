/*
 * Mounts the strip tab bar in a test app and drives it by touch and by changing its layout. One
 * notifier holds the layout, so the same mounted bar goes from the left side to the right and then
 * away.
 */
import { expect, test, vi } from 'vitest';
import * as DuoStripDock from '../../core/duo_strip_dock';
import { SystemReservedRegions } from '../../core/duo_strip_regions';
import { ValueNotifier } from '../../core/notifier';
import { useValue } from '../../core/use_value';
import { showOverlayApp, touch } from '../overlays/overlay_test_app';
import type { TabBarItem } from '../tab_bar/tab_bar_item';
import { DuoStripTabBar } from './duo_strip_tab_bar';

const size = { width: 390, height: 844 };
/**
 * Above 99, so both the spoken name and the tip must show "99+".
 */
const unread = new ValueNotifier(150);
const items: readonly TabBarItem[] = [
  {
    icon: 'messages',
    label: '消息',
    badge: { changes: unread, count: () => unread.value },
    counted: '条未读',
  },
  { icon: 'me', label: '我' },
];

function layoutAt(side: 'left' | 'right') {
  const report = SystemReservedRegions.fromJson({
    supported: true,
    windowSize: size,
    regions: [
      { kind: 'occlusion', visible: true, rect: { left: 0, top: 300, right: 390, bottom: 844 } },
    ],
  });
  // Only the named side gets a padding of 80, which decides where the strip is.
  const viewPadding = { left: 0, top: 0, right: 0, bottom: 0, [side]: 80 };
  return DuoStripDock.resolve(report, { ...size, viewPadding });
}

test('a long press names the tab beside the bar, and only a short one opens it', async () => {
  const layout = new ValueNotifier(layoutAt('left'));
  const onTap = vi.fn();
  function Strip() {
    return <DuoStripTabBar layout={useValue(layout)} items={items} current={1} onTap={onTap} />;
  }
  const { screen } = await showOverlayApp(<Strip />);
  const messages = screen.getByRole('button', { name: '消息，99+ 条未读' });
  // Not awaited yet: the tip has to be seen while the finger is still down.
  const longPress = touch(messages.element(), [{ y: 0, ms: 1500 }]);
  await expect.element(screen.getByText('消息 · 99+')).toBeInTheDocument();
  await longPress;
  await expect.element(screen.getByText('消息 · 99+')).not.toBeInTheDocument();
  expect(onTap).not.toHaveBeenCalled();
  await touch(messages.element(), [{ y: 0, ms: 50 }]);
  // Exactly one call, with the index of the first tab, so the long press before it added none.
  await expect.poll(() => onTap.mock.calls).toEqual([[0]]);

  // Read before the layout changes, as the locator finds the moved button afterwards.
  const left = messages.element().getBoundingClientRect().left;
  layout.value = layoutAt('right');
  // Waits until a single button matches, since `element()` needs exactly one.
  await expect.poll(() => messages.elements().length).toBe(1);
  expect(messages.element().getBoundingClientRect().left).toBeGreaterThan(left + 200);
  layout.value = { mode: 'none', slots: [] };
  await expect.element(messages).not.toBeInTheDocument();
});
