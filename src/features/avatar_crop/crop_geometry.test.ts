/*
 * Checks the crop arithmetic on one upright picture: where it begins, how a stray placement is
 * brought back, what a pinch keeps in place, and that the slider's two conversions undo each
 * other. The cases share `frame` and the placement `start` or scale `base` worked out from it.
 */
import { describe, expect, test } from 'vitest';
import * as CropGeometry from './crop_geometry';

/**
 * The square spans x 50 to 350 and y 150 to 450.
 */
const frame: CropGeometry.CropFrame = {
  stage: { width: 400, height: 600 },
  side: 300,
  picture: { width: 1000, height: 2000 },
  maxZoom: 6,
};
const base = CropGeometry.baseScaleOf(frame);
const start = CropGeometry.centred(frame, base);

test('a picture begins with its shorter side in the square and its middle in the middle', () => {
  expect(base).toBe(0.3);
  expect(start).toEqual({ x: 50, y: 0, scale: 0.3 });
  // The picture's top is at 0 and the square's at 150, so the cut begins 150 / 0.3 = 500 pixels
  // down.
  expect(CropGeometry.sourceOf(frame, start)).toEqual({ x: 0, y: 500, side: 1000 });
});

// At scale 0.3 the picture is 300 by 600. Its width just fills the square, so x can only be 50,
// while y may run from 450 - 600 = -150 to 150.
test.each([
  ['too far right and down', { x: 90, y: 400, scale: 0.3 }, { x: 50, y: 150, scale: 0.3 }],
  ['too far left and up', { x: -90, y: -400, scale: 0.3 }, { x: 50, y: -150, scale: 0.3 }],
  ['too small', { x: 100, y: 100, scale: 0.1 }, { x: 50, y: 100, scale: 0.3 }],
  ['covering the square', { x: -200, y: -300, scale: 0.9 }, { x: -200, y: -300, scale: 0.9 }],
])('a picture %s comes to cover the square', (_, placement, rest) => {
  expect(CropGeometry.covering(frame, placement)).toEqual(rest);
});

test('what is between two fingers stays there while they go apart and away', () => {
  const from = { x: 100, y: 200 };
  const to = { x: 140, y: 260 };
  // 0.6 lies within the allowed 0.3 to 1.8, so the scale is not clamped here.
  const moved = CropGeometry.zoomed(frame, start, { from, to, scale: 0.6 });
  const under = (point: CropGeometry.Point, { x, y, scale }: CropGeometry.Placement) => ({
    x: (point.x - x) / scale,
    y: (point.y - y) / scale,
  });
  const before = under(from, start);
  const after = under(to, moved);
  expect(after.x).toBeCloseTo(before.x);
  expect(after.y).toBeCloseTo(before.y);
});

describe('the slider', () => {
  test.each([
    [0, base],
    [0.5, base * Math.sqrt(6)],
    [1, base * 6],
  ])('at %d', (value, scale) => {
    expect(CropGeometry.scaleOfSlider(frame, value)).toBeCloseTo(scale);
    expect(CropGeometry.sliderOfScale(frame, scale)).toBeCloseTo(value);
  });
});

test('an avatar has no more pixels than the picture gives', () => {
  expect(CropGeometry.outputSideOf(2000)).toBe(512);
  expect(CropGeometry.outputSideOf(299.6)).toBe(300);
});
