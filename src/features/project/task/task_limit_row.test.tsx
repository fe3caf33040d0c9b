/*
 * Renders the limit row in a browser with a clock that stands still, so that elapsed times can be
 * compared as exact text. `showRow` sets up the task, the project's counts and the clock, and
 * returns the button with a spy for its press. The tests cover the note, its mark for being over,
 * and when the row is hidden, disabled or fixed.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../../widgets/theme.css';
import type { ProjectTaskClock } from '../../../protocol/project_task_clock';
import { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { sampleTask } from '../cards/sample_tasks';
import { ProjectWorkClock } from '../clock/project_work_clock';
import { WorkClockContext } from '../clock/use_work_clock';
import { TaskLimitRow } from './task_limit_row';

const minute = 60_000;
const now = 1_700_000_000_000;

async function showRow(
  status: string,
  clock: Partial<ProjectTaskClock>,
  { counts = {}, busy = false } = {},
) {
  const onEdit = vi.fn();
  const screen = await render(
    <WorkClockContext value={new ProjectWorkClock(() => now)}>
      <TaskLimitRow
        task={sampleTask({ status, clock })}
        counts={ProjectTaskCounts.fromJson(counts)}
        busy={busy}
        onEdit={onEdit}
      />
    </WorkClockContext>,
  );
  // Found by its accessible name. The locator is looked up again at each check, so it may also be
  // used to prove that there is no button.
  return { screen, onEdit, button: screen.getByRole('button', { name: /上限/ }) };
}

/**
 * Splits the time in two: 10 minutes already counted, the rest running since `workedAt`.
 * `running(35)` starts 25 minutes before now, and 10 + 25 = 35 is 5 over the limit of 30. Values
 * under 10 would put the start in the future.
 */
const running = (workedMinutes: number) => ({
  limitMinutes: 30,
  workedMs: 10 * minute,
  workedAt: now - (workedMinutes - 10) * minute,
  clockRunning: true,
});

// The second and third case lie around the boundary: exactly 30 of 30 minutes is not over yet, 35
// is.
test.each([
  ['todo', { limitMinutes: 45 }, '45 分钟开工后起算', false],
  ['in_progress', running(30), '30 分钟已做 30 分钟', false],
  ['in_progress', running(35), '30 分钟已超上限 5 分钟', true],
])('the limit, and how much of it is used: %s, %j', async (status, clock, text, over) => {
  const { screen, button, onEdit } = await showRow(status, clock);
  await expect.element(button).toHaveTextContent(`上限${text}`);
  expect(screen.getByTestId('task-limit-note').element().hasAttribute('data-over')).toBe(over);
  await button.click();
  expect(onEdit).toHaveBeenCalledOnce();
});

test('it is there only where limits matter, and fixed once the task is done or while another is saved', async () => {
  const { screen } = await showRow('todo', {});
  await expect.element(screen.getByText('不设上限')).not.toBeVisible();
  // Each row is taken down before the next is rendered, so that the queries cannot match two of
  // them.
  await screen.unmount();
  // The task has no limit of its own here, so the counts alone make the row show, even with a
  // count of 0.
  const known = await showRow('todo', {}, { counts: { overLimit: 0 }, busy: true });
  await expect.element(known.button).toBeDisabled();
  await known.screen.unmount();
  // A done task keeps its value as text, 60 minutes reading 1 小时, but the row is no longer a
  // button.
  const done = await showRow('done', { limitMinutes: 60 });
  await expect.element(done.screen.getByText('1 小时')).toBeVisible();
  await expect.element(done.button).not.toBeInTheDocument();
});
