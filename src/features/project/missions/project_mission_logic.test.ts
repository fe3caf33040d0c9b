/*
 * Checks the mission figures and their wording together, from no counts at all to counts that
 * don't fit together.
 */
import { expect, test } from 'vitest';
import { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import * as ProjectMissionLogic from './project_mission_logic';

// Cancelled tasks leave the divisor: 5 in total less 1 gives 2/4. In the last row -1 + 2 makes a
// total of 1, so the percentage reaches 200 while the fraction stops at 1.
test.each([
  [undefined, '未拆解', 0, 0],
  [{ todo: 1, inProgress: 1, done: 2, cancelled: 1 }, '2/4 完成 · 1 已取消', 50, 0.5],
  [{ todo: 7, done: 1 }, '1/8 完成', 13, 0.125],
  [{ cancelled: 3 }, '3 已取消', 0, 0],
  [{ todo: -1, done: 2 }, '2/1 完成', 200, 1],
])('tasks of %j: %s', (counts, text, percent, fraction) => {
  const stats = ProjectMissionLogic.stats(counts && ProjectTaskCounts.of(counts));
  expect(ProjectMissionLogic.countText(stats)).toBe(text);
  expect(stats).toMatchObject({ percent, fraction });
});
