/*
 * Tests what happens when content leaves: `ExitOut` reports once its exit is over, while
 * `ExitHold` and `MotionBadge` go on showing the last value until then. Time stands still in each
 * test, so animations are placed by `standAt` and finished by `playOut`. What follows the end of
 * an exit is polled, because it comes through a promise and a render.
 */
import './motion_tokens.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ExitHold, ExitOut } from './exit_out';
import { MotionBadge } from './motion_badge';
import { MotionReduceScope } from './motion_scope';
import { playOut, standAt, stopTime } from './test_time';

beforeEach(stopTime);

test('content that may stay after all comes back from where it is', async () => {
  const gone = vi.fn();
  const view = (leaving: boolean) => (
    <ExitOut leaving={leaving} shape="chip" onGone={gone}>
      <p>条</p>
    </ExitOut>
  );
  const screen = await render(view(false));
  // The parent of the paragraph is the element that `ExitOut` puts around its content, and the one
  // whose opacity changes.
  const content = screen.getByText('条').element().parentElement as HTMLElement;
  const opacity = () => Number(getComputedStyle(content).opacity);

  await screen.rerender(view(true));
  standAt(content, 20);
  const half = opacity();
  // The bounds are wide on purpose: the exit only has to be somewhere in the middle for the return
  // to mean anything.
  expect(half).toBeGreaterThan(0.1);
  expect(half).toBeLessThan(0.9);

  await screen.rerender(view(false));
  standAt(content, 0);
  // The way back has to begin at the opacity the exit had reached; a start from 0 or 1 would be
  // seen as a jump.
  expect(opacity()).toBeCloseTo(half, 1);
  playOut();
  expect(opacity()).toBe(1);
  // An exit that was called off must not report, or the owner would remove content that is still
  // wanted.
  expect(gone).not.toHaveBeenCalled();

  await screen.rerender(view(true));
  playOut();
  await expect.poll(() => gone.mock.calls.length).toBe(1);
});

test('what is built only to leave leaves too', async () => {
  const gone = vi.fn();
  await render(
    <ExitOut leaving onGone={gone}>
      条
    </ExitOut>,
  );
  // `leaving` is true from the first render, so there is no change from false to set off the exit;
  // it has to start all the same.
  expect(document.getAnimations().length).toBeGreaterThan(0);
  playOut();
  await expect.poll(() => gone.mock.calls.length).toBe(1);
});

test('the last value is shown until its exit ends', async () => {
  const view = (value: string | undefined) => (
    <ExitHold value={value}>{(value) => <p>{value}</p>}</ExitHold>
  );
  const screen = await render(view('甲'));
  // undefined is the sign to leave, yet the child function is still given '甲'.
  await screen.rerender(view(undefined));
  await expect.element(screen.getByText('甲')).toBeInTheDocument();
  playOut();
  await expect.poll(() => screen.getByText('甲').query()).toBeNull();
});

test('a badge leaves with its last number, at once under reduced motion', async () => {
  const view = (count: number, reduce = false) => (
    <MotionReduceScope reduce={reduce}>
      <MotionBadge count={count}>{(count) => <b>{count}</b>}</MotionBadge>
    </MotionReduceScope>
  );
  const screen = await render(view(5));
  // A badge that is there from the start does not animate; only a later change from 0 to 3 does.
  expect(document.getAnimations()).toEqual([]);
  // A count of 0 means gone, and the badge leaves showing 5 rather than 0.
  await screen.rerender(view(0));
  expect(document.getAnimations().length).toBeGreaterThan(0);
  await expect.element(screen.getByText('5')).toBeInTheDocument();
  playOut();
  await expect.poll(() => screen.getByText('5').query()).toBeNull();

  await screen.rerender(view(3));
  expect(document.getAnimations().length).toBeGreaterThan(0);
  // Ends the arrival first, so that the empty list below speaks for the exit alone.
  playOut();
  await screen.rerender(view(0, true));
  expect(document.getAnimations()).toEqual([]);
  // Even without an animation the removal comes slightly later, hence the poll.
  await expect.poll(() => screen.getByText('3').query()).toBeNull();
});
