/*
 * Runs a ProjectDetailController against a repository made by hand, with each test deciding when
 * the server answers. `open` builds and starts the controller, then hands back `arrive` and
 * `fail`, which push a value or an error into the watcher that the controller registered. The
 * lanes and the timing mark are shared by all tests, so they have to be reset in between.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ChangeNotifier } from '../../../core/notifier';
import type { ProjectRepository } from '../../../data/projects/project_repository';
import type { FeedWatcher } from '../../../data/projects/shared_feed';
import { ProjectHome, ProjectView } from '../../../protocol/project';
import { ProjectDetailController } from './project_detail_controller';
import type { ProjectTab } from './project_tab';

/**
 * `show` only notes a board that is still unloaded, and tells nobody; `load` fills it and
 * notifies, which is what lets the controller check its measurement again.
 */
class Lanes extends ChangeNotifier {
  shown: { loaded: boolean; error?: unknown } | undefined;
  attach = vi.fn();
  detach = vi.fn();
  refresh = vi.fn(async () => {});
  show() {
    this.shown = { loaded: false };
  }
  load() {
    this.shown = { loaded: true };
    this.notify();
  }
}

const lanes = new Lanes();
const mark = { end: vi.fn(), cancel: vi.fn() };
const home = (member: boolean) => ProjectHome.fromJson({ project: {}, me: { member } });
const refusal = (status: number) => new KelvoApiError({ status, error: '原因' });

beforeEach(() => {
  // Clearing the mocks doesn't touch this field. A board left from an earlier test would keep the
  // controller from calling `show`.
  lanes.shown = undefined;
  vi.clearAllMocks();
});

function open(initialTab?: ProjectTab) {
  let feed: FeedWatcher<ProjectHome> | undefined;
  const cards: FeedWatcher<ProjectView>[] = [];
  const repository = {
    lanesOf: () => lanes,
    // Without a cached project the controller begins in `loading` with no home, so a first error
    // takes the way to `failed`.
    cachedHome: () => undefined,
    watchHome: (_: string, watcher: FeedWatcher<ProjectHome>) => {
      feed = watcher;
      return () => {};
    },
    watchCard: (_: string, watcher: FeedWatcher<ProjectView>) => {
      cards.push(watcher);
      // Stopping removes the watcher, so the length of `cards` is the number of live subscriptions
      // and `cards[0]` is the current one.
      return () => cards.splice(cards.indexOf(watcher), 1);
    },
  };
  const controller = new ProjectDetailController({
    projectId: 'p',
    repository: repository as unknown as ProjectRepository,
    initialTab,
    timing: { begin: () => mark },
  });
  const stop = controller.start();
  return {
    controller,
    cards,
    stop,
    arrive: (value: ProjectHome) => feed?.onValue(value),
    fail: (status: number) => feed?.onError?.(refusal(status)),
  };
}

test('a project that cannot be found has failed at first, and is gone once it was there', () => {
  const { controller, arrive, fail } = open();
  const told = vi.fn();
  controller.refreshFailed.listen(told);
  fail(503);
  expect([controller.phase.value, controller.missing.value]).toEqual(['failed', false]);
  fail(404);
  expect([controller.phase.value, controller.missing.value]).toEqual(['failed', true]);
  arrive(home(true));
  fail(409);
  expect(controller.phase.value).toBe('ready');
  // Exactly once also covers the 503 and the 404 above: before there was a project, they changed
  // the phase and emitted nothing.
  expect(told).toHaveBeenCalledExactlyOnceWith('原因');
  fail(403);
  expect(controller.phase.value).toBe('gone');
});

test('the local environment is only for members of the project', () => {
  const { controller, arrive } = open();
  // Access starts as that of a non-member, so before the project arrives this choice is turned
  // into `tasks`.
  controller.selectTab('localEnv');
  expect(controller.slot.tab.value).toBe('tasks');
  arrive(home(true));
  controller.selectTab('localEnv');
  expect(controller.slot.tab.value).toBe('localEnv');
  arrive(home(false));
  expect(controller.slot.tab.value).toBe('tasks');
});

test('texts that could not be read are read again when the member wants that', async () => {
  const { controller, cards } = open('background');
  const told = vi.fn();
  controller.refreshFailed.listen(told);
  cards[0]?.onError?.(refusal(503));
  expect(controller.cardFailed.value).toBe(true);
  // The promise's body runs at once: the old watcher is gone and a new one stands before
  // `ensureCard` is called, which then finds a subscription and adds none.
  const retry = controller.loadCard();
  controller.ensureCard();
  expect(cards).toHaveLength(1);
  cards[0]?.onValue(ProjectView.of({ background: '背景' }));
  await retry;
  expect([controller.cardFailed.value, told.mock.calls]).toEqual([false, []]);
  cards[0]?.onError?.(refusal(409));
  expect([controller.cardFailed.value, told.mock.calls]).toEqual([false, [['原因']]]);
});

test('opening takes until the tasks are there, and counts only for who waits for them', () => {
  const first = open();
  first.arrive(home(true));
  expect(mark.end).not.toHaveBeenCalled();
  lanes.load();
  expect(mark.end).toHaveBeenCalledOnce();
  first.stop();
  expect(lanes.detach).toHaveBeenCalledOnce();

  // Closing a measurement cancels the mark even after `end`, so both mocks have been called by now
  // and would spoil the checks below.
  vi.clearAllMocks();
  lanes.shown = undefined;
  const left = open();
  // Leaving the tasks closes the measurement and its listeners, so the project and the board
  // arriving later can't end it.
  left.controller.selectTab('feed');
  left.arrive(home(true));
  lanes.load();
  expect(mark.end).not.toHaveBeenCalled();
  expect(mark.cancel).toHaveBeenCalled();
});
