import { expect, test } from 'vitest';
import { contextMenuPlacement, type MenuSide } from './context_menu_placement';

const phone = { left: 0, top: 0, right: 390, bottom: 844 } as DOMRectReadOnly;
const frame = { left: 0, top: 24, right: 0, bottom: 16, keyboard: 0 };
const row = (top: number, height = 72) => ({ left: 0, right: 390, top, bottom: top + height });
const avatar = { left: 0, right: 76, top: 300, bottom: 376 };
const bubble = { left: 200, right: 378, top: 300, bottom: 340 };

test.each<[string, Parameters<typeof contextMenuPlacement>[0], MenuSide, object]>([
  ['beneath', row(200), {}, { left: 12, top: 280, origin: 'left top' }],
  ['above when there is no room beneath', row(700), {}, { top: 492, origin: 'left bottom' }],
  ['pushed up when there is none above either', row(100, 700), {}, { top: 620 }],
  ['right edges together', bubble, { alignRight: true }, { left: 128, origin: 'right top' }],
  ['beside', avatar, { besideGap: 8 }, { left: 84, top: 300, origin: 'left top' }],
  ['beside with a header', avatar, { besideGap: 8, hasHeader: true }, { origin: 'left center' }],
  ['not beside when too wide', bubble, { besideGap: 8 }, { left: 128, top: 348 }],
])('%s', (_, item, side, expected) => {
  const placed = contextMenuPlacement(item, frame, side).place({ width: 250, height: 200 }, phone);
  expect(placed).toMatchObject(expected);
});

test('never higher than the bars, however tall the menu', () => {
  const placement = contextMenuPlacement(row(300), { ...frame, keyboard: 400 }, {});
  const height = placement.maxHeight?.(phone) ?? 0;
  expect(height).toBe(388);
  expect(placement.place({ width: 250, height }, phone).top).toBe(32);
});
