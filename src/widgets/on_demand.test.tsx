import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { OnDemand, ViewOnDemand } from './on_demand';

test('a view that cannot be loaded, or fails on screen, leaves the rest alone and can be tried again', async () => {
  const reported = vi.spyOn(window, 'reportError').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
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
