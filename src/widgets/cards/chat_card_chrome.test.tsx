/*
 * Checks the wording of the status pill, and that a swapped part of a card animates for a new key
 * but not for new content alone.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../theme.css';
import { stopTime } from '../../motion/test_time';
import { StatusPill } from './chat_card_status';
import { ChatCardSwap } from './chat_card_swap';

// A compact pill shortens the default wording, but a given `doneLabel` is kept. A queue badge of 0
// is still shown, whereas a blocked count of 0 blocks nothing; an unknown status reads as 待办.
test.each([
  [{ status: 'done' }, '已完成'],
  [{ status: 'done', compact: true }, '完成'],
  [{ status: 'done', doneLabel: '已回答', compact: true }, '已回答'],
  [{ status: 'in_progress', waiting: true }, '?待输入'],
  [{ status: 'queued', queueBadge: 0 }, '0排队中'],
  [{ status: 'something', blockedCount: 0 }, '待办'],
  [{ status: 'todo', blockedCount: 1 }, '待 1 项依赖'],
])('the pill of %j', async (task, text) => {
  const { container } = await render(<StatusPill {...task} />);
  expect(container.textContent).toBe(text);
});

test('a part that changes moves only with its key', async () => {
  await stopTime();
  const swap = (kind: 'land' | 'pop' | 'swap', key: string, text: string) => (
    <ChatCardSwap kind={kind} swapKey={key}>
      <p>{text}</p>
    </ChatCardSwap>
  );
  const screen = await render(swap('land', 'a', '甲'));
  // Counts just the visible paragraphs, so an old block still in the document but hidden would not
  // matter.
  const seen = () => [...document.querySelectorAll('p')].filter((p) => p.checkVisibility()).length;
  await screen.rerender(swap('land', 'a', '乙'));
  expect(document.getAnimations()).toEqual([]);
  await screen.rerender(swap('land', 'b', '丙'));
  // The old block is gone at once while the new one still rises.
  expect([seen(), document.getAnimations().length > 0]).toEqual([1, true]);
});
