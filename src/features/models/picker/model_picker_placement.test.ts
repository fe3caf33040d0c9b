/*
 * Checks pickerPlacement with plain numbers in a window of 1024 by 768, without rendering
 * anything. The table covers both sides of the row, the keyboard and a low window; the last test
 * covers the right edge.
 */
import { expect, test } from 'vitest';
import { ValueNotifier } from '../../../core/notifier';
import { pickerPlacement } from './model_picker_placement';

const area = { width: 1024, height: 768 } as DOMRectReadOnly;

// With the keyboard at 400, the height is min(588, 768 - 400 - 24) = 344. The panel passed to
// place is still 400 high, so its lowest top is -44 and the edge of 12 wins.
test.each([
  ['under its row', { top: 100, bottom: 152 }, 0, { most: 560, left: 530, top: 160 }],
  ['over a row far down', { top: 600, bottom: 652 }, 0, { most: 560, left: 530, top: 192 }],
  ['clear of the keyboard', { top: 100, bottom: 152 }, 400, { most: 344, left: 530, top: 12 }],
  ['in a low window', { top: 370, bottom: 700 }, 0, { most: 338, left: 530, top: -38 }],
])('the popover stands %s', (_, row, keyboard, expected) => {
  const anchor = { left: 500, right: 900, ...row };
  const { maxHeight, place } = pickerPlacement(anchor, new ValueNotifier({ keyboard }));
  const { left, top } = place({ width: 340, height: 400 }, area);
  expect({ most: maxHeight?.(area), left, top }).toEqual(expected);
});

test('at the edge of the window it stays whole', () => {
  // Centred on the row, left would be (900 + 1020 - 340) / 2 = 790; the limit is 1024 - 340 - 12 =
  // 672.
  const anchor = { left: 900, right: 1020, top: 100, bottom: 152 };
  const { place } = pickerPlacement(anchor, new ValueNotifier({ keyboard: 0 }));
  expect(place({ width: 340, height: 400 }, area).left).toBe(672);
});
