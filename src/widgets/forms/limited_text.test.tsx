import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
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
