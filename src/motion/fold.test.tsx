/*
 * Renders a FoldReveal in a real browser and reads its height and its input while the section
 * opens and closes. Time is stopped before each test and moved by hand, so a height can be read
 * half-way without racing the transition.
 */
import './motion_tokens.css';
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { FoldReveal } from './fold';
import { playOut, standAt, stopTime } from './test_time';

beforeEach(stopTime);

const section = (open: boolean, drop = false) => (
  <div data-testid="around">
    <FoldReveal open={open} dropWhenClosed={drop}>
      <div style={{ height: 100 }}>
        <input aria-label="名称" />
      </div>
    </FoldReveal>
  </div>
);

test('turns round half-way from the height on screen', async () => {
  const screen = await render(section(false));
  const around = screen.getByTestId('around').element();
  const height = () => around.getBoundingClientRect().height;
  expect(height()).toBe(0);

  await screen.rerender(section(true));
  standAt(around, 30);
  const half = height();
  expect(half).toBeGreaterThan(20);
  expect(half).toBeLessThan(80);

  await screen.rerender(section(false));
  // At the first moment of closing, the height has to match the half-open one to within half a
  // pixel; a turn that started from the full 100 would jump here.
  standAt(around, 0);
  expect(height()).toBeCloseTo(half, 0);
  playOut();
  expect(height()).toBe(0);
});

test('closed, a section keeps what was typed but cannot be reached; or it is dropped', async () => {
  const screen = await render(section(true));
  const input = screen.getByLabelText('名称');
  await input.fill('甲');
  await screen.rerender(section(false));
  playOut();
  await expect.element(input).not.toBeVisible();
  await expect.poll(() => document.activeElement).toBe(document.body);
  // Focusing a hidden input does nothing, so the body stays active.
  (input.element() as HTMLElement).focus();
  expect(document.activeElement).toBe(document.body);
  await screen.rerender(section(true));
  // The input is uncontrolled, so its text survives only if the same element stayed mounted while
  // closed.
  await expect.element(input).toHaveValue('甲');

  await screen.rerender(section(false, true));
  playOut();
  await expect.poll(() => input.query()).toBeNull();
});

test('an open section is out of sight with the view that it is in', async () => {
  const screen = await render(<div style={{ visibility: 'hidden' }}>{section(true)}</div>);
  await expect.element(screen.getByLabelText('名称')).not.toBeVisible();
});
