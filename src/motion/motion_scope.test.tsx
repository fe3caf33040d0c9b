/*
 * Checks in the browser that muted views keep no animation, counted over the whole document. One
 * test mutes through nested scopes, the other through the `data-muted` attribute alone.
 */
import './motion_tokens.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ArriveFade } from './arrive_fade';
import { ExitOut } from './exit_out';
import { MotionMuteScope, useMuted } from './motion_scope';
import { stopTime } from './test_time';

beforeEach(stopTime);

test('what moves stops when its page is covered, and nothing renders for that', async () => {
  const rendered = vi.fn();
  function Row() {
    rendered(useMuted().value);
    return <ArriveFade>甲</ArriveFade>;
  }
  // One element for both renders, so React skips `Row` unless a context value it reads changes.
  const row = <Row />;
  const view = (outer: boolean, inner: boolean) => (
    <MotionMuteScope mute={outer}>
      <MotionMuteScope mute={inner}>{row}</MotionMuteScope>
    </MotionMuteScope>
  );
  const screen = await render(view(false, false));
  expect(document.getAnimations()).toHaveLength(1);
  // The inner scope works out `true || false` and sets it on the notifier it already gave out, so
  // `Row` is still called just once, with false.
  await screen.rerender(view(true, false));
  expect(document.getAnimations()).toHaveLength(0);
  expect(rendered.mock.calls).toEqual([[false]]);
});

test('nothing waits for an exit that nobody sees', async () => {
  const onGone = vi.fn();
  const view = (leaving: boolean) => (
    <div data-muted>
      <ExitOut leaving={leaving} onGone={onGone}>
        甲
      </ExitOut>
    </div>
  );
  const screen = await render(view(false));
  await screen.rerender(view(true));
  expect(document.getAnimations()).toHaveLength(0);
  await vi.waitFor(() => expect(onGone).toHaveBeenCalledOnce());
});
