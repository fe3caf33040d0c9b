import { expect, test, vi } from 'vitest';
import { HandLoop } from '../../motion/testing/hand_loop';
import { VideoPull } from './video_pull';

const stage = { contain: { width: 390, height: 219 }, view: { width: 390, height: 844 } };

function start() {
  const loop = new HandLoop();
  const onLeave = vi.fn();
  return { loop, onLeave, pull: new VideoPull(stage, onLeave, loop) };
}

test.each([
  ['pulled far', true, 130, 0],
  ['flicked', true, 20, 600],
  ['pulled a little', false, 100, 400],
  ['pushed up', false, -80, 900],
])('a video that is %s leaves the screen: %s', (_, leaves, distance, velocity) => {
  const { onLeave, pull } = start();
  pull.onStart();
  pull.onMove(distance);
  expect(pull.stand.offset).toEqual({ x: 0, y: Math.max(0, distance) });
  pull.onEnd(velocity);
  expect(onLeave.mock.calls.length > 0).toBe(leaves);
});

test('let go, it returns, and can be caught on its way', () => {
  const { loop, pull } = start();
  pull.onStart();
  pull.onMove(100);
  pull.onEnd(0);
  loop.go(40);
  const caught = pull.pull;
  expect(caught).toBeGreaterThan(0);
  expect(caught).toBeLessThan(100);
  pull.onStart();
  pull.onMove(10);
  expect(pull.pull).toBeCloseTo(caught + 10);
  pull.onCancel();
  loop.go(240);
  expect(pull.pull).toBe(0);
});
