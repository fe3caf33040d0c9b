/*
 * Renders `Pressable` in a browser, sends it synthetic pointer events and reads the computed style
 * to tell whether a press shows. Such events bring no click with them, so a test that needs a tap
 * calls `click()` itself.
 */
import './motion_tokens.css';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { Pressable } from './pressable';

/**
 * `showPress` takes only a primary pointer with button 0, which is the default here. A native
 * `pointerleave` does not bubble, so neither does this one.
 */
const pointer = (type: string, target: EventTarget) =>
  target.dispatchEvent(
    new PointerEvent(type, { bubbles: type !== 'pointerleave', isPrimary: true, pointerId: 1 }),
  );

test('a press shows until the finger is lifted, leaves, or begins to scroll', async () => {
  const screen = await render(
    <Pressable kind="text" onClick={() => undefined}>
      重试
    </Pressable>,
  );
  const button = screen.getByRole('button', { name: '重试' }).element();
  const opacity = () => getComputedStyle(button).opacity;
  for (const end of ['pointerup', 'pointerleave', 'pointercancel']) {
    pointer('pointerdown', button);
    expect(opacity()).toBe('0.6');
    pointer(end, button);
    expect(opacity()).toBe('1');
  }
});

test('a short touch on a row in a list taps without a highlight', async () => {
  const tapped = vi.fn();
  const screen = await render(
    <Pressable kind="text" delayed onClick={tapped}>
      行
    </Pressable>,
  );
  const button = screen.getByRole('button').element() as HTMLElement;
  pointer('pointerdown', button);
  expect(getComputedStyle(button).opacity).toBe('1');
  pointer('pointerup', button);
  button.click();
  expect(tapped).toHaveBeenCalledOnce();
});

test('losing its action while pressed releases it', async () => {
  const screen = await render(
    <Pressable kind="send" onClick={() => undefined}>
      发送
    </Pressable>,
  );
  const button = screen.getByRole('button').element() as HTMLElement;
  pointer('pointerdown', button);
  await screen.rerender(<Pressable kind="send">发送</Pressable>);
  await expect.element(button).toBeDisabled();
  // The button is disabled by now, so the release relies on the capturing listener on the window.
  pointer('pointerup', button);
  await screen.rerender(
    <Pressable kind="send" onClick={() => undefined}>
      发送
    </Pressable>,
  );
  // Ends any running transition, so that the scale read next is the final one and not a step on
  // the way.
  for (const animation of button.getAnimations()) animation.finish();
  expect(getComputedStyle(button).scale).toBe('none');
});
