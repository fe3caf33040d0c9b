/*
 * Checks how a stage is filled from loaded rows, a server count, tasks shown elsewhere and the
 * holds of a mission, and how many tasks are then folded. Task ids are single letters, so a string
 * such as 'ab' can stand for tasks in their order.
 */
import { expect, test } from 'vitest';
import { ProjectMissionLaneHeld } from '../../../../protocol/project_lane';
import { ProjectTaskCounts } from '../../../../protocol/project_task_counts';
import { sampleTask } from '../../cards/sample_tasks';
import * as LaneStageRule from './lane_stage_rule';

const done = (taskId: string) => sampleTask({ taskId, status: 'done' });
const held = (taskId: string) =>
  sampleTask({
    taskId,
    status: 'done',
    hold: { held: { since: 1, releaserId: undefined, downstream: undefined } },
  });
/**
 * The count is given apart from the ids because a head may name fewer held tasks than there are.
 */
const holds = (ids: readonly string[], count: number) => ({
  held: ids.map((taskId) => ProjectMissionLaneHeld.of({ taskId })),
  counts: ProjectTaskCounts.of({ held: count }),
});
const idsOf = (tasks: readonly { taskId: string }[]) => tasks.map(({ taskId }) => taskId).join('');

// In 'held, not loaded', a is loaded and drops out of the heads, which leaves b and c. 5 held less
// 3 named gives 2 further ones, and 9 - 1 card - 2 heads - 2 further leaves 4 folded.
test.each([
  // Rows, what stands elsewhere, the server's count, holds: the tasks, their count, the heads, further ones, folded.
  ['all loaded', [done('a'), done('b')], '', 2, holds([], 0), ['ab', 2, '', 0, 1]],
  ['more than loaded', [done('a')], '', 9, holds([], 0), ['a', 9, '', 0, 8]],
  ['a count that lags behind', [done('a'), done('b')], '', 1, holds([], 0), ['ab', 2, '', 0, 1]],
  ['some stand elsewhere', [done('a'), done('b')], 'a', 5, holds([], 0), ['b', 4, '', 0, 3]],
  ['held ones come first', [done('a'), held('b')], '', 2, holds(['b'], 1), ['ba', 2, '', 0, 1]],
  ['held, not loaded', [held('a')], '', 9, holds(['a', 'b', 'c'], 5), ['a', 9, 'bc', 2, 4]],
  ['none loaded', [], '', 3, holds(['a'], 1), ['', 3, 'a', 0, 2]],
] as const)('the done tasks of a lane: %s', (_, rows, hidden, count, mission, expected) => {
  const stage = LaneStageRule.stageOf('done', {
    rows,
    counts: ProjectTaskCounts.of({ done: count }),
    hidden: new Set(hidden),
    mission,
  });
  const folded = LaneStageRule.foldedCount('done', stage);
  const { tasks, held, heldMore } = stage;
  expect([idsOf(tasks), stage.count, idsOf(held), heldMore, folded]).toEqual(expected);
});

// Holds are read for the done stage alone, so here neither a nor the 2 unnamed ones may appear.
test('what is held belongs to no other stage', () => {
  const counts = ProjectTaskCounts.of({ todo: 1 });
  const mission = holds(['a'], 3);
  const stage = LaneStageRule.stageOf('todo', { counts, hidden: new Set(), mission });
  expect(stage).toEqual({ tasks: [], count: 1, held: [], heldMore: 0 });
});
