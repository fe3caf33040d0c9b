import { useState } from 'react';
import { beforeAll, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { caretInField } from './caret_in_field';
import { growFields } from './growing_fields';

beforeAll(async () => {
  Object.assign(AbortSignal, { any: undefined });
  await vi.importActual('./older_browsers');
  growFields();
});

test('a signal of several ends with the first of them, and for its reason', () => {
  const [one, other] = [new AbortController(), new AbortController()];
  const any = AbortSignal.any([one.signal, other.signal]);
  expect(any.aborted).toBe(false);
  other.abort('left');
  one.abort('late');
  expect(any.reason).toBe('left');
  expect(AbortSignal.any([new AbortController().signal, one.signal]).reason).toBe('late');
});

test('a text field is as high as its text, and the page around it stays where it is', async () => {
  const screen = await render(<Page />);
  const field = screen.getByRole('textbox').element() as HTMLTextAreaElement;
  const page = screen.getByTestId('page').element();
  expect(field.offsetHeight).toBe(20 + 2 * 20);
  await userEvent.type(field, '{Enter}三{Enter}四');
  expect(field.offsetHeight).toBe(20 + 4 * 20);
  page.scrollTop = page.scrollHeight;
  const end = page.scrollTop;
  field.setRangeText('。');
  expect(page.scrollTop).toBe(end);
  await userEvent.click(screen.getByRole('button'));
  expect(field.offsetHeight).toBe(20 + 20);
  // Each character on a line of its own.
  field.value = '一二三';
  field.style.width = '20px';
  await expect.poll(() => field.offsetHeight).toBe(20 + 3 * 20);
});

test('what an input method writes on a new line comes into sight', async () => {
  const screen = await render(<Page />);
  const field = screen.getByRole('textbox').element() as HTMLTextAreaElement;
  const page = screen.getByTestId('page').element();
  field.focus();
  field.setSelectionRange(3, 3);
  await cdp().send('Input.insertText', { text: '\n三\n四\n五' });
  const lowerEdge = field.getBoundingClientRect().bottom - 10;
  expect(lowerEdge).toBeLessThanOrEqual(page.getBoundingClientRect().bottom);
});

test.skipIf(!document.caretPositionFromPoint)(
  'a point in a field leads to the place in its text that newer browsers tell',
  async () => {
    const font = '20px / 24px sans-serif';
    const screen = await render(
      <>
        <textarea
          defaultValue={`一行很长的字，在这么窄的地方放不下\n\n${'so it breaks\n'.repeat(9)}`}
          style={{ font, display: 'block', width: 160, height: 120, padding: '7px 11px' }}
        />
        <input defaultValue="只有一行，也比它的地方长得多" style={{ font, width: 160 }} />
      </>,
    );
    for (const field of screen.getByRole('textbox').elements()) {
      for (const scrolled of [0, 50, 9999]) {
        field.scrollTo(scrolled, scrolled);
        const { left, top, width, height } = field.getBoundingClientRect();
        for (const [right, down] of [
          [0.1, 0.2],
          [0.5, 0.5],
          [0.8, 0.7],
          [0.3, 0.95],
        ] as const) {
          const point = [left + width * right, top + height * down] as const;
          const told = document.caretPositionFromPoint(...point);
          expect(caretInField(...point)).toEqual({ offsetNode: field, offset: told?.offset });
        }
      }
    }
  },
);

function Page() {
  const [text, setText] = useState('一\n二');
  return (
    <div data-testid="page" style={{ height: 60, overflow: 'auto' }}>
      <textarea
        value={text}
        onChange={({ target }) => setText(target.value)}
        style={{
          display: 'block',
          boxSizing: 'border-box',
          padding: '10px 0',
          border: 0,
          // The browser brings the cursor into sight. At this size it is as high as its line, whatever the font.
          font: '20px / 20px sans-serif',
        }}
      />
      <button type="button" onClick={() => setText('')}>
        发送
      </button>
    </div>
  );
}
