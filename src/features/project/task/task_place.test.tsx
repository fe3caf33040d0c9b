import '../../../motion/motion_tokens.css';
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { playOut, standAt, stopTime } from '../../../motion/test_time';
import { TaskPlace } from './task_place';

beforeEach(stopTime);

const place = (text: string | undefined) => (
  <TaskPlace shows={text === undefined ? undefined : { text }}>
    {(shown) => <div style={{ height: 100 }}>{shown.text}</div>}
  </TaskPlace>
);

test('a section closes with the last that it showed, and opens again if it comes back meanwhile', async () => {
  const screen = await render(place('甲'));
  const { container } = screen;
  const height = () => container.firstElementChild?.getBoundingClientRect().height ?? 0;
  expect(container.getAnimations({ subtree: true })).toEqual([]);
  await screen.rerender(place(undefined));
  standAt(container, 30);
  expect(container.textContent).toBe('甲');
  expect(height()).toBeGreaterThan(0);
  expect(height()).toBeLessThan(100);

  await screen.rerender(place('乙'));
  standAt(container, 1000);
  expect([container.textContent, height()]).toEqual(['乙', 100]);

  await screen.rerender(place(undefined));
  playOut();
  await expect.poll(() => container.textContent).toBe('');
});

test('what says the same does not fade in anew', async () => {
  const screen = await render(place('甲'));
  const fades = () => screen.container.getAnimations({ subtree: true }).length;
  await screen.rerender(place('甲'));
  expect(fades()).toBe(0);
  await screen.rerender(place('乙'));
  expect(fades()).toBe(1);
});
