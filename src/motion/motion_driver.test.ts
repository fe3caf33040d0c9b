/*
 * Runs `MotionDriver` on a hand-driven loop, so that each value follows exactly from the time that
 * has passed. `go` lets time pass with steps, while setting `time` only moves the clock.
 */
import { expect, test } from 'vitest';
import { MotionDriver } from './motion_driver';
import { HandLoop } from './testing/hand_loop';

test('turns round half-way without a jump and takes its share of the way back', async () => {
  const loop = new HandLoop();
  const driver = new MotionDriver({ duration: 200, reverseDuration: 100, loop });
  const opened = driver.forward();
  loop.go(100);
  expect(driver.value).toBe(0.5);

  const closed = driver.reverse();
  // A run that is cut short resolves to false, one that arrives to true.
  expect(await opened).toBe(false);
  expect(driver.value).toBe(0.5);
  // Half the way back takes half of the 100, so 25 brings it from 0.5 to 0.25.
  loop.go(25);
  expect(driver.value).toBe(0.25);
  expect(driver.status).toBe('reverse');
  loop.go(25);
  expect(await closed).toBe(true);
  expect([driver.value, driver.status, loop.idle]).toEqual([0, 'dismissed', true]);
});

test('a listener that starts the next run at the end of one is not cut off', async () => {
  const loop = new HandLoop();
  const driver = new MotionDriver({ duration: 100, loop });
  driver.onStatus((status) => {
    if (status === 'completed') void driver.reverse();
  });
  void driver.forward();
  loop.go(100);
  loop.go(50);
  expect(driver.value).toBe(0.5);
});

test('ends at once where it was heading', async () => {
  const loop = new HandLoop();
  const driver = new MotionDriver({ duration: 100, value: 1, loop });
  const run = driver.animateTo(0.4, 100);
  loop.go(10);
  driver.finish();
  // The value is at its target, yet the run counts as cut short.
  expect([driver.value, driver.running, await run]).toEqual([0.4, false, false]);
});

test('while nobody listens it takes no steps, and still knows where it is', () => {
  const loop = new HandLoop();
  const driver = new MotionDriver({ duration: 100, loop });
  void driver.forward();
  // No step is taken here, so the value has to come from the clock when it is read.
  loop.time = 50;
  expect(driver.value).toBe(0.5);
  const heard: number[] = [];
  driver.listen((value) => heard.push(value));
  loop.go(25);
  loop.go(25);
  expect([heard, driver.status]).toEqual([[0.75, 1], 'completed']);
});

test('turns round half-way also while nobody listens', () => {
  const loop = new HandLoop();
  const driver = new MotionDriver({ duration: 100, loop });
  void driver.forward();
  loop.time = 50;
  // The way back must start from 0.5, though nobody has read the value since the start.
  void driver.reverse();
  loop.time = 75;
  expect(driver.value).toBe(0.25);
});
