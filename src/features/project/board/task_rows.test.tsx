/*
 * Checks in a real browser that a list of task rows holds the reader's place while tasks come, go
 * and move, and that rows are made late. `Page` builds a small scrolling page and attaches its bar
 * to the shared `slot`, through which the tests then reach the scroller. Most steps render a new
 * order, let the motion play out, wait for a frame and compare where a row stands on screen with
 * where it stood before.
 */
import '../../../motion/motion_tokens.css';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { playOut, stopTime } from '../../../motion/test_time';
import { ProjectTabSlot } from '../detail/project_tab_slot';
import { keyOfTask, TaskRows, TaskSlot } from './task_rows';

beforeEach(stopTime);

const slot = new ProjectTabSlot('tasks');
/**
 * `to` is left out: `ids(7, 10)` gives "7", "8" and "9".
 */
const ids = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, i) => String(from + i));

/** A project's page, as far as rows know it. */
function Page({ children }: { children: ReactNode }) {
  const bar = useRef<HTMLDivElement>(null);
  // What `attach` returns goes back to React as the cleanup, so the shared slot is released before
  // the next test mounts its own bar.
  useLayoutEffect(() => {
    if (bar.current) return slot.attach(bar.current);
  }, []);
  return (
    <div style={{ height: 400, overflow: 'auto' }}>
      <div style={{ height: 100 }}>头</div>
      <div ref={bar} style={{ height: 50, position: 'sticky', top: 0 }} />
      {children}
    </div>
  );
}

/**
 * `--height` equals the real height of 60, so a row that is not made yet should take as much room
 * as a made one. `above` is the height of a spacer over the rows.
 */
function Tasks({ of: tasks, above = 0 }: { of: readonly string[]; above?: number }) {
  const order = tasks.map((id) => keyOfTask('todo', id));
  return (
    <Page>
      <div style={{ height: above }} />
      <div style={{ '--height': '60px' } as React.CSSProperties}>
        <TaskRows order={order} placed={new Set()} slot={slot}>
          {order.map((key) => (
            <TaskSlot key={key} id={key}>
              <div style={{ height: 60 }}>{key}</div>
            </TaskSlot>
          ))}
        </TaskRows>
      </div>
    </Page>
  );
}

/**
 * Works for a row whose content is not made yet too, since `data-row` is on the slot itself.
 * Undefined when the task is not in the list.
 */
const topOf = (id: string) =>
  document.querySelector(`[data-row="todo:${id}"]`)?.getBoundingClientRect().top;
/** Without what the page was moved to hold its place. */
const scrolledByHand = () => (slot.scroller?.scrollTop ?? 0) - slot.jumped;
/** Until the browser has drawn what there is now. */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

test('what the member reads stays where it is when tasks come, go and change their places above', async () => {
  const screen = await render(<Tasks of={ids(10, 60)} />);
  const scroller = slot.scroller as HTMLElement;
  // Head and bar take 150 and task 25 is the 16th row, so it begins at 150 + 15 × 60 = 1050.
  // Scrolled by 700, it stands 350 below the top of a box that is 400 high.
  scroller.scrollTop = 700;
  await frame();
  const before = topOf('25');
  // First three tasks come above, then five go, then task 50 moves from below to the front.
  for (const tasks of [ids(7, 60), ids(12, 60), ['50', ...ids(12, 50)]]) {
    await screen.rerender(<Tasks of={tasks} />);
    playOut();
    await frame();
    expect(topOf('25')).toBeCloseTo(before ?? 0, 0);
  }
  // The order is the same as in the last round; only the spacer grows, by 90.
  await screen.rerender(<Tasks of={['50', ...ids(12, 50)]} above={90} />);
  await frame();
  expect(topOf('25')).toBeCloseTo(before ?? 0, 0);
});

test('a task that moves away from the top of the screen does not take the page along', async () => {
  let tasks = ids(0, 60);
  const screen = await render(<Tasks of={tasks} />);
  slot.scroller?.scrollTo(0, 1310);
  for (const to of [0, 3, 59]) {
    await frame();
    // Rows are 60 high, so this finds the first one whose lower edge is below the bar. That row is
    // moved, and the one after it is what the member reads.
    const top = tasks.findIndex((id) => (topOf(id) ?? 0) > slot.barBottom - 60);
    const [moving = '', read = ''] = tasks.slice(top);
    const before = topOf(read);
    const scrolled = scrolledByHand();
    // The task is taken out before it is put back, so `to` counts in a list of 59, and 59 is the
    // very end.
    tasks = tasks.filter((id) => id !== moving).toSpliced(to, 0, moving);
    await screen.rerender(<Tasks of={tasks} />);
    playOut();
    await frame();
    expect(topOf(read), `${moving} to ${to}`).toBeCloseTo(before ?? 0, 0);
    expect(scrolledByHand()).toBeCloseTo(scrolled, 0);
  }
});

test('whoever sees the beginning sees new tasks come there', async () => {
  const screen = await render(<Tasks of={ids(1, 40)} />);
  await screen.rerender(<Tasks of={ids(0, 40)} />);
  playOut();
  // At offset 0 the place is not held: the new row stands above the old first one and the page
  // does not scroll.
  expect(slot.scroller?.scrollTop).toBe(0);
  expect(topOf('0')).toBe((topOf('1') ?? 0) - 60);
});

test('rows are made when they come near the screen', async () => {
  const screen = await render(<Tasks of={ids(0, 100)} />);
  await expect.element(screen.getByText('todo:0', { exact: true })).toBeVisible();
  // The slot of task 99 is there from the start, but not its content.
  expect(screen.getByText('todo:99').query()).toBeNull();
  // More than the page can scroll: 150 + 100 × 60 - 400 is 5750, so this goes to the end.
  slot.scroller?.scrollTo(0, 6000);
  await expect.element(screen.getByText('todo:99')).toBeVisible();
});
