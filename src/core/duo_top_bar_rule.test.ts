/*
 * Runs the lifting rule for top bars over one pane, 400 wide, and one bar, 44 high. Each row of
 * the table varies the region or the bar and names the layout fields that matter to it. The other
 * two tests cover the top padding of the me tab and the match between a host's report and a
 * window.
 */
import { expect, test } from 'vitest';
import { SystemReservedRegions, topBarRegionOf } from './duo_strip_regions';
import * as DuoTopBarRule from './duo_top_bar_rule';

type Layout = Partial<DuoTopBarRule.DuoTopBarLayout>;

const pane = { left: 0, right: 400 };
const bar = { barTop: 10, barHeight: 44 };
/**
 * Lifted, the bar is centred on 46 and spans 24 to 68, so a region bottom of 80 holds it and one
 * of 60 does not.
 */
const beside = { bottom: 80, maxRight: 400 };
/**
 * The pane ends at 400, which is 100 past this `maxRight`; that becomes the right inset of a
 * lifted bar.
 */
const corner = { bottom: 80, maxRight: 300 };
/**
 * The layout of `bar` when it is not lifted: 10 + 44 = 54, and 6 more for the floater.
 */
const usual: Layout = { lifted: false, barTop: 10, contentTop: 54, floaterTop: 60, rightInset: 16 };

test.each<
  [
    string,
    { bottom: number; maxRight: number } | undefined,
    Partial<DuoTopBarRule.DuoTopBar>,
    Layout,
  ]
>([
  [
    'no region',
    undefined,
    { barTop: 24, normalRightPad: 8 },
    { lifted: false, barTop: 24, contentTop: 68, floaterTop: 74, rightInset: 8 },
  ],
  ['a region that is too low', { bottom: 60, maxRight: 400 }, {}, usual],
  ['a bar that is too high', { bottom: 200, maxRight: 400 }, { barHeight: 93 }, { lifted: false }],
  [
    'room for all',
    beside,
    { leadPad: 68, trailWidth: 88 },
    { lifted: true, crossesSystemCorner: false, barTop: 24, contentTop: 68, titleAvail: 220 },
  ],
  [
    'beside the corner',
    corner,
    { minTitleWidth: 72 },
    {
      lifted: true,
      crossesSystemCorner: true,
      barTop: 24,
      contentTop: 80,
      floaterTop: 86,
      rightInset: 100,
      titleLeft: 16,
      titleRight: 100,
      titleAvail: 284,
    },
  ],
  [
    'beside the corner, with buttons',
    corner,
    { minTitleWidth: 72, leadPad: 68, trailWidth: 88 },
    { rightInset: 100, titleLeft: 68, titleRight: 196, titleAvail: 136 },
  ],
  [
    'no room for the title',
    corner,
    { minTitleWidth: 300 },
    { ...usual, crossesSystemCorner: true, titleAvail: 284 },
  ],
  ['buttons that just fit', corner, { trailWidth: 284 }, { lifted: true }],
  ['buttons that do not', corner, { trailWidth: 285 }, { lifted: false }],
])('a top bar with %s', (_, region, more, layout) => {
  // Only the fields that a row lists are compared. `more` is spread last, so a row can replace the
  // bar's own top or height.
  expect(DuoTopBarRule.of(region, pane, { ...bar, ...more })).toMatchObject(layout);
});

test('the me tab begins lower only beside the corner', () => {
  const tops = [beside, corner, undefined].map((region) =>
    DuoTopBarRule.meTabHeroTopPadding(region, pane),
  );
  expect(tops).toEqual([76, undefined, undefined]);
});

test('a host’s region counts in the window that it was told for', () => {
  const viewPadding = { left: 0, top: 0, right: 0, bottom: 0 };
  const windowSize = { width: 400, height: 900 };
  const report = SystemReservedRegions.fromJson({ supported: true, windowSize, topBar: corner });
  // The height agrees, so the width alone decides: 900 is further from the reported 400 than the
  // one pixel allowed.
  const regionIn = (width: number) => topBarRegionOf(report, { width, height: 900, viewPadding });
  expect([regionIn(400), regionIn(900)]).toEqual([corner, undefined]);
});
