import { useState } from 'react';
import { expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { firstCharacters } from '../../core/first_characters';
import { limitedText } from './limited_text';

function Remark({ start }: { start: string }) {
  const [text, setText] = useState(start);
  return (
    <input
      aria-label="备注"
      value={text}
      {...limitedText((all) => firstCharacters(all, 5), setText)}
    />
  );
}

test.each([
  ['一二三四五', 0, '新', '一二三四五', 0],
  ['一二三四五', 5, '新', '一二三四五', 5],
  ['一二三四', 1, '新旧', '一新二三四', 2],
  ['一二三四五六七', 7, '{Backspace}', '一二三四五六', 6],
  ['一二三四五六七', 7, '新旧', '一二三四五六七', 7],
  ['一二三四五六七', 1, '新', '一二三四五六七', 1],
])('of "%s", with the cursor at %i, %s leaves "%s"', async (start, at, keys, text, cursor) => {
  const screen = await render(<Remark start={start} />);
  const field = screen.getByLabelText('备注').element() as HTMLInputElement;
  field.focus();
  field.setSelectionRange(at, at);
  await userEvent.keyboard(keys);
  await expect.poll(() => [field.value, field.selectionStart]).toEqual([text, cursor]);
});

test('in a text that is already too long, an input method writes no more than it replaces', async () => {
  const screen = await render(<Remark start="一二三四五六七" />);
  const field = screen.getByLabelText('备注').element() as HTMLInputElement;
  const compose = async (from: number, to: number, text: string) => {
    field.focus();
    field.setSelectionRange(from, to);
    const marked = { text: 'xin', selectionStart: 3, selectionEnd: 3 };
    await cdp().send('Input.imeSetComposition', marked);
    await expect.poll(() => field.value).toContain('xin');
    await cdp().send('Input.insertText', { text });
  };
  await compose(2, 2, '新');
  await expect.poll(() => field.value).toBe('一二三四五六七');
  await compose(2, 4, '新的词');
  await expect.poll(() => field.value).toBe('一二新的五六七');
});

test('what is dropped into a text is refused itself, not what stood before it', async () => {
  const screen = await render(<Remark start="一二三四" />);
  const field = screen.getByLabelText('备注').element() as HTMLInputElement;
  field.focus();
  // Browsers select what was dropped.
  field.setRangeText('新旧', 1, 1, 'select');
  field.dispatchEvent(new InputEvent('input', { inputType: 'insertFromDrop', bubbles: true }));
  await expect.poll(() => field.value).toBe('一新二三四');
});

test('what was written is undone and done again with what was refused of it', async () => {
  const screen = await render(<Remark start="一二三" />);
  const field = screen.getByLabelText('备注').element() as HTMLInputElement;
  const undo = () => userEvent.keyboard('{Control>}z{/Control}');
  field.focus();
  field.setSelectionRange(1, 1);
  await cdp().send('Input.insertText', { text: '四五六' });
  await expect.poll(() => field.value).toBe('一四五二三');
  await undo();
  await expect.poll(() => field.value).toBe('一二三');
  await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}');
  await expect.poll(() => field.value).toBe('一四五二三');

  await undo();
  await userEvent.keyboard('abbbc');
  await expect.poll(() => field.value).toBe('一ab二三');
  await undo();
  await undo();
  await expect.poll(() => field.value).toBe('一二三');
});
