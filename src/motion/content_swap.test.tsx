/*
 * Tests that `ContentSwap` updates in place under the same key and, under a new one, adds a layer
 * while the old ones leave. Time is stopped before each test, so leaving layers stay until
 * `playOut`.
 */
import './motion_tokens.css';
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ContentSwap } from './content_swap';
import { MotionReduceScope } from './motion_scope';
import { playOut, stopTime } from './test_time';

beforeEach(stopTime);

/** Shows what it was first given, too. */
function Content({ text }: { text: string }) {
  // State ignores later values, so '甲 乙' means the same instance with a new text, and '丙 丙' a
  // fresh one.
  const [first] = useState(text);
  return (
    <p>
      {first} {text}
    </p>
  );
}

test('the same key changes in place, another one swaps and lets the old content leave as it was', async () => {
  const view = (key: string, text: string, reduce = false) => (
    <MotionReduceScope reduce={reduce}>
      <div data-testid="all">
        <ContentSwap swapKey={key}>
          <Content text={text} />
        </ContentSwap>
      </div>
    </MotionReduceScope>
  );
  const screen = await render(view('a', '甲'));
  const texts = () => [...document.querySelectorAll('p')].map((p) => p.textContent);
  await screen.rerender(view('a', '乙'));
  expect([texts(), document.getAnimations()]).toEqual([['甲 乙'], []]);

  await screen.rerender(view('b', '丙'));
  expect(texts()).toEqual(['甲 乙', '丙 丙']);
  await screen.rerender(view('c', '丁'));
  // Two layers leave at once, each with the text it had, not with the newest.
  expect(texts()).toEqual(['甲 乙', '丙 丙', '丁 丁']);
  playOut();
  await expect.poll(texts).toEqual(['丁 丁']);

  await screen.rerender(view('d', '戊', true));
  // Under reduced motion the old content goes without `playOut`; the one animation left belongs to
  // what remains.
  await expect.poll(texts).toEqual(['戊 戊']);
  expect(document.getAnimations()).toHaveLength(1);
});
