/*
 * Renders a long question already open and checks that it has its open height at once, then that
 * closing it does not jump.
 */
import '../../../motion/motion_tokens.css';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { stopTime } from '../../../motion/test_time';
import { ProjectQuestion } from './project_question';

test('an open question stands there unfolded, and unfolds only when it is opened', async () => {
  await stopTime();
  // 240 characters in a box 200 wide need more than three lines, so the toggle is offered.
  const text = '哪一种颜色？'.repeat(40);
  const question = (open: boolean) => (
    <div style={{ width: 200 }}>
      <ProjectQuestion text={text} open={open} />
    </div>
  );
  const screen = await render(question(true));
  const window = screen.getByText(text).element().parentElement;
  expect(window?.offsetHeight).toBe(60);
  await expect.element(screen.getByText('展开全文')).toBeVisible();
  await screen.rerender(question(false));
  // Closing lowers the limit from three lines to one, yet with time stopped the height is still
  // the old one.
  expect(window?.offsetHeight).toBe(60);
});
