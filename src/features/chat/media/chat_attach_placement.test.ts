import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { noInsets, type WindowMetrics } from '../../../platform/window_metrics';
import { attachPlacement } from './chat_attach_placement';

const panel = { width: 220, height: 116 };

test.each([
  // What is asked for, its middle, the strip on the right; where the panel's left edge and its root are.
  ['over a button', 320, 0, { left: 122, root: 90 }],
  ['over one at the right edge', 380, 0, { left: 158, root: 100 }],
  ['over one at the left edge', 30, 0, { left: 12, root: 8 }],
  ['over one beside a strip', 320, 80, { left: 78, root: 100 }],
  ['below', 200, 0, { left: 90, root: 50 }],
])('%s at %d, with a strip of %d', (asked, middle, right, { left, root }) => {
  const metrics = new ValueNotifier<WindowMetrics>({
    width: 390,
    height: 844,
    viewPadding: { ...noInsets, right },
    keyboard: 0,
    navigationKeys: false,
    textScale: 1,
  });
  const below = asked === 'below';
  const anchor = { left: middle - 20, right: middle + 20, top: 700, bottom: 740 };
  const area = { left: 0, top: 0, right: 390, bottom: 844 };
  const placement = attachPlacement(() => anchor as DOMRect, metrics, { below });
  const placed = placement.place(panel, area as DOMRect);
  expect([placed.left, placed.top]).toEqual([left, below ? 744 : 580]);
  const [at, side] = placed.origin?.split(' ') ?? [];
  expect([Math.round(Number.parseFloat(at ?? '')), side]).toEqual([root, below ? 'top' : 'bottom']);
});
