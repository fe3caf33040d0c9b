/*
 * Checks the timing of the login intro without real time: a hand-driven loop advances the clock by
 * milliseconds, and the values are read between the steps. The cases cover the full run, an early
 * finish and the starting size of the brand.
 */
import { expect, test } from 'vitest';
import { HandLoop } from '../../motion/testing/hand_loop';
import { LoginIntro, startScale } from './login_intro';

test('the brand is drawn, glides to its place, and the page appears around it in order', () => {
  const loop = new HandLoop();
  const intro = new LoginIntro(true, loop);
  const parts = ['tagline', 'fields', 'error', 'buttons', 'version'] as const;
  const reveals = () => parts.map((part) => intro.reveal(part).value);
  intro.play();

  loop.go(3600);
  expect(intro.lockupTime.value).toBeCloseTo(3.6);
  expect([intro.settle.value, ...reveals()]).toEqual([0, 0, 0, 0, 0, 0]);

  // About halfway through the 0.6 s glide, and still before the tagline, which starts 0.36 s after
  // the drawing.
  loop.go(306);
  expect(intro.settle.value).toBeGreaterThan(0.4);
  expect(intro.settle.value).toBeLessThan(0.8);
  expect(reveals()).toEqual([0, 0, 0, 0, 0]);

  // Now 586 ms past the drawing: the last part starts at 0.36 + 4 × 0.05 = 0.56 s, so all five are
  // under way, each behind the one before.
  loop.go(280);
  const [first = 0, ...later] = reveals();
  expect(first).toBeLessThan(1);
  for (const [index, value] of later.entries()) {
    expect(value).toBeGreaterThan(0);
    expect(value).toBeLessThan(reveals()[index] ?? 0);
  }

  loop.go(380);
  expect(loop.idle).toBe(false);
  loop.go(1);
  expect([intro.settle.value, ...reveals()]).toEqual([1, 1, 1, 1, 1, 1]);
  expect(loop.idle).toBe(true);
});

test('the first touch ends it at once', () => {
  const loop = new HandLoop();
  const intro = new LoginIntro(false, loop);
  // Written only by the listener, so a 1 here proves that finishing early also notifies.
  let last = 0;
  intro.reveal('version').listen((value) => {
    last = value;
  });
  intro.play();
  loop.go(1000);
  intro.finish();
  expect([last, loop.idle]).toEqual([1, true]);
});

// With a brand 199 wide: (200 - 40) / 199 is below 1 and is raised to 1, (390 - 40) / 199 is
// 1.759, and (600 - 40) / 199 is about 2.81 and is cut to 2.
test.each([
  [200, 1],
  [390, 1.759],
  [600, 2],
])('on a page %i wide the brand begins %f times as large', (width, scale) => {
  expect(startScale(width, 199)).toBeCloseTo(scale, 3);
});
