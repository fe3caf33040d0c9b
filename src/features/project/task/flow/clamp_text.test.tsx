/*
 * Renders the clamped text in a real browser, because the cut depends on measured heights.
 * Rerendering the same component shows that the opened state outlasts a change of text.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ProjectTaskClampText } from './clamp_text';

const lines = (count: number) => Array.from({ length: count }, (_, i) => `第 ${i} 行`).join('\n');
const box = (text: string) => (
  <div style={{ '--gap': '8px', width: 300, fontSize: 15, lineHeight: '20px' } as object}>
    <ProjectTaskClampText text={text} clamp />
  </div>
);

test('a text is cut only when it is long, and stays open once it is', async () => {
  const screen = await render(box(lines(3)));
  const height = () => screen.container.querySelector('p')?.clientHeight;
  const open = screen.getByRole('button', { name: '展开' });
  await expect.element(open).not.toBeInTheDocument();
  await screen.rerender(box(lines(5)));
  await expect.element(open).toBeVisible();
  // Three lines of 20 pixels show out of five.
  expect(height()).toBe(60);

  // The end of the text above the small link belongs to it.
  const { left, top } = open.element().getBoundingClientRect();
  // Seven pixels above its top edge the button still takes the tap.
  expect(document.elementFromPoint(left + 5, top - 7)).toBe(open.element());
  await open.click();
  expect(height()).toBe(100);
  await screen.rerender(box(lines(6)));
  // The sixth line shows at once, without another click.
  expect(height()).toBe(120);
  await expect.element(screen.getByRole('button', { name: '收起' })).toBeVisible();
});
