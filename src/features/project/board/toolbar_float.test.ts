/*
 * Feeds `ToolbarFloat` with made-up scroll places and checks its state after them. In plain
 * scrolling `top` is the negative of `offset`, so both move by the same step.
 */
import { expect, test } from 'vitest';
import { ToolbarFloat } from './toolbar_float';

/** Scrolls by each of the steps, with the toolbar out of sight. */
function scrolledBy(...steps: number[]): ToolbarFloat {
  const float = new ToolbarFloat();
  let offset = 500;
  float.onScroll({ offset, top: -offset }, true);
  for (const step of steps) {
    offset += step;
    float.onScroll({ offset, top: -offset }, true);
  }
  return float;
}

// More than 8 one way is needed, and a turn starts the sum again. Steps of -3 add up to -9 and
// show the toolbar, while -5, 1, -5 never gets past -5.
test.each([
  ['further down', [50, 50], 'gone'],
  ['a little back up', [50, -8], 'gone'],
  ['back up in small steps', [50, -3, -3, -3], 'shown'],
  ['up with a tremble', [-5, 1, -5], 'gone'],
  ['up, and down again', [-20, 4, 5], 'hidden'],
] as const)('%s', (_, steps, expected) => {
  expect(scrolledBy(...steps).state.value).toBe(expected);
});

test('what grows above the tasks is no scrolling, whether the browser makes up for it or not', () => {
  const float = scrolledBy(-20);
  // The offset follows, the tasks stay.
  float.onScroll({ offset: 900, top: -480 }, true);
  // The offset went from 480 to 900 but `top` stayed at -480, which counts as no movement.
  expect(float.state.value).toBe('shown');
  // Here both move by 20, which hides the toolbar; the push after it changes `top` alone and must
  // not bring it back.
  float.onScroll({ offset: 920, top: -500 }, true);
  // The tasks are pushed down.
  float.onScroll({ offset: 920, top: -100 }, true);
  expect(float.state.value).toBe('hidden');
});

test('the toolbar itself is back, or other tasks are shown', () => {
  const float = scrolledBy(-20);
  float.onScroll({ offset: 0, top: 200 }, false);
  expect(float.state.value).toBe('hidden');
  float.leave();
  expect(float.state.value).toBe('gone');
});
