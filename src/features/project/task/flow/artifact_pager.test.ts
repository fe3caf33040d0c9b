/*
 * Drives the pager with a real `ChatViewerHand` through whole drags, from touching to lifting.
 * Gliding is off in both, so the page and the place can be checked right after a drag.
 */
import { expect, test } from 'vitest';
import { ChatViewerHand } from '../../../../widgets/viewer/chat_viewer_hand';
import { ArtifactPager } from './artifact_pager';

function newPager(count: number) {
  const pager = new ArtifactPager(count);
  pager.glides = false;
  const hand = new ChatViewerHand(() => {});
  hand.glides = false;
  const view = { width: 400, height: 800 };
  // With a view 400 wide, the 60 pixels that turn a page are 0.15 of a picture.
  hand.stage = { contain: { width: 400, height: 300 }, view };
  pager.picture = hand;
  /** Returns where the row stood when the finger was lifted. */
  const drag = (x: number, { lost = false, fingers = 1, zoom = 1 } = {}) => {
    pager.onStart({ x: 200, y: 200 });
    pager.onMove({ x: 200 + x, y: 200 }, zoom, fingers);
    // Read before `onEnd`, which sends the row to its page.
    const { value } = pager.place;
    pager.onEnd(lost ? undefined : 0);
    return value;
  };
  return { pager, hand, drag };
}

test('a drag turns the page, if it goes far enough', () => {
  const { pager, drag } = newPager(3);
  // 59 / 400 is 0.1475, one pixel short of turning.
  expect(drag(-59)).toBeCloseTo(0.1475);
  expect(pager.index.value).toBe(0);
  drag(-60);
  expect([pager.index.value, pager.place.value]).toEqual([1, 1]);
  // The system took the finger over.
  drag(-200, { lost: true });
  expect([pager.index.value, pager.place.value]).toEqual([1, 1]);
  drag(60);
  expect(pager.index.value).toBe(0);
  // At the end the row gives way only a little.
  expect(drag(200)).toBeCloseTo(-0.15);
  // Pulled half a picture beyond the start, -0.5 is damped to -0.15; lifting then brings the row
  // back.
  expect([pager.index.value, pager.place.value]).toEqual([0, 0]);
});

test('what is zoomed in is moved itself', () => {
  const { pager, hand, drag } = newPager(2);
  drag(0, { fingers: 2, zoom: 3 });
  expect(hand.stand.scale).toBe(3);
  drag(-100);
  expect(hand.stand.offset.x).toBe(-100);
  expect([pager.index.value, pager.place.value]).toEqual([0, 0]);
});

test('a single picture has nothing beside it', () => {
  const { drag } = newPager(1);
  // With one picture the drag goes to the picture, so the row never moves.
  expect(drag(-200)).toBe(0);
});
