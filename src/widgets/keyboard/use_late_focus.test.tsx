import { useRef } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useLateFocus } from './use_late_focus';

function Page({ way }: { way: number }) {
  const name = useRef<HTMLInputElement>(null);
  useLateFocus(name, [way, way]);
  return (
    <>
      <input ref={name} aria-label="名称" />
      <textarea aria-label="说明" />
    </>
  );
}

test('what is typed before the page stands is in its field', async () => {
  const screen = await render(<Page way={60_000} />);
  await userEvent.keyboard('Launch');
  await expect.element(screen.getByLabelText('名称')).toHaveValue('Launch');
});

test('who writes elsewhere by then goes on there', async () => {
  const screen = await render(<Page way={100} />);
  const other = screen.getByLabelText('说明');
  await other.click();
  await new Promise((resolve) => setTimeout(resolve, 150));
  await expect.element(other).toHaveFocus();
});
