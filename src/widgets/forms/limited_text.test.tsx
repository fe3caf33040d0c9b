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
])('of "%s", with the cursor at %i, %s leaves "%s"', async (start, at, keys, text, cursor) => {
  const screen = await render(<Remark start={start} />);
  const field = screen.getByLabelText('备注').element() as HTMLInputElement;
  field.focus();
  field.setSelectionRange(at, at);
  await userEvent.keyboard(keys);
  await expect.poll(() => [field.value, field.selectionStart]).toEqual([text, cursor]);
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
