import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectTaskAct } from '../../../data/projects/project_failure';
import type { ProjectTaskState } from '../../../data/projects/project_reads';
import type { FeedWatcher } from '../../../data/projects/shared_feed';
import { ProjectTaskView } from '../../../protocol/project_task';
import { ProjectTaskDetailController } from './project_task_detail_controller';

const names = new Map<string, string>();
let server: FeedWatcher<ProjectTaskState>;
let pages: (loaded: boolean) => void;
const repository = {
  watchTask: (_project: string, _task: string, watcher: typeof server) => {
    server = watcher;
    return () => {};
  },
  watchHome: () => () => {},
  moreTaskEvents: vi.fn(
    () =>
      new Promise<boolean>((resolve) => {
        pages = resolve;
      }),
  ),
  reloadTask: async () => {},
  people: {
    lookup: async (_project: string, ids: readonly string[]) => {
      for (const id of ids) names.set(id, `名字 ${id}`);
    },
  },
};
let controller: ProjectTaskDetailController;

beforeEach(() => {
  vi.useFakeTimers();
  names.clear();
  controller = new ProjectTaskDetailController({
    projectId: 'p',
    taskId: 't',
    memberId: 'me',
    repository: repository as never,
    people: {
      person: (id) => ({ id, name: names.get(id) ?? id, isAgent: false, avatarUrl: undefined }),
    },
    peopleSources: [],
  });
  controller.start();
});
afterEach(() => {
  controller.dispose();
  vi.useRealTimers();
});

const show = (fields: object, nextCursor?: string) =>
  server.onValue({ task: ProjectTaskView.fromJson(fields), events: [], nextCursor });

test('only a task that was never there has failed to load', () => {
  server.onError?.(new Error());
  expect(controller.failed.value).toBe(true);
  show({ status: 'todo' });
  server.onError?.(new Error());
  expect([controller.failed.value, controller.task?.status]).toEqual([false, 'todo']);
});

test.each<[string, ProjectTaskAct, number, boolean]>([
  ['completed by the member', 'complete', 0, true],
  ['the news of it are late', 'complete', 2900, true],
  ['somebody else, long after', 'complete', 3000, false],
  ['another assignee', 'reassign', 0, false],
])('the page goes to its top after: %s', async (_, act, later, goes) => {
  const moved = vi.fn();
  controller.moved.listen(moved);
  show({ status: 'in_progress' });
  controller.busy.value = act;
  controller.busy.value = undefined;
  await vi.advanceTimersByTimeAsync(later);
  show({ status: 'done' });
  show({ status: 'todo' });
  expect(moved).toHaveBeenCalledTimes(goes ? 1 : 0);
});

test('after a failure, older events are asked for only when the member wants that', async () => {
  show({ status: 'todo' }, 'older');
  void controller.moreEvents();
  void controller.moreEvents();
  pages(false);
  await vi.advanceTimersByTimeAsync(0);
  expect(controller.moreFailed.value).toBe(true);
  await controller.moreEvents();
  expect(repository.moreTaskEvents).toHaveBeenCalledTimes(1);
  void controller.retryEvents();
  pages(true);
  await vi.advanceTimersByTimeAsync(0);
  expect([controller.moreFailed.value, controller.loadingMore.value]).toEqual([false, false]);
});

test('whoever shows a name hears when it is found', async () => {
  const shown = [controller.personOf.value('zhou').name];
  controller.personOf.listen((personOf) => shown.push(personOf('zhou').name));
  show({ creatorId: 'zhou' });
  await vi.advanceTimersByTimeAsync(0);
  expect(shown).toEqual(['zhou', '名字 zhou']);
});
