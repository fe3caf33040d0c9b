import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { followTranslation } from './follow_translation';

function Unread({ count }: { count: number }) {
  return (
    <p>
      {count > 0 && count}
      {' 条未读'}
    </p>
  );
}

/** As browsers do it. */
function translate(parent: Element): void {
  for (const text of [...parent.childNodes].filter((node) => node instanceof Text)) {
    const font = document.createElement('font');
    font.append(`[${text.data}]`);
    text.replaceWith(font);
  }
}

test('a translated number that changes and goes takes nothing with it, and does not come back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const screen = await render(<Unread count={3} />);
  followTranslation(screen.container);
  const row = screen.container.querySelector('p') ?? expect.unreachable();
  translate(row);
  for (const count of [4, 0]) {
    await screen.rerender(<Unread count={count} />);
    translate(row);
  }
  // It looks once more, whether what was translated is the latest.
  vi.runAllTimers();
  vi.useRealTimers();
  expect(row.textContent).toMatch(/^\[? 条未读\]?$/);
});
