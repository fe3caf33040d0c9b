/*
 * Checks where a panel lands around a 44 px high button in a window of 1024 by 768, and how much
 * height it may take when it must fit.
 */
import { expect, test } from 'vitest';
import { popoverPlacement } from './popover_placement';

const pad = { left: 0, top: 0, right: 1024, bottom: 768 } as DOMRectReadOnly;
const noStrip = { stripLeft: 0, stripRight: 0 };
const button = (left: number, top: number) => ({ left, top, bottom: top + 44 });

test.each([
  ['beneath, left edges together', button(100, 60), noStrip, { left: 100, top: 112 }],
  ['12 free at the right', button(900, 60), noStrip, { left: 672, top: 112 }],
  ['clear of a strip', button(900, 60), { stripLeft: 0, stripRight: 80 }, { left: 592, top: 112 }],
  ['clear of a strip at the left', button(0, 60), { stripLeft: 80, stripRight: 0 }, { left: 92 }],
  ['just fits beneath', button(100, 404), noStrip, { top: 456, origin: 'bottom' }],
  ['above when it would not', button(100, 405), noStrip, { top: 97, origin: 'bottom' }],
  ['no higher than 12 below the edge', button(100, 310), noStrip, { top: 12, origin: 'top' }],
] as const)('%s', (_, anchor, strip, expected) => {
  // Only the button at 310 gets a panel of 500: beneath, it would end at 862, past 756; above, it
  // would start at -198, so its top is held at 12.
  const height = anchor.top === 310 ? 500 : 300;
  expect(popoverPlacement(anchor, strip).place({ width: 340, height }, pad)).toMatchObject(
    expected,
  );
});

test('a panel that must fit has the larger side to itself', () => {
  const fits = (top: number) =>
    popoverPlacement(button(0, top), noStrip, { fits: true }).maxHeight?.(pad);
  // At 100 the room beneath wins, 768 - 144 - 20 = 604; at 600 the room above does, 600 - 20 =
  // 580.
  expect([fits(100), fits(600)]).toEqual([604, 580]);
});
