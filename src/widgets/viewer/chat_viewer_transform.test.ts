import { expect, test } from 'vitest';
import * as ChatViewerTransform from './chat_viewer_transform';

const view = { width: 400, height: 800 };
const stage = { contain: { width: 400, height: 300 }, view };

test.each([
  [
    { width: 1000, height: 500 },
    { width: 400, height: 200 },
  ],
  [
    { width: 40, height: 160 },
    { width: 200, height: 800 },
  ],
  [{ width: 0, height: 500 }, view],
])('%o fills the view as %o', (raw, size) => {
  expect(ChatViewerTransform.containSize(raw, view)).toEqual(size);
});

test('a zoomed picture goes a third of the way beyond its edge, and the finger can take it up again', () => {
  const stand = { offset: { x: 260, y: 90 }, scale: 2 };
  // 400 × 2 is 400 wider than the view; the 600 of its height fit.
  expect(ChatViewerTransform.clampOffset(stand, stage)).toEqual({ x: 200, y: 0 });
  const offset = ChatViewerTransform.rubberBand(stand, stage);
  expect(offset).toEqual({ x: 220, y: 30 });
  const { x, y } = ChatViewerTransform.unRubberBand({ ...stand, offset }, stage);
  expect([x, y].map(Math.round)).toEqual([260, 90]);
});

test('what lies between the fingers stays there, up to the fourfold size', () => {
  const start = { offset: { x: 10, y: 20 }, scale: 1.5 };
  const from = { x: 120, y: 500 };
  const to = { x: 180, y: 450 };
  /** The point of the picture, from its middle at scale 1, that is seen at `focus`. */
  const under = (focus: typeof from, { offset, scale }: typeof start) => [
    (focus.x - 200 - offset.x) / scale,
    (focus.y - 400 - offset.y) / scale,
  ];
  for (const [zoom, scale] of [
    [2, 3],
    [9, 4],
    [0.1, 1],
  ] as const) {
    const end = ChatViewerTransform.scaleGesture({ from, to, zoom }, start, view);
    expect(end.scale).toBe(scale);
    for (const [index, at] of under(to, end).entries()) {
      expect(at).toBeCloseTo(under(from, start)[index] ?? Number.NaN);
    }
  }
});

test('a double tap zooms in on its point without a gap at the edge, and out again', () => {
  const tap = { x: 400, y: 400 };
  const zoomed = ChatViewerTransform.doubleTapTarget(tap, ChatViewerTransform.atRest, stage);
  expect(zoomed.scale).toBe(2.4);
  expect(zoomed.offset.x).toBeCloseTo(-280);
  expect(zoomed.offset.y).toBeCloseTo(0);
  const half = { ...zoomed, scale: 1.5 };
  expect(ChatViewerTransform.doubleTapTarget(tap, half, stage)).toEqual(ChatViewerTransform.atRest);
});

test.each([
  [-50, 1, 1],
  [200, 0.5, 0.88],
  [900, 0, 0.7],
])('pulled down by %d, %d of the backdrop and %d of the size are left', (y, opacity, scale) => {
  expect(ChatViewerTransform.dismissOpacity(y)).toBe(opacity);
  expect(ChatViewerTransform.dismissScale(y)).toBe(scale);
});
