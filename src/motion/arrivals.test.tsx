/*
 * Tests how things arrive: fades that replay, rows that settle, skeletons that hold back, and a
 * number that changes its target. Those that look at animations stop time first, then count them
 * or move them to a chosen point. The number test runs in real time instead and polls what was
 * drawn.
 */
import './motion_tokens.css';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ArriveFade } from './arrive_fade';
import { PreserveTween } from './preserve_tween';
import { ArrivalGate, SettleIn, staggerOf } from './settle_in';
import { SkeletonSwap } from './skeleton';
import { playOut, standAt, stopTime } from './test_time';

/**
 * Counts the animations of the whole document, so 0 means that nothing at all is moving.
 */
const moving = () => document.getAnimations().length;

test('a fade plays again when its token changes, and only then', async () => {
  await stopTime();
  const view = (token: number) => (
    <ArriveFade arrive={false} token={token}>
      甲
    </ArriveFade>
  );
  const screen = await render(view(1));
  await screen.rerender(view(1));
  expect(moving()).toBe(0);
  await screen.rerender(view(2));
  expect(moving()).toBe(1);
});

// The wait does not grow in proportion to the index: 80 ms at index 2 of 3, but 100 at index 4 of
// 5. An index beyond the count waits 0.
test.each([
  [0, 5, 0],
  [2, 3, 80],
  [4, 5, 100],
  [3, 1, 0],
])('row %i of %i waits %i ms', (index, count, expected) => {
  expect(staggerOf({ index, count })).toBe(expected);
});

test('a row settles from 6 px below its place; one that was there stands still', async () => {
  await stopTime();
  const screen = await render(
    <>
      <SettleIn>新</SettleIn>
      <ArrivalGate arrival={undefined}>
        <p>旧</p>
      </ArrivalGate>
    </>,
  );
  const row = screen.getByText('新').element();
  const animations = document.getAnimations();
  // Compares targets rather than a number, so the new row may run several animations while the old
  // one may own none.
  expect(animations.every(({ effect }) => (effect as KeyframeEffect).target === row)).toBe(true);
  standAt(row, 0);
  expect(getComputedStyle(row).translate).toBe('0px 6px');
  playOut();
  expect(getComputedStyle(row).translate).toBe('none');
});

test('a short load shows no skeleton; after a long one the content fades in', async () => {
  await stopTime();
  const view = (loading: boolean) => (
    <SkeletonSwap loading={loading} skeleton="骨架">
      内容
    </SkeletonSwap>
  );
  const screen = await render(view(true));
  expect(screen.getByText('骨架').query()).toBeNull();
  await screen.rerender(view(false));
  // The load ended before the skeleton appeared, so the content stands there without a fade.
  // `expect.anything()` refuses null and so proves that it is present.
  expect([moving(), screen.getByText('内容').query()]).toEqual([0, expect.anything()]);

  await screen.rerender(view(true));
  // Retries until the skeleton's delay has passed; only after it was seen may the content fade in.
  await expect.element(screen.getByText('骨架')).toBeInTheDocument();
  await screen.rerender(view(false));
  expect(moving()).toBe(1);
});

test('a number that gets a new target goes on from where it is', async () => {
  const drawn: number[] = [];
  const ended = vi.fn();
  const view = (value: number) => (
    <PreserveTween value={value} duration={500} draw={(_, x) => drawn.push(x)} onEnd={ended} />
  );
  const screen = await render(view(0));
  await screen.rerender(view(100));
  // Waits until the number is well under way, so that the new target interrupts a run in progress.
  await expect.poll(() => drawn.at(-1)).toBeGreaterThan(10);
  await screen.rerender(view(0));
  // The highest value drawn marks the turn; from there on each value must be no higher than the
  // one before.
  const turn = drawn.indexOf(Math.max(...drawn));
  // One call for two targets: the interrupted run does not report an end.
  await expect.poll(() => ended.mock.calls.length).toBe(1);
  expect(drawn.at(-1)).toBe(0);
  const back = drawn.slice(turn);
  expect(back).toEqual(back.toSorted((a, b) => b - a));
});
