/*
 * Each test mounts a small page whose field asks for the focus late, acts as the member would in
 * the meantime, and reads what came of it. The first two set the delay themselves through a prop;
 * the last opens a real overlay page and lets its driver tell when it stands.
 */
import { useRef } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { showOverlayApp } from '../overlays/overlay_test_app';
import { useLateFocus, useLateFocusAtEnd } from './use_late_focus';

/**
 * The same delay twice makes the result independent of the reduced motion setting of the machine.
 */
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
  // With a delay of a minute the timer plays no part: only the first key can bring the focus, and
  // it does so on keydown, before the letter is put in, so that even the "L" arrives.
  const screen = await render(<Page way={60_000} />);
  await userEvent.keyboard('Launch');
  await expect.element(screen.getByLabelText('名称')).toHaveValue('Launch');
});

test('who writes elsewhere by then goes on there', async () => {
  const screen = await render(<Page way={100} />);
  const other = screen.getByLabelText('说明');
  await other.click();
  // This outlasts the 100 ms of the page, so the timer has fired and found the other field in use.
  await new Promise((resolve) => setTimeout(resolve, 150));
  await expect.element(other).toHaveFocus();
});

function TextPage() {
  const field = useRef<HTMLTextAreaElement>(null);
  useLateFocusAtEnd(field);
  return <textarea ref={field} aria-label="正文" defaultValue="写过的" />;
}

// The text has three characters, so its end is 3; a tap after the first one has to leave the caret
// at 1.
test.each([
  ['the end of its text', undefined, 3],
  ['the place that was tapped before the page stands', 1, 1],
])('a text to go on with begins at %s', async (_, tapped, caret) => {
  const { screen, stack } = await showOverlayApp(<p>下面</p>);
  const page = stack.open(MotionRoutes.push(() => <TextPage />));
  const field = (await screen.getByLabelText('正文').findElement()) as HTMLTextAreaElement;
  if (tapped !== undefined) {
    field.focus();
    field.setSelectionRange(tapped, tapped);
  }
  // The hook acts on this status and not on a timer, so the focus can be read right after it.
  await expect.poll(() => page.driver.status).toBe('completed');
  expect(document.activeElement).toBe(field);
  expect(field.selectionStart).toBe(caret);
});
