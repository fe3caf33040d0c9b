/*
 * Checks in a real browser that keyed children stay the same living elements when React reorders
 * them under `moveWhole`. One test follows running animations, the other the focus and the scroll
 * position. Both are about browsers with `moveBefore`; without it the helper leaves the parent
 * untouched.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { moveWhole } from './move_whole';

test('what moves in a row goes on when the rows change places', async () => {
  const list = (keys: readonly string[]) => (
    <>
      <style>{'@keyframes turn { to { rotate: 1turn } }'}</style>
      <div ref={moveWhole}>
        {keys.map((key) => (
          <p key={key} style={{ animation: 'turn 60s' }}>
            {key}
          </p>
        ))}
      </div>
    </>
  );
  const { container, rerender } = await render(list(['a', 'b', 'c']));
  const rows = () => [...container.querySelectorAll('p')];
  const before = new Map(rows().map((row) => [row.textContent, row.getAnimations()[0]]));
  // React leaves `c` in place and moves `a` and `b` behind it, so two of the animated rows really
  // move, around one that is new.
  await rerender(list(['c', 'a', 'new', 'b']));
  expect(rows().map((row) => row.textContent)).toEqual(['c', 'a', 'new', 'b']);
  for (const [key, animation] of before) {
    const row = rows().find(({ textContent }) => textContent === key);
    // Compared by identity: an animation that had started again would be another object.
    expect(row?.getAnimations()[0]).toBe(animation);
  }
});

test('the list does not scroll to a row that moves while it has the focus', async () => {
  const list = (keys: readonly string[]) => (
    <div data-testid="list" style={{ height: 100, overflow: 'auto' }}>
      <div ref={moveWhole}>
        {keys.map((key) => (
          <button key={key} type="button" style={{ display: 'block', height: 80 }}>
            {key}
          </button>
        ))}
      </div>
    </div>
  );
  const keys = Array.from({ length: 20 }, (_, i) => `${i}`);
  const screen = await render(list(keys));
  const scroller = screen.getByTestId('list').element();
  const row = screen.getByRole('button', { name: '4', exact: true }).element() as HTMLElement;
  row.focus();
  // Set after the focus, which may itself scroll. Row 4 lies at 320 to 400 pixels, far above the
  // visible part.
  scroller.scrollTop = 1200;
  // React keeps `12` where it is and moves rows 0 to 11 behind it, so the focused row 4 is among
  // those that move.
  await screen.rerender(list(['12', ...keys.filter((key) => key !== '12')]));
  expect([document.activeElement, scroller.scrollTop]).toEqual([row, 1200]);
});
