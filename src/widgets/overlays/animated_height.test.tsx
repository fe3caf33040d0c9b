import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { MotionReduceScope } from '../../motion/motion_scope';
import { stopTime } from '../../motion/test_time';
import { AnimatedHeight } from './animated_height';

test('a box grows with its content, and has grown at once when motion becomes reduced', async () => {
  await stopTime();
  const box = (height: number, reduce: boolean) => (
    <MotionReduceScope reduce={reduce}>
      <AnimatedHeight className="box">
        <div style={{ height }} />
      </AnimatedHeight>
    </MotionReduceScope>
  );
  const screen = await render(box(20, false));
  const element = screen.container.querySelector('.box') as HTMLElement;
  const growing = () => element.getAnimations();
  // It hears of its first height between two frames.
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame);
  await screen.rerender(box(400, false));
  await expect.poll(() => growing().length).toBe(1);
  await screen.rerender(box(400, true));
  expect([growing().length, element.offsetHeight]).toEqual([0, 400]);
});
