/*
 * Drives a `CropHand` without any page, through a drag, a release and a change of frame. The base
 * scale is 1, so the picture begins at (-100, 50).
 */
import { expect, test } from 'vitest';
import { CropHand } from './crop_hand';

const frame = {
  stage: { width: 400, height: 400 },
  side: 300,
  picture: { width: 600, height: 300 },
  maxZoom: 6,
};
const centre = { x: 200, y: 200 };

function dragged({ holds }: { holds: boolean }) {
  const hand = new CropHand(frame, { holds });
  // Makes the return immediate, as the placement is read right after `onEnd`.
  hand.glides = false;
  hand.onStart(centre);
  hand.onMove({ x: 600, y: 250 }, 1);
  return hand;
}

test('a picture that is dragged off the window comes back to it once let go', () => {
  const hand = dragged({ holds: false });
  expect(hand.placement).toEqual({ x: 300, y: 100, scale: 1 });
  hand.onEnd();
  expect(hand.placement).toEqual({ x: 50, y: 50, scale: 1 });
});

test('a picture that is held never leaves the window', () => {
  expect(dragged({ holds: true }).placement).toEqual({ x: 50, y: 50, scale: 1 });
});

test('a turned device keeps the zoom and shows the middle', () => {
  const hand = dragged({ holds: true });
  hand.zoomTo(2);
  // The base scale halves to 0.5, so a zoom of 2 now means scale 1.
  hand.frame = { ...frame, stage: { width: 800, height: 400 }, side: 150 };
  expect(hand.placement).toEqual({ x: 100, y: 50, scale: 1 });
});
