/*
 * These tests read the running animations of the loaders from the browser itself: their number
 * tells what moves, and a start time of 0 tells that they share one clock. Rerendering the same
 * tree with other flags shows what survives a late mount, reduced motion and being covered.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { MotionReduceScope } from '../../motion/motion_scope';
import { KelvoBreatheDot } from './breathe_dot';
import { KelvoSpinLoader } from './spin_loader';
import { KelvoThinkWave } from './think_wave';

/**
 * With `subtree`, the animations of the beads inside a loader count too, not just those of its
 * outer element.
 */
const playing = (element: Element) => element.getAnimations({ subtree: true });

test('waves that appear at different moments move in step, also after reduced motion', async () => {
  const view = (second: boolean, reduce = false) => (
    <MotionReduceScope reduce={reduce}>
      <div data-testid="first">
        <KelvoThinkWave />
      </div>
      <div data-testid="second">{second && <KelvoThinkWave />}</div>
    </MotionReduceScope>
  );
  const screen = await render(view(false));
  const starts = (id: string) =>
    playing(screen.getByTestId(id).element()).map((animation) => animation.startTime);
  // Without this pause both waves could start in the same frame and agree by chance.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await screen.rerender(view(true));
  // One start time for each of the three beads.
  const inStep = [0, 0, 0];
  await expect.poll(() => [starts('first'), starts('second')]).toEqual([inStep, inStep]);

  await screen.rerender(view(true, true));
  expect(starts('first')).toEqual([]);
  // The loaders have the motion setting as their key, so this mounts new elements and `keepInStep`
  // is called for them again.
  await screen.rerender(view(true));
  await expect.poll(() => [starts('first'), starts('second')]).toEqual([inStep, inStep]);
});

test('what nobody sees stands still, and moves in step when it is back', async () => {
  const view = (isCovered: boolean) => (
    <div data-muted={isCovered || undefined}>
      <KelvoThinkWave />
      <KelvoBreatheDot size={8} />
      <KelvoSpinLoader size={20} />
    </div>
  );
  const screen = await render(view(true));
  const starts = () => playing(screen.container).map(({ startTime }) => startTime);
  expect(starts()).toEqual([]);
  await screen.rerender(view(false));
  // Three beads and the dot come first in document order. The fifth animation is the spinner's,
  // which does not use `keepInStep`, so only its presence is checked.
  await expect.poll(() => starts().slice(0, 4)).toEqual([0, 0, 0, 0]);
  expect(starts()).toHaveLength(5);
});

test('under reduced motion a spinner turns on unless it is told to stand still', async () => {
  const screen = await render(
    <MotionReduceScope reduce>
      <KelvoSpinLoader size={20} />
      <KelvoSpinLoader size={20} stillOnReduce />
      <KelvoBreatheDot size={8} />
    </MotionReduceScope>,
  );
  // In the order of the children: the plain spinner, the one told to stand still, the dot.
  expect([...screen.container.children].map((view) => playing(view).length)).toEqual([1, 0, 0]);
});
