/*
 * Tests how a choice of view and filter takes effect against a fake store of lanes. The fake marks
 * a query as loading when it is shown, and a test ends that load with `end`, as loaded or broken.
 * Its notification makes the choice compare what is wanted with what is on screen, so the results
 * can be read right after the call.
 */
import { beforeEach, expect, test } from 'vitest';
import { ChangeNotifier } from '../../../core/notifier';
import { newLaneState, type ProjectLaneState } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneQuery } from '../../../protocol/project_lane';
import { noTasks } from '../../../protocol/project_task_counts';
import { ProjectTaskChoice } from './project_task_choice';

/** Loads when the test says so. */
class Lanes extends ChangeNotifier {
  readonly states = new Map<string, ProjectLaneState>();

  /**
   * `join` writes undefined as nothing, and a false alert is turned into undefined, so both
   * spellings of an unfiltered board share the key `board||`.
   */
  stateOf({ view, status, alert }: ProjectLaneQuery) {
    return this.states.get([view, status, alert || undefined].join('|'));
  }

  /**
   * An earlier error stays in the state here, but the choice ignores it as long as `loading` is
   * true. That is what lets a failed query be tried again.
   */
  show(query: ProjectLaneQuery) {
    const state = this.stateOf(query) ?? newLaneState(query);
    this.#put(state.loaded ? state : { ...state, loading: true });
  }

  /**
   * The view defaults to the board, so `end({}, …)` settles the query that `start` asks for. A
   * query that was not shown before has no state, and nothing happens.
   */
  end(query: Partial<ProjectLaneQuery>, result: Partial<ProjectLaneState>) {
    const state = this.stateOf({ view: 'board', ...query });
    if (state) this.#put({ ...state, loading: false, ...result });
  }

  #put(state: ProjectLaneState) {
    const { view, status, alert } = state.query;
    this.states.set([view, status, alert || undefined].join('|'), state);
    this.notify();
  }
}

const loaded = { loaded: true };
const broken = { error: new Error('offline') };
let lanes: Lanes;
let choice: ProjectTaskChoice;
const shownView = () => choice.content.value?.query.view;

beforeEach(() => {
  lanes = new Lanes();
  choice = new ProjectTaskChoice(lanes);
  choice.start();
});

test('what was on screen stays until the tasks of the new choice are there', () => {
  expect(shownView()).toBeUndefined();
  lanes.end({}, loaded);
  choice.select({ view: 'list' });
  expect([choice.look.value.view, shownView()]).toEqual(['list', 'board']);
  lanes.end({ view: 'list' }, loaded);
  expect(shownView()).toBe('list');
});

test('live changes reach the tasks on screen while others are loaded', () => {
  lanes.end({}, loaded);
  choice.select({ view: 'list' });
  const placed = new Set(['t1']);
  // The board is no longer the wanted query, yet its new state must get through while the list is
  // still loading.
  lanes.end({}, { placed });
  expect(choice.content.value?.placed).toBe(placed);
});

test('a choice whose tasks cannot be loaded is taken back, and can be made again', () => {
  const takenBack: string[] = [];
  choice.takenBack.listen(() => takenBack.push(choice.look.value.view));
  lanes.end({}, loaded);
  choice.select({ view: 'list', filter: 'done' });
  lanes.end({ view: 'list', status: 'done' }, broken);
  // The listener reads `look` when it is told, so "board" proves that the old choice is back in
  // force before `takenBack` is emitted.
  expect(takenBack).toEqual(['board']);
  expect(choice.look.value).toEqual({ view: 'board', filter: 'all' });
  choice.select({ view: 'list', filter: 'done' });
  lanes.end({ view: 'list', status: 'done' }, loaded);
  expect([shownView(), takenBack.length]).toEqual(['list', 1]);
});

test('when even the first tasks cannot be loaded, there is nothing to go back to', () => {
  lanes.end({}, broken);
  expect([choice.failed.value, shownView()]).toEqual([true, undefined]);
  lanes.end({}, loaded);
  // A later success clears the failure without a new choice, since the query wanted is still the
  // same.
  expect([choice.failed.value, shownView()]).toEqual([false, 'board']);
});

test('the alerts are left when the last one is over', () => {
  lanes.end({}, loaded);
  choice.select({ filter: 'alert' });
  choice.leaveEmptyAlerts({ ...noTasks, alert: 1 });
  expect(choice.look.value.filter).toBe('alert');
  choice.leaveEmptyAlerts(noTasks);
  expect(choice.look.value.filter).toBe('all');
});
