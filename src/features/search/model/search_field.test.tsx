/*
 * Types into a real input in the browser and checks what the field, the query and the scope hold
 * afterwards. Each test starts inside chat 'c1', so the input begins with the mark. The search
 * calls never settle, which keeps results out of the picture. Plain keys, a deletion without a key
 * and a composition sent through the browser's debugging protocol take different paths through
 * SearchField.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ChatSearch } from './chat_search';
import { scopeMark } from './scope_mark';
import { SearchField } from './search_field';

let search: ChatSearch;
let input: HTMLInputElement;

beforeEach(async () => {
  const never = () => new Promise<never>(() => {});
  search = new ChatSearch({
    calls: { globalSearch: vi.fn(never), searchChannelMessages: vi.fn(never) },
    memberId: () => 'me',
    scopeChannelId: 'c1',
  });
  const field = new SearchField(search);
  // Attaching also focuses the input, so the tests can type without a click.
  const screen = await render(<input aria-label="搜索" ref={field.attach} />);
  input = screen.getByRole('textbox').element() as HTMLInputElement;
});

test('the text comes behind the mark, wherever it is typed', async () => {
  expect(document.activeElement).toBe(input);
  await userEvent.keyboard('周报');
  input.setSelectionRange(0, 0);
  // The browser reports a moved selection a little later, hence the poll.
  await expect.poll(() => input.selectionStart).toBe(1);
  // Selects the mark too, so 'b' replaces it. Mending puts it back and moves the caret from 1 to
  // 2.
  input.select();
  await userEvent.keyboard('b');
  expect(input.value).toBe(`${scopeMark}b`);
  expect(input.selectionStart).toBe(2);
  expect([search.query.value, search.scope.value]).toEqual(['b', 'c1']);
});

test('one backspace too many leaves the chat, by a real key and by one on the screen', async () => {
  // The query is still 'b' at the key press, so this Backspace deletes the letter and leaves just
  // the mark.
  await userEvent.keyboard('b{Backspace}');
  expect(search.scope.value).toBe('c1');
  // What an on-screen keyboard does: it deletes, and tells of no key.
  document.execCommand('delete');
  expect(search.scope.value).toBeUndefined();
  expect(input.value).toBe('');
  // With the chat left there is no mark, and the second Backspace meets an empty field.
  await userEvent.keyboard('c{Backspace}{Backspace}');
  expect([input.value, search.query.value]).toEqual(['', '']);
});

test('an input method is left alone until it is done, even where the mark was', async () => {
  input.select();
  const compose = (text: string) =>
    cdp().send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  await compose('zhou');
  expect(input.value).toBe('zhou');
  expect(search.query.value).toBe('zhou');
  // The field is empty now, which would otherwise mean leaving the chat, but the event belongs to
  // a composition.
  await compose('');
  expect(search.scope.value).toBe('c1');
  await compose('zhoubao');
  await cdp().send('Input.insertText', { text: '周报' });
  await expect.poll(() => input.value).toBe(`${scopeMark}周报`);
  expect([search.query.value, search.scope.value]).toEqual(['周报', 'c1']);
});
