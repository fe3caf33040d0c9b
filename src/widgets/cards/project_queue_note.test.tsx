/*
 * One note is taken through a whole life by rerenders: there at first, leaving, called back, gone,
 * and arriving anew.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import '../theme.css';
import { playOut, stopTime } from '../../motion/test_time';
import { ProjectQueueNote } from './project_queue_note';

beforeEach(stopTime);

test('a note that is there from the start stands still; it leaves, and tells once it has left', async () => {
  const onGone = vi.fn();
  const note = (text?: string) => <ProjectQueueNote text={text} onGone={onGone} />;
  const screen = await render(note('等手上的单做完'));
  expect(document.getAnimations()).toEqual([]);

  // Without a text the note still reads the same, because its last text stays until the exit has
  // ended.
  await screen.rerender(note());
  expect(screen.container.textContent).toBe('等手上的单做完');
  // It turns back: this is no new arrival.
  await screen.rerender(note('等手上的单做完'));
  playOut();

  await screen.rerender(note());
  playOut();
  await expect.poll(() => screen.container.textContent).toBe('');
  // Once, although the text was withdrawn twice: the first exit was turned back before it ended.
  expect(onGone).toHaveBeenCalledOnce();

  await screen.rerender(note('前面有独占的单'));
  expect(document.getAnimations().length).toBeGreaterThan(0);
});
