/*
 * Checks how the board's columns are filled from a lane state and a set of counts: which numbers a
 * status filter lets through, and which lane the running column takes.
 */
import { expect, test } from 'vitest';
import { laneRows, newLaneState } from '../../../data/projects/lanes/lane_state';
import { noTasks } from '../../../protocol/project_task_counts';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import * as ProjectBoardStage from './project_board_stage';

/**
 * The numbers all differ, so a column that takes another's count fails: under "alert", running
 * must show 1, not 3.
 */
const counts = { ...noTasks, todo: 5, queued: 4, inProgress: 3, done: 20, cancelled: 2, alert: 1 };

test.each([
  ['all', [5, 4, 3, 20], 2],
  ['queued', [0, 4, 0, 0], 0],
  ['alert', [0, 0, 1, 0], 0],
  ['cancelled', [0, 0, 0, 0], 2],
] as const)(
  'with the filter "%s", stages count only what it lets through',
  (filter, stages, cancelled) => {
    const state = newLaneState(ProjectTaskLogic.queryOf('board', filter));
    expect(ProjectBoardStage.filledStages(state, counts).map(({ count }) => count)).toEqual(stages);
    expect(ProjectBoardStage.cancelledCount(state, counts)).toBe(cancelled);
  },
);

test('tasks with an alert are running ones', () => {
  const alert = laneRows({ key: 'alert' });
  // With the alert lane alone, the third column finds none of its own status and falls back to
  // this very object.
  const state = { ...newLaneState(ProjectTaskLogic.queryOf('board', 'alert')), lanes: [alert] };
  const [, , running] = ProjectBoardStage.filledStages(state, counts);
  expect(running?.lane).toBe(alert);
});
