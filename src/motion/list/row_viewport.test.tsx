/*
 * Checks the arithmetic of `RowViewport` against a real scroller, so it needs an environment that
 * does layout. Each test builds its list with `show` and scrolls through the viewport, whose
 * `scrollTo` measures at once, so that no scroll event has to be awaited. Giving the viewport
 * another order leaves the elements as they are: only the scroll position and the computed room
 * change.
 */
import { afterEach, expect, test } from 'vitest';
import { RowViewport } from './row_viewport';

const headHeight = 138;
let end: (() => void) | undefined;
afterEach(() => end?.());

/** A list of 300 rows under a head, in a scroller 720 high. */
function show(rowHeight: number) {
  const scroller = document.createElement('div');
  const head = document.createElement('div');
  const rows = document.createElement('div');
  // Being positioned makes the scroller the offset parent of the rows, so their `offsetTop` is the
  // height of the head.
  scroller.style.cssText = 'position: relative; height: 720px; overflow-y: auto';
  head.style.height = `${headHeight}px`;
  rows.style.height = `${300 * rowHeight}px`;
  scroller.append(head, rows);
  document.body.append(scroller);
  const viewport = new RowViewport(rowHeight);
  const detach = viewport.attach(scroller, rows);
  end = () => {
    detach();
    scroller.remove();
  };
  return { viewport, scroller, rows };
}

test('knows the rows that can be seen', () => {
  const { viewport } = show(72);
  // Below the head 582 pixels are left, 8.08 rows: nine are seen in part, and groups of two make
  // it ten.
  expect(viewport.onScreen.value).toEqual({ first: 0, end: 10, up: false });
  viewport.scrollTo(headHeight + 81 * 72 + 1);
  expect(viewport.visible).toEqual({ first: 81, end: 92 });
  expect(viewport.onScreen.value).toEqual({ first: 80, end: 92, up: false });
  viewport.scrollTo(headHeight + 80 * 72);
  expect(viewport.onScreen.value).toEqual({ first: 80, end: 90, up: true });
});

test('rows of another height leave the one under the bar in its place', () => {
  const { viewport, scroller, rows } = show(72);
  const bar = 44;
  // The bar's lower edge then cuts row 50 in half, and must do so again at the new height.
  viewport.scrollTo(headHeight - bar + 50.5 * 72);
  rows.style.height = `${300 * 56}px`;
  viewport.changeRowHeight(56, bar);
  expect((scroller.scrollTop + bar - headHeight) / 56).toBeCloseTo(50.5, 1);
  viewport.scrollTo(0);
  viewport.changeRowHeight(72, bar);
  expect(scroller.scrollTop).toBe(0);
});

test('rows that come and go above the screen do not move what is on it', () => {
  const { viewport, scroller } = show(72);
  const keys = Array.from({ length: 300 }, (_, i) => `${i}`);
  const start = headHeight + 100 * 72 + 10;
  viewport.show(keys);
  viewport.scrollTo(start);
  const scrolledWith = (order: readonly string[]) => {
    viewport.show(order);
    const rows = (scroller.scrollTop - start) / 72;
    // Going back may scroll as well, so the start is set anew for the next case.
    viewport.show(keys);
    viewport.scrollTo(start);
    return rows;
  };
  // Rows 100 to 110 are on screen, and the median of their moves decides.
  expect(scrolledWith(keys.slice(50))).toBe(-50);
  const risen = (key: string) => [key, ...keys.filter((other) => other !== key)];
  expect(scrolledWith(risen('200'))).toBe(1);
  // The few rows on one side of it make room.
  expect(scrolledWith(risen('108'))).toBe(1);
  // Only 100 and 101 move down by one while eight rows stay, so the median is 0. With 108 it is
  // eight that move.
  expect(scrolledWith(risen('102'))).toBe(0);
  // What is deleted on screen leaves a gap that those below it close.
  expect(scrolledWith(keys.filter((key) => key !== '101'))).toBe(0);
});

test('who sees the first row sees what comes above it, unless rows had been let go there', () => {
  const { viewport, scroller } = show(72);
  viewport.show(['a', 'b', 'c']);
  viewport.show(['new', 'a', 'b', 'c']);
  expect(scroller.scrollTop).toBe(0);
  viewport.show(['0', '1', 'new', 'a', 'b', 'c'], { hold: true });
  expect(scroller.scrollTop).toBe(2 * 72);
});

test('counts the rows that are known and not shown yet to what can be scrolled', () => {
  const { viewport } = show(72);
  const keys = Array.from({ length: 350 }, (_, i) => `${i}`);
  viewport.show(keys.slice(0, 300));
  // This is the very end: 138 + 300 * 72 - 720.
  viewport.scrollTo(headHeight + 290 * 72);
  expect(viewport.roomIn(keys.slice(0, 300)).below).toBe(0);
  // The next page is there, and the first one has been let go for it.
  expect(viewport.roomIn(keys.slice(50))).toEqual({ above: 240 * 72, below: 50 * 72 });
  expect(viewport.roomIn(['other']).below).toBe(Infinity);
});
