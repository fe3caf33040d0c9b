/*
 * Checks in a browser how ListFlip moves rows when their order changes, and how a RowCollapse
 * turns back half-way. Rows are 40 pixels high, so places follow from the index, and time stands
 * still until a test moves it. Reordering again while a glide is under way is what most of these
 * cases are about.
 */
import '../motion_tokens.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { standAt, stopTime } from '../test_time';
import { ListFlip } from './list_flip';
import { RowCollapse } from './row_collapse';

beforeEach(stopTime);

const list = (order: string) => (
  <ListFlip order={[...order]}>
    {[...order].map((key) => (
      <div key={key} data-row={key} style={{ height: 40 }}>
        {key}
      </div>
    ))}
  </ListFlip>
);
const row = (key: string) => document.querySelector(`[data-row="${key}"]`) as HTMLElement;
const top = (key: string) => Math.round(row(key).getBoundingClientRect().top);

test('rows glide from where they are drawn, also out of the middle of a glide', async () => {
  const screen = await render(list('ABCD'));
  const start = top('A');
  await screen.rerender(list('DABC'));
  standAt(document.body, 0);
  // D already lies first in the layout but is drawn 3 × 40 = 120 pixels further down, where it
  // was; A and B are likewise still drawn at their old places.
  expect([top('D'), top('A'), top('B')]).toEqual([start + 120, start, start + 40]);

  standAt(document.body, 20);
  const half = top('D');
  expect(half).toBeLessThan(start + 110);
  expect(half).toBeGreaterThan(start + 10);
  await screen.rerender(list('ADBC'));
  standAt(document.body, 0);
  // D now belongs one row lower, so its glide is replaced by one that starts from where it was
  // drawn. Both tops are rounded, hence the one pixel of leeway.
  expect(Math.abs(top('D') - half)).toBeLessThanOrEqual(1);
});

test('a change further down does not hold up the rows that glide', async () => {
  const screen = await render(list('ABCD'));
  await screen.rerender(list('BACD'));
  standAt(document.body, 100);
  const way = top('A');
  await screen.rerender(list('BADC'));
  standAt(document.body, 100);
  // Swapping C and D leaves A's offset in the list unchanged, so its glide runs on untouched; a
  // restarted one would stand elsewhere after the same time.
  expect(top('A')).toBe(way);
});

test('a row that rises stays above those that make room, also when another one overtakes it', async () => {
  const screen = await render(list('ABCDE'));
  await screen.rerender(list('EABCD'));
  standAt(document.body, 20);
  await screen.rerender(list('DEABC'));
  standAt(document.body, 20);
  const height = (key: string) => Number(getComputedStyle(row(key)).zIndex);
  // E rose four places and keeps height 4 although the second change moves it by only one; A, B
  // and C have height 1. D is left out because it rises four places too and so is level with E.
  for (const key of 'ABC') expect(height('E')).toBeGreaterThan(height(key));
});

test('a row from far away fades in; a new one is left alone', async () => {
  const screen = await render(list('ABCDEFGH'));
  await screen.rerender(list('HXABCDEFG'));
  standAt(document.body, 0);
  // H goes from index 7 to 0, which reaches the distance from which rows fade instead of glide. X
  // has no old index and gets no animation, while A moves two places and glides at full opacity.
  expect(getComputedStyle(row('H')).opacity).toBe('0');
  expect(row('X').getAnimations()).toEqual([]);
  expect(getComputedStyle(row('A')).opacity).toBe('1');
});

test('a row that is kept after all grows back from its height, and is not reported gone', async () => {
  const gone = vi.fn();
  const view = (leaving: boolean) => (
    <RowCollapse leaving={leaving} onGone={gone}>
      <div style={{ height: 100 }}>行</div>
    </RowCollapse>
  );
  const screen = await render(view(false));
  const around = screen.container.firstElementChild as HTMLElement;
  const height = () => around.getBoundingClientRect().height;
  expect(height()).toBe(100);
  await screen.rerender(view(true));
  standAt(around, 30);
  const half = height();
  expect(half).toBeGreaterThan(10);
  expect(half).toBeLessThan(90);
  await screen.rerender(view(false));
  standAt(around, 0);
  expect(height()).toBeCloseTo(half, 0);
  standAt(around, 1000);
  expect(height()).toBe(100);
  expect(gone).not.toHaveBeenCalled();
});
