/*
 * Drives `TaskRunner` with fake timers and a stub controller, covering the wait for the page, the
 * queue of further acts, failures and leaving the page. An act writes, then waits until the
 * snapshot has caught up with the task that the write returned. The tests play the part of the
 * incoming news by assigning `controller.snapshot.value`, and move the clock by hand in between.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../../core/notifier';
import type { ProjectTaskAct } from '../../../../data/projects/project_failure';
import type { ProjectTaskState } from '../../../../data/projects/project_reads';
import { ProjectTaskView } from '../../../../protocol/project_task';
import { ProjectTaskDetailController } from '../project_task_detail_controller';
import { TaskRunner } from './task_runner';

const stateAt = (updatedAt: number): ProjectTaskState => ({
  task: ProjectTaskView.of({ updatedAt }),
  events: [],
  nextCursor: undefined,
});
/**
 * Returns a task at 2 while the page starts at 1, so an act stays busy until a test sets the
 * snapshot to `stateAt(2)`.
 */
const written = async () => ProjectTaskView.of({ updatedAt: 2 });
const show = vi.fn();
/**
 * Shared by all the tests, with only the snapshot set anew before each; `busy` has to be cleared
 * by the acts themselves. `isBegun` is the real method, run with this object as `this`.
 */
const controller = {
  busy: new ValueNotifier<ProjectTaskAct | undefined>(undefined),
  following: new ValueNotifier<readonly ProjectTaskAct[]>([]),
  isBegun: ProjectTaskDetailController.prototype.isBegun,
  snapshot: new ValueNotifier<ProjectTaskState | undefined>(undefined),
  foot: { current: null },
  refresh: vi.fn(async () => {}),
};
let runner: TaskRunner;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  controller.snapshot.value = stateAt(1);
  runner = new TaskRunner({ controller, toast: { show }, windowHeight: () => 800 });
});
afterEach(() => vi.useRealTimers());

const run = (write = written) => runner.run('hold', write, { done: '好了' });

test('an act ends once the page shows it; until then it does not begin a second time', async () => {
  const first = run();
  // Time enough for the write to finish, so what still holds the act is the snapshot at 1. The
  // second `run` gets false without waiting.
  await vi.advanceTimersByTimeAsync(100);
  expect([controller.busy.value, await run()]).toEqual(['hold', false]);
  expect(show).not.toHaveBeenCalled();
  controller.snapshot.value = stateAt(2);
  expect(await first).toBe(true);
  expect(show).toHaveBeenCalledExactlyOnceWith('ok', '好了', expect.anything());
  expect([controller.busy.value, controller.refresh.mock.calls]).toEqual([undefined, []]);
});

test('what the member does meanwhile follows in its turn, once, and only if it still makes sense', async () => {
  const writes: string[] = [];
  const then = (act: ProjectTaskAct, isMeant?: () => boolean) => {
    const write = async () => {
      writes.push(act);
      return written();
    };
    return runner.run(act, write, { done: act, isMeant });
  };
  const first = run();
  // Four acts asked for while `hold` is busy. `reply` is no longer meant when its turn comes, and
  // the second `limit` is already in the queue, so both give false and write nothing.
  const others = [then('limit'), then('reply', () => false), then('complete'), then('limit')];
  await vi.advanceTimersByTimeAsync(100);
  // Nothing queued has been written yet, but a waiting act already counts as begun.
  expect([writes, controller.isBegun('complete')]).toEqual([[], true]);
  // One snapshot is enough for the whole queue, since each write returns a task at 2.
  controller.snapshot.value = stateAt(2);
  expect(await Promise.all([first, ...others])).toEqual([true, true, false, true, false]);
  expect([writes, controller.busy.value]).toEqual([['limit', 'complete'], undefined]);
});

test('when the news of it does not come, the task is loaded', async () => {
  const act = run();
  // No snapshot arrives in these two seconds, so the runner calls `refresh` once. The act still
  // counts as done, because the write succeeded.
  await vi.advanceTimersByTimeAsync(2000);
  expect([await act, controller.refresh.mock.calls.length]).toEqual([true, 1]);
});

// Either failure gives false and frees `busy`; only the 400 with `PROJECT_INVALID` also loads the
// task.
test.each([
  [400, 'PROJECT_INVALID', 1],
  [503, '', 0],
])(
  'a failure %i %s ends the act, and loads a task that has moved on',
  async (status, code, loads) => {
    const error = new KelvoApiError({ status, code, error: '' });
    expect(await run(() => Promise.reject(error))).toBe(false);
    expect(show.mock.lastCall?.[1]).toMatch(/^没能更改做完先停：/);
    expect([controller.busy.value, controller.refresh.mock.calls.length]).toEqual([
      undefined,
      loads,
    ]);
  },
);

test('nobody is told of it on another page', async () => {
  const act = run();
  // Called before the write has settled. The act still resolves to true, but its message is not
  // shown.
  runner.dispose();
  controller.snapshot.value = stateAt(2);
  expect(await act).toBe(true);
  expect(show).not.toHaveBeenCalled();
});
