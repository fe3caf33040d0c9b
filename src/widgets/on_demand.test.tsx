import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import * as MotionRoutes from '../motion/pages/motion_routes';
import { GroupedViewOnDemand, OnDemand, ViewOnDemand } from './on_demand';
import { showOverlayApp } from './overlays/overlay_test_app';

test('a view that cannot be loaded, or fails on screen, leaves the rest alone and can be tried again', async () => {
  const reported = vi.spyOn(window, 'reportError').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let trouble: 'network' | 'view' | undefined = 'network';
  function Chat({ name }: { name: string }) {
    if (trouble === 'view') throw new Error('a message without a sender');
    return <p>与{name}的会话</p>;
  }
  const view = new ViewOnDemand<{ name: string }>(async () => {
    if (trouble === 'network') throw new TypeError('Failed to fetch');
    return Chat;
  });
  const screen = await render(
    <main>
      <h1>启屿</h1>
      <OnDemand of={view} props={{ name: '周宁' }} />
    </main>,
  );
  const retry = screen.getByRole('button', { name: '重试' });
  await expect.element(retry).toBeVisible();
  trouble = 'view';
  await retry.click();
  await expect.poll(() => reported.mock.calls.length).toBe(1);
  await expect.element(screen.getByRole('heading')).toBeVisible();
  trouble = undefined;
  await retry.click();
  await expect.element(screen.getByText('与周宁的会话')).toBeVisible();
});

test('a view tries again when the network is back, also if that was while its last try was on', async () => {
  const tries: ((error?: Error) => void)[] = [];
  const view = new ViewOnDemand<object>(async () => {
    await new Promise<void>((resolve, reject) => {
      tries.push((error) => (error ? reject(error) : resolve()));
    });
    return () => <p>会话</p>;
  });
  const lost = new TypeError('Failed to fetch');
  const screen = await render(<OnDemand of={view} props={{}} />);
  window.dispatchEvent(new Event('online'));
  tries[0]?.(lost);
  await expect.poll(() => tries.length).toBe(2);

  tries[1]?.(lost);
  await expect.element(screen.getByRole('button', { name: '重试' })).toBeVisible();
  expect(tries.length).toBe(2);
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => tries.length).toBe(3);
  tries[2]?.();
  await expect.element(screen.getByText('会话')).toBeVisible();
});

test('a page behind cards has its colour before its code is there, and while it fades in', async () => {
  let load = (_: () => ReactNode) => {};
  const view = new GroupedViewOnDemand<object>(
    () =>
      new Promise((resolve) => {
        load = resolve;
      }),
  );
  const { screen, stack } = await showOverlayApp(<p>会话</p>);
  stack.open(MotionRoutes.push(() => <OnDemand of={view} props={{}} />));
  const back = screen.getByRole('button', { name: '返回' });
  await expect.element(back).toBeInTheDocument();
  const grounds = (element: Element | null): string[] =>
    element ? [getComputedStyle(element).backgroundColor, ...grounds(element.parentElement)] : [];
  const grey = 'rgb(242, 242, 247)';
  const firstOf = (element: Element) =>
    grounds(element).find((colour) => colour !== 'rgba(0, 0, 0, 0)');
  expect(firstOf(back.element())).toBe(grey);
  load(() => <h1>我的 Agent</h1>);
  const heading = screen.getByRole('heading');
  await expect.element(heading).toBeInTheDocument();
  expect(firstOf(heading.element())).toBe(grey);
});

test('a page that waits for its code, or for a part of it, can be left once', async () => {
  const never = new ViewOnDemand<object>(() => new Promise(() => {}));
  const page = new ViewOnDemand<object>(async () => () => (
    <>
      <h1>项目</h1>
      <OnDemand of={never} props={{}} />
    </>
  ));
  const { screen, stack } = await showOverlayApp(<OnDemand of={never} props={{}} />);
  const back = screen.getByRole('button', { name: '返回' });
  const waiting = stack.open(MotionRoutes.push(() => <OnDemand of={never} props={{}} />));
  await back.click();
  await waiting.gone;
  stack.open(MotionRoutes.push(() => <OnDemand of={page} props={{}} />));
  await expect.element(screen.getByRole('heading', { name: '项目' })).toBeVisible();
  await expect.poll(() => screen.container.querySelectorAll('svg').length).toBe(2);
  expect(back.query()).toBeNull();
});
