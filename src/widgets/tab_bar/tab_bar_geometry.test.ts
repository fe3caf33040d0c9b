import { describe, expect, test } from 'vitest';
import { noInsets, type WindowMetrics } from '../../platform/window_metrics';
import * as TabBarGeometry from './tab_bar_geometry';

const phone: WindowMetrics = {
  width: 390,
  height: 844,
  viewPadding: noInsets,
  keyboard: 0,
  navigationKeys: false,
  textScale: 1,
};
const onItsSide = { ...phone, width: 900, height: 400 };
const pad = { ...phone, width: 1024, height: 768 };
const covering = (bottom: number, left = 0) => ({ viewPadding: { ...noInsets, bottom, left } });

describe('the bar and what keeps clear of it', () => {
  test.each<[string, WindowMetrics, object]>([
    [
      'a phone without system bars',
      phone,
      { bottomFor: 12, heightFor: 62, lift: 0, list: 110, sheet: 8, toast: 86 },
    ],
    [
      'a phone that goes by swipes',
      { ...phone, ...covering(24) },
      { bottomFor: 24, heightFor: 62, lift: 12, list: 122, sheet: 8, toast: 122 },
    ],
    [
      'a phone with navigation keys',
      { ...phone, ...covering(48), navigationKeys: true },
      { bottomFor: 60, heightFor: 62, lift: 28, list: 138, sheet: 56, toast: 162 },
    ],
    [
      'the same with a keyboard over the keys',
      { ...phone, ...covering(48), navigationKeys: true, keyboard: 300 },
      { bottomFor: 60, heightFor: 62, lift: 28, list: 138, sheet: 308, toast: 462 },
    ],
    [
      'a phone on its side, next to a strip',
      { ...onItsSide, ...covering(0, 64) },
      { bottomFor: 14, heightFor: 48, lift: 0, list: 76, sheet: 8, toast: 86 },
    ],
    [
      'the same with navigation keys',
      { ...onItsSide, ...covering(48, 64), navigationKeys: true },
      { bottomFor: 60, heightFor: 48, lift: 28, list: 122, sheet: 56, toast: 162 },
    ],
    [
      'a phone on its side, without a strip',
      onItsSide,
      { bottomFor: 12, heightFor: 62, lift: 0, list: 110, sheet: 8, toast: 86 },
    ],
  ])('%s', (_, window, expected) => {
    expect({
      bottomFor: TabBarGeometry.bottomFor(window, false),
      heightFor: TabBarGeometry.heightFor(window, false),
      lift: TabBarGeometry.lift(window),
      list: TabBarGeometry.listBottomReserve(window, false),
      sheet: TabBarGeometry.sheetBottom(window),
      toast: TabBarGeometry.toastDefaultBottom(window, false),
    }).toEqual(expected);
  });

  test('a tablet adds 4 to what the system covers, with keys or without', () => {
    const window = { ...pad, ...covering(20), navigationKeys: true };
    expect(TabBarGeometry.bottomFor(window, true)).toBe(24);
    expect(TabBarGeometry.heightFor(window, true)).toBe(62);
    expect(TabBarGeometry.listBottomReserve(window, false)).toBe(110);
    expect(TabBarGeometry.toastDefaultBottom(window, false)).toBe(106);
  });

  test('a bar that stands in the strip leaves the foot of the window free', () => {
    const window = { ...onItsSide, ...covering(20, 64) };
    expect(TabBarGeometry.listBottomReserve(window, true)).toBe(36);
    expect(TabBarGeometry.toastDefaultBottom(window, true)).toBe(36);
  });
});
