/*
 * Checks how a strip at the side of the window is found, which parts of it the system leaves free,
 * and where the tab bar then stands in it. Windows and host reports are built by small helpers,
 * 900 by 400 unless a case says otherwise, and go through the real functions without any page. The
 * last table covers when a report is still to be waited for.
 */
import { describe, expect, test } from 'vitest';
import type { DuoWindow } from './duo_layout';
import * as DuoStripDock from './duo_strip_dock';
import * as DuoStripRegions from './duo_strip_regions';

const { SystemReservedRegions } = DuoStripRegions;
type Side = { left?: number; right?: number; bottom?: number };

const windowOf = (side: Side, width = 900, height = 400): DuoWindow => ({
  width,
  height,
  viewPadding: { left: 0, top: 0, right: 0, bottom: 0, ...side },
});

/** A report for a 900 × 400 window whose system draws over these parts of its whole width. */
const report = (covered: readonly [top: number, bottom: number][], more = {}) =>
  SystemReservedRegions.fromJson({
    supported: true,
    windowSize: { width: 900, height: 400 },
    regions: covered.map(([top, bottom]) => ({
      kind: 'occlusion',
      visible: true,
      rect: { left: 0, top, right: 900, bottom },
    })),
    ...more,
  });

// A strip needs at least 64 on one side and at most 1 on the other, so 63.9 and 1.5 just miss. A
// strip wider than its window is cut to it: 120 becomes 100.
test.each<[Side, number, object | undefined]>([
  [
    { left: 64, right: 1 },
    900,
    { side: 'left', strip: { left: 0, top: 0, right: 64, bottom: 400 } },
  ],
  [{ right: 80 }, 900, { side: 'right', strip: { left: 820, top: 0, right: 900, bottom: 400 } }],
  [{ left: 120 }, 100, { side: 'left', strip: { left: 0, top: 0, right: 100, bottom: 400 } }],
  [{ left: 63.9 }, 900, undefined],
  [{ left: 80, right: 1.5 }, 900, undefined],
])('a window covered by %o at its sides', (side, width, strip) => {
  // Without a report nothing is known to be free, so `free` is empty even where there is a strip.
  const found = DuoStripRegions.resolve(undefined, windowOf(side, width));
  expect(found).toEqual(strip && { ...strip, free: [] });
});

// Parts may come unsorted and overlap: 10 to 50 and 40 to 90 count as one from 10 to 90. A report
// whose window differs by 1 pixel still counts, one that differs by 2 does not and leaves nothing
// free.
test.each<[string, ReturnType<typeof report>, [number, number][]]>([
  ['one part taken', report([[0, 40]]), [[40, 400]]],
  [
    'parts that overlap',
    report([
      [200, 220],
      [40, 90],
      [10, 50],
    ]),
    [
      [0, 10],
      [90, 200],
      [220, 400],
    ],
  ],
  ['all taken', report([[0, 400]]), []],
  ['nothing taken', report([]), []],
  [
    'a report 1 pixel off',
    report([[0, 40]], { windowSize: { width: 901, height: 400 } }),
    [[40, 400]],
  ],
  [
    'a report for another window',
    report([[0, 40]], { windowSize: { width: 902, height: 400 } }),
    [],
  ],
])('the free parts of a strip: %s', (_, told, free) => {
  const found = DuoStripRegions.resolve(told, windowOf({ right: 80 }));
  expect(found?.free.map(({ top, bottom }) => [top, bottom])).toEqual(free);
});

describe('the dock', () => {
  const dockIn = (covered: [number, number][], side: Side = { left: 80 }) =>
    DuoStripDock.resolve(report(covered), windowOf(side));

  // Covered down to 144, the strip can be used from 156 to 384, which is just the 228 that
  // `normal` needs; below 196 there is no capsule. With a system bar of 40 the room is 152 to 360,
  // so 208 and `tight`.
  test.each<[string, [number, number][], Side, string, number | undefined]>([
    // The free part less 12 above, and 16 or what the system covers below.
    ['room for 228', [[0, 144]], { left: 80 }, 'normal', 384],
    ['a little less', [[0, 144.1]], { left: 80 }, 'tight', 384],
    ['room for 196', [[0, 176]], { left: 80 }, 'tight', 384],
    ['a little less', [[0, 176.1]], { left: 80 }, 'fallback', undefined],
    ['a system bar below', [[0, 140]], { left: 80, bottom: 40 }, 'tight', 360],
    ['the higher of two parts', [[230, 250]], { left: 80 }, 'tight', 218],
  ])('%s', (_, covered, side, mode, bottom) => {
    const dock = dockIn(covered, side);
    expect([dock.mode, dock.capsule?.bottom]).toEqual([mode, bottom]);
  });

  // The upper room is 12 to 428, so 416 high. Covered to 456.4, the lower one has 415.6, within
  // half a pixel, and wins; covered to 456.6 it has 415.4 and loses.
  test.each([
    [456.4, 884],
    [456.6, 428],
  ])('takes the lower of two parts unless the upper one is higher: taken to %d', (to, bottom) => {
    const told = report([[440, to]], { windowSize: { width: 900, height: 900 } });
    const dock = DuoStripDock.resolve(told, windowOf({ left: 80 }, 900, 900));
    expect(dock.capsule?.bottom).toBe(bottom);
  });

  // The capsule is 56 wide with its middle 48 from the window's edge, so in the strip from 800 to
  // 900 it starts at 852 - 28 = 824. A strip of 64 is too narrow for that, and the capsule is
  // pushed back inside it.
  test('puts the tabs into the capsule, and the capsule into the strip', () => {
    expect(dockIn([[0, 40]], { left: 64 }).capsule).toMatchObject({ left: 8, right: 64 });
    expect(dockIn([[0, 40]], { right: 64 }).capsule).toMatchObject({ left: 836, right: 892 });
    const { capsule, slots } = dockIn([[0, 40]], { right: 100 });
    expect(capsule).toEqual({ left: 824, top: 172, right: 880, bottom: 384 });
    expect(slots.map(({ top, bottom }) => [top, bottom])).toEqual([
      [176, 224],
      [228, 276],
      [280, 328],
      [332, 380],
    ]);
  });

  // The order of the checks matters: without a strip there is nothing to wait for, even while the
  // first report is pending.
  test.each<[string, Parameters<typeof DuoStripDock.isTransientMismatch>, boolean]>([
    ['no strip', [undefined, windowOf({}), true], false],
    ['the first report is awaited', [undefined, windowOf({ left: 80 }), true], true],
    ['no host that could tell', [undefined, windowOf({ left: 80 }), false], false],
    ['a report for another window', [report([[0, 9]]), windowOf({ left: 80 }, 500), false], true],
    [
      'a report with the bar on the other side',
      [report([[0, 9]], { verticalBarEdge: 'trailing' }), windowOf({ left: 80 }), false],
      true,
    ],
    ['a report without anything on the strip', [report([]), windowOf({ left: 80 }), false], true],
    ['a report that confirms it', [report([[0, 9]]), windowOf({ left: 80 }), false], false],
  ])('waits for the host: %s', (_, args, waits) => {
    expect(DuoStripDock.isTransientMismatch(...args)).toBe(waits);
  });
});
