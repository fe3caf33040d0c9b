import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from './notifier';
import { useOwned } from './use_owned';
import { useUnhurried } from './use_unhurried';
import { useValue } from './use_value';

test('what a view owns outlives effects that run again, and goes with the view', async () => {
  const dispose = vi.fn();
  function View() {
    useOwned(() => ({ dispose }));
    return null;
  }
  // Runs every effect twice.
  const screen = await render(
    <StrictMode>
      <View />
    </StrictMode>,
  );
  expect(dispose).not.toHaveBeenCalled();
  await screen.unmount();
  expect(dispose).toHaveBeenCalledOnce();
});

test('of a view that React begins anew, only what it owns in the end stays', async () => {
  const urgent = new ValueNotifier(0);
  const isOpen = new ValueNotifier(false);
  const owned = new Set<object>();
  let made = 0;
  function View() {
    useOwned(() => {
      made++;
      const one = { dispose: () => owned.delete(one) };
      owned.add(one);
      return one;
    });
    return <Slow />;
  }
  /** While it is made, something urgent comes twice. */
  function Slow() {
    const end = performance.now() + 50;
    while (performance.now() < end);
    if (made < 3) queueMicrotask(() => urgent.value++);
    return <i>there</i>;
  }
  const Urgent = () => useValue(urgent);
  const Page = () => useUnhurried(useValue(isOpen)) && <View />;
  const screen = await render(
    <>
      <Urgent />
      <Page />
    </>,
  );
  isOpen.value = true;
  await expect.element(screen.getByText('there')).toBeVisible();
  expect(made).toBe(3);
  const left = async () => {
    await cdp().send('HeapProfiler.collectGarbage');
    return owned.size;
  };
  await expect.poll(left).toBe(1);
  await screen.unmount();
  expect(owned.size).toBe(0);
});
