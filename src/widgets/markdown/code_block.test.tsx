/*
 * Renders code blocks in a real browser and checks them by measured layout and selected text
 * rather than by markup.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../theme.css';
import { CodeBlock } from './code_block';

test('code stands and is copied line by line as it was written, also while it grows', async () => {
  const begun = 'let a = 1;\n\n\tif (a) {\n    let b';
  const screen = await render(<CodeBlock code={begun} language="js" />);
  // A line is 18 pixels high and the block has 16 more around them, so four lines measure 88 and
  // (88 - 16) / 18 gives 4.
  const lineCount = () => {
    const { clientHeight } = screen.container.querySelector('pre') as HTMLElement;
    return (clientHeight - 16) / 18;
  };
  expect(lineCount()).toBe(4);
  await expect.element(screen.getByText('if')).toHaveAttribute('class');

  // The colours know only the beginning of the fourth line.
  const code = `${begun} = '';\n\n  }\n`;
  await screen.rerender(<CodeBlock code={code} language="js" />);
  // The last line break opens no seventh line, because the split leaves no empty piece at the end.
  expect(lineCount()).toBe(6);
  getSelection()?.selectAllChildren(screen.container);
  expect(getSelection()?.toString().trimEnd()).toBe(code.trimEnd());
});

test('the end of a long line is as far from the edge as its beginning', async () => {
  const screen = await render(
    <div style={{ width: 200 }}>
      <CodeBlock code={`a\n${'x'.repeat(60)}\n`} language={undefined} />
    </div>,
  );
  const block = screen.container.querySelector('pre') as HTMLElement;
  // Further than the block can scroll, so the browser stops at the end.
  block.scrollLeft = 1000;
  const text = document.createRange();
  // With no language there are no colour spans, so span 1 is the second line.
  text.selectNodeContents(block.querySelectorAll('span')[1] as HTMLElement);
  const { right } = text.getBoundingClientRect();
  expect(Math.round(block.getBoundingClientRect().right - right)).toBe(10);
});
