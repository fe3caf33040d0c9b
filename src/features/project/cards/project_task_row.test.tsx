/*
 * Renders task rows in a browser and compares what is seen with what is spoken as the button's
 * name. `row` builds each one from a few task facts, inside a work clock that a test may bring
 * along. The later tests move time: first through a clock read from a variable, then through faked
 * dates around midnight.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ProjectWorkClock } from '../clock/project_work_clock';
import { WorkClockContext } from '../clock/use_work_clock';
import { ProjectTaskRow } from './project_task_row';
import { sampleNameOf, sampleTask } from './sample_tasks';
import '../../../widgets/theme.css';

const minute = 60_000;
const now = new Date();
/**
 * `setHours` returns the milliseconds and also changes `now`. The moment lies on the current day,
 * so the rows show 09:05 without a date.
 */
const at = now.setHours(9, 5, 0, 0);
const title = '写文案';

function row(
  task: Parameters<typeof sampleTask>[0],
  { liveTails = false, showAssignee = false, clock = new ProjectWorkClock() } = {},
) {
  const env = {
    myId: 'usr_me',
    liveTails,
    nameOf: sampleNameOf,
    // The id serves as the title, which is why `blocked` has "官网" for its `missionId`.
    missionTitleOf: (id: string) => id,
    openTitleOf: () => undefined,
  };
  return (
    <WorkClockContext value={clock}>
      <ProjectTaskRow
        task={sampleTask({ title, updatedAt: at, ...task })}
        env={env}
        showAssignee={showAssignee}
        onOpen={vi.fn()}
      />
    </WorkClockContext>
  );
}

const running = { status: 'in_progress', startedAt: at };
const blocked = { blockedBy: ['a', 'b'], depOpen: 1, missionId: '官网' };
const nobody = { assigneeId: undefined };
const inList = { showAssignee: true };

// Each case gives its name, the task's facts, the look of the row, the visible text after the
// title, and the spoken text after the title and a comma.
test.each([
  ['nobody has', nobody, inList, '待办 · 未指派 · 更新 09:05', '待办，未指派，更新 09:05'],
  [
    'nobody has, with a tail',
    nobody,
    { ...inList, liveTails: true },
    '未指派 · 待办',
    '待办，未指派，待办',
  ],
  [
    'is behind others',
    blocked,
    {},
    '待办 · 更新 09:05官网依赖 2 项 · 1 项未完成',
    '待办，更新 09:05，Mission 官网，依赖 2 项 · 1 项未完成',
  ],
  [
    'waits in a queue',
    { status: 'queued', queuePos: 2, queueAhead: 1, queueReason: 'busy' as const },
    {},
    '2排队中 · 前方还有 1 个任务等手上的单做完',
    '排队中，第 2 位，前方还有 1 个任务，等手上的单做完',
  ],
  [
    'asks the member',
    { ...running, waitingInput: true, waitingTargetId: 'usr_me' },
    { liveTails: true },
    '等你回答',
    '等你回答，等你回答',
  ],
  ['runs', running, {}, '进行中 · 开工 09:05', '进行中，开工 09:05'],
])('the row of a task that %s', async (_, task, look, text, spoken) => {
  const screen = await render(row(task, look));
  // `textContent` joins neighbouring elements without a space, hence "09:05官网依赖" in one piece.
  expect(screen.container.textContent).toBe(title + text);
  const button = screen.getByRole('button', { name: `${title}，${spoken}`, exact: true });
  await expect.element(button).toBeVisible();
});

test('a tail ticks in place, and is a new one when it says something else', async () => {
  let time = at;
  const clock = new ProjectWorkClock(() => time);
  // 59,950 ms are shown as 59 seconds. 50 ms more make the full minute, which still equals the
  // limit; 1000 ms after that the work is 1 second over.
  const worked = { workedMs: minute - 50, workedAt: at, clockRunning: true, limitMinutes: 1 };
  const task = { ...running, clock: worked };
  const screen = await render(row(task, { liveTails: true, clock }));
  const tail = screen.getByTestId('task-row-tail');
  await expect.element(tail).toHaveTextContent('已做 59 秒 · 上限 1 分钟');
  const element = tail.element();
  time += 50;
  await expect.element(tail).toHaveTextContent('已做 1 分钟 · 上限 1 分钟');
  // The same element must live on while only the number changes; a new one would mean that the
  // swap ran at each tick.
  expect(tail.element()).toBe(element);
  time += 1000;
  await expect.element(screen.getByText('已超上限 1 秒')).toBeVisible();
  expect(screen.getByText('已超上限 1 秒').element()).not.toBe(element);
});

test.each([
  ['at midnight', () => vi.advanceTimersByTime(60_000)],
  [
    'after a night in which the device slept',
    () => {
      // The date jumps without any timer running, so the event alone has to tell the row that the
      // day is another.
      vi.setSystemTime(new Date(2026, 0, 6, 7, 0));
      document.dispatchEvent(new Event('visibilitychange'));
    },
  ],
])('%s a time of today gets its date', async (_, passTheNight) => {
  // Timing functions outside this list, such as animation frames, stay real.
  vi.useFakeTimers({
    now: new Date(2026, 0, 5, 23, 59),
    toFake: ['Date', 'setTimeout', 'clearTimeout'],
  });
  const screen = await render(row({ updatedAt: new Date(2026, 0, 5, 14, 45).getTime() }));
  expect(screen.container.textContent).toContain('更新 14:45');
  passTheNight();
  vi.useRealTimers();
  await expect.poll(() => screen.container.textContent).toContain('更新 01-05 14:45');
});
