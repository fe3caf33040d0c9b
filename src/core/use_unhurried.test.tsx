import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from './notifier';
import { useUnhurried } from './use_unhurried';
import { useValue } from './use_value';

const work = (ms: number) => {
  const end = performance.now() + ms;
  while (performance.now() < end);
};

test('a large view is made between urgent changes, and comes though they never end', async () => {
  const urgent = new ValueNotifier(0);
  const size = new ValueNotifier(0);
  const Urgent = () => useValue(urgent);
  const Part = () => {
    work(4);
    return <i />;
  };
  const Large = () =>
    // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
    Array.from({ length: useUnhurried(useValue(size)) }, (_, i) => <Part key={i} />);
  const screen = await render(
    <>
      <Urgent />
      <Large />
    </>,
  );
  size.value = 50;
  const changes = setInterval(() => {
    urgent.value += 1;
  }, 20);
  const shown = () => screen.container.querySelectorAll('i').length;
  await expect.poll(shown).toBe(50);
  clearInterval(changes);
  expect(urgent.value).toBeGreaterThan(5);
});
