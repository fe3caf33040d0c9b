import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { useOwned } from './use_owned';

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
