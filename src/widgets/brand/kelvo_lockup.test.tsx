/*
 * Checks the lockup's size, timing and drawing in a real browser, since path lengths and computed
 * styles have to come from its SVG engine. A notifier stands in for the clock, so the test picks
 * the moments of the intro itself.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import { KelvoLockup, lockupMetrics } from './kelvo_lockup';
import { enWordmark, zhWordmark } from './wordmark_geometry';

test.each([
  { zh: true, duration: 3.606, width: 3.109 },
  { zh: false, duration: 3.57, width: 3.594 },
])('the intro lasts as long as its strokes take (zh: $zh)', ({ zh, duration, width }) => {
  const metrics = lockupMetrics(zh);
  expect(metrics.duration).toBeCloseTo(duration, 3);
  expect(metrics.width / metrics.height).toBeCloseTo(width, 3);
});

// The stored lengths set both the dashes and the writing time, so a path edited without its length
// would be written wrongly.
test('each stroke is as long as its geometry says', () => {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  for (const [drawing, length] of [...zhWordmark.strokes, ...enWordmark.strokes]) {
    path.setAttribute('d', drawing);
    expect(path.getTotalLength(), drawing).toBeCloseTo(length, 2);
  }
});

test('it begins empty, writes, and ends as the lockup without an intro', async () => {
  const time = new ValueNotifier(0);
  const screen = await render(<KelvoLockup zh time={time} />);
  const drawing = screen.getByRole('img', { name: '启屿' }).element();
  const strokes = [...drawing.querySelectorAll('path[pathLength]')];
  /** How much of each stroke cannot be seen yet. */
  const hidden = () =>
    strokes.map((path) => Number.parseFloat(getComputedStyle(path).strokeDashoffset));
  const [first = 0, second = 0] = zhWordmark.strokes.map(([, length]) => length);

  // The offset starts at the length plus the stroke width, 77 + 14 = 91.
  expect(hidden()[0]).toBeGreaterThan(first);
  time.value = 1.4;
  // The first stroke runs from 1.32 to about 1.449, so some 26 of it is still hidden; the second
  // began just before 1.4 and has barely moved from 42.
  expect(hidden()[0]).toBeLessThan(first);
  expect(hidden()[0]).toBeGreaterThan(0);
  expect(hidden()[1]).toBeGreaterThan(second);
  time.value = lockupMetrics(true).duration;
  expect(hidden()).toEqual(strokes.map(() => 0));
  // Removing the last property may leave an empty style attribute or none; both count as clear.
  expect(drawing.getAttribute('style') || null).toBeNull();
});
