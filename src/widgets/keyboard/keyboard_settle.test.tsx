/*
 * Checks both ways in which waiting for the keyboard ends: it goes after the field loses focus, or
 * the longest wait runs out.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../core/notifier';
import * as KeyboardSettle from './keyboard_settle';

test('an anchor is measured where it rests once the keyboard has gone', async () => {
  const metrics = new ValueNotifier({ keyboard: 300 });
  const screen = await render(
    <div>
      <input aria-label="写消息" />
      <button type="button">附件</button>
    </div>,
  );
  const input = screen.getByLabelText('写消息').element() as HTMLInputElement;
  const button = screen.getByRole('button').element() as HTMLElement;
  // Only a focused field can be blurred, and the blur is what sends this keyboard away.
  input.focus();
  input.addEventListener('blur', () => {
    // The button moves together with the keyboard's end, so an anchor measured too early would
    // lack the 50 px.
    setTimeout(() => {
      metrics.value = { keyboard: 0 };
      button.style.marginLeft = '50px';
    }, 100);
  });
  const before = button.getBoundingClientRect();
  const anchor = await KeyboardSettle.anchorOf(button, metrics);
  expect(anchor?.left).toBe(before.left + 50);
});

test('a keyboard that never goes is not waited for without end', async () => {
  const start = performance.now();
  // Never attached, so there is no anchor, yet the full 600 ms are waited first.
  const gone = document.createElement('div');
  expect(await KeyboardSettle.anchorOf(gone, new ValueNotifier({ keyboard: 300 }))).toBeUndefined();
  expect(performance.now() - start).toBeGreaterThanOrEqual(600);
});
