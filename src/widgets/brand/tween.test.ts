/*
 * Samples two tweens before, within, between and after their runs.
 */
import { expect, test } from 'vitest';
import { linear } from '../../motion/curves';
import { valueAt } from './tween';

test('a value follows the last tween that has begun, there and back for a yoyo', () => {
  const tweens = [
    { start: 1, length: 1, from: 0, to: 10, ease: linear },
    { start: 3, length: 1, from: 10, to: 20, ease: linear, yoyo: true },
  ];
  // At 4.5 the yoyo is half way back, at 15; from 5 on it rests at 10.
  const at = [0, 1.5, 2.5, 3.5, 4.5, 6].map((time) => valueAt(tweens, time));
  expect(at).toEqual([0, 5, 10, 15, 15, 10]);
});
