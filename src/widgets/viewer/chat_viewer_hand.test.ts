import { beforeEach, expect, test, vi } from 'vitest';
import { HandLoop } from '../../motion/testing/hand_loop';
import { ChatViewerHand } from './chat_viewer_hand';

const start = { x: 200, y: 400 };
const putAway = vi.fn();
let loop: HandLoop;
let hand: ChatViewerHand;

beforeEach(() => {
  putAway.mockClear();
  loop = new HandLoop();
  hand = new ChatViewerHand(putAway, loop);
  hand.stage = { contain: { width: 400, height: 300 }, view: { width: 400, height: 800 } };
});

/** One finger goes this far from where it came down, and is still there. */
function drag(x: number, y: number): void {
  hand.onStart(start);
  hand.onMove({ x: start.x + x, y: start.y + y }, 1, 1);
}

const settled = async () => {
  loop.go(240);
  await Promise.resolve();
  const { offset, scale } = hand.stand;
  return [offset.x, offset.y, scale, hand.pull].map((value) => Math.round(value * 100) / 100);
};

test.each([
  ['far', 130, 0, true],
  ['fast', 60, 501, true],
  ['neither far nor fast', 100, 400, false],
  ['far, by a finger that was lost', 300, undefined, false],
])('a picture pulled down %s', async (_, y, speed, isPutAway) => {
  drag(20, y);
  expect([hand.stand.offset, hand.pull]).toEqual([{ x: 20, y }, y]);
  hand.onEnd(speed);
  expect(putAway).toHaveBeenCalledTimes(isPutAway ? 1 : 0);
  if (!isPutAway) expect(await settled()).toEqual([0, 0, 1, 0]);
});

test.each([
  [8, 8, 0],
  [90, 60, 30],
  [-90, -300, -30],
])('a drag by %d, %d puts nothing away', async (x, y, offset) => {
  drag(x, y);
  expect([hand.stand.offset.x, hand.pull]).toEqual([offset, 0]);
  hand.onEnd(2000);
  expect(putAway).not.toHaveBeenCalled();
  expect(await settled()).toEqual([0, 0, 1, 0]);
});

test('caught on its way back, a picture goes on from there', async () => {
  drag(0, 100);
  hand.onEnd(0);
  loop.go(60);
  const { pull } = hand;
  expect(pull).toBeGreaterThan(1);
  expect(pull).toBeLessThan(99);
  drag(0, 30);
  expect(hand.pull).toBeCloseTo(pull + 30);
  // A touch that does nothing lets it go on its way.
  hand.onEnd(0);
  loop.go(60);
  hand.onStart(start);
  hand.onEnd(0);
  expect(await settled()).toEqual([0, 0, 1, 0]);
});

test('a zoomed picture keeps its size, and comes back to its edge', async () => {
  hand.onStart(start);
  hand.onMove(start, 2, 2);
  // One of the two fingers is lifted, the other one goes on.
  drag(900, 900);
  expect([putAway.mock.calls.length, hand.pull]).toEqual([0, 0]);
  hand.onEnd(3000);
  expect(await settled()).toEqual([200, 0, 2, 0]);
  hand.onDoubleTap(start);
  expect(await settled()).toEqual([0, 0, 1, 0]);
});
