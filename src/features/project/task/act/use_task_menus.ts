/*
 * Offers the time limit and the parallel mode of a task as popup menus beside the tapped value.
 * Both functions follow the same path: check that the setting can be changed, build the menu from
 * the task, wait for the choice, and send it through the runner unless it is the current one. The
 * builders below turn a missing setting into a menu value of its own, so that it can be marked as
 * current and chosen like the others.
 */
import { nowMs } from '../../../../core/time_stamp_util';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import * as ProjectSwarmRule from '../../../../widgets/cards/project_swarm_rule';
import * as ProjectLiveText from '../../cards/project_live_text';
import { elapsedAt } from '../../clock/project_work_clock';
import { type ProjectPopupMenu, useProjectPopupMenu } from '../../menus/project_popup_menu';
import * as ProjectLimitRule from '../../rules/project_limit_rule';
import type { ProjectTaskDetailController } from '../project_task_detail_controller';
import { limitFailText } from '../project_task_fail_text';
import type { TaskRunner } from './task_runner';

type Parallel = ProjectSwarmRule.ProjectTaskParallel;

/** The settings of a task that are chosen from a menu beside them. */
export function useTaskMenus(controller: ProjectTaskDetailController, runner: TaskRunner) {
  const choose = useProjectPopupMenu();
  const { repository, taskId } = controller;
  return {
    limit: async (value: Element): Promise<boolean> => {
      const { task } = controller;
      // False or undefined when there is no task, a limit change is under way, or the rule allows
      // no edit; no menu opens then.
      const menu = task && !controller.isBegun('limit') && limitMenuOf(task, nowMs());
      if (!menu) return false;
      const limitMinutes = await choose(value, menu);
      // Null is a real choice here, meaning no limit, so the test is for undefined. A plain falsy
      // test would make it impossible to remove a limit.
      if (limitMinutes === undefined || limitMinutes === menu.current || runner.isOver)
        return false;
      // Taken from the task the menu was built from, so that the success and fail texts match the
      // options the member saw.
      const kind = editOf(task);
      return runner.run('limit', () => repository.updateProjectTask(taskId, { limitMinutes }), {
        done: ProjectLimitRule.okText(limitMinutes ?? undefined, kind === 'extend'),
        fail: (error) => limitFailText(error, { late: kind === 'late' }),
      });
    },

    parallel: async (value: Element): Promise<boolean> => {
      const { task } = controller;
      if (!task || !ProjectSwarmRule.parallelEditable(task.status)) return false;
      if (controller.isBegun('parallel')) return false;
      const menu = parallelMenuOf(task);
      const mode = await choose(value, menu);
      if (!mode || mode === menu.current || runner.isOver) return false;
      // The opposite of how `parallelMenuOf` reads the setting: 'follow' sends null, 'parallel'
      // true and 'exclusive' false. Null clears the task's own setting, which is not the same as
      // false.
      const parallel = mode === 'follow' ? null : mode === 'parallel';
      return runner.run('parallel', () => repository.updateProjectTask(taskId, { parallel }), {
        done: '已更改并行',
      });
    },
  };
}

const editOf = ({ status, clock }: ProjectTaskView) =>
  ProjectLimitRule.editOf(status, clock.limitMinutes);

/** Null stands for no limit; undefined when the limit stays as it is. */
function limitMenuOf(
  task: ProjectTaskView,
  now: number,
): ProjectPopupMenu<number | null> | undefined {
  const { limitMinutes, workedMs: lastWorked = 0 } = task.clock;
  const span = ProjectLiveText.workSpan(task);
  // A task at work has a span, whose time is counted up to `now`; otherwise the last measured time
  // is used, or 0 if there is none.
  const workedMs = span ? elapsedAt(span, now) : lastWorked;
  // Null and not undefined, to equal the value of the item for no limit, which is then the current
  // one.
  const menu = { label: '上限', current: limitMinutes ?? null };
  // A choice of 30 becomes value 30 with test id 'task-limit-30'; an undefined choice becomes
  // value null with 'task-limit-none', and gets its label from `ProjectLimitRule.value` as there
  // are no minutes to format.
  const itemsOf = (
    choices: readonly (number | undefined)[],
    label: (minutes: number) => string = ProjectLimitRule.minutesText,
  ) =>
    choices.map((minutes) => ({
      value: minutes ?? null,
      label: minutes === undefined ? ProjectLimitRule.value(undefined) : label(minutes),
      testId: `task-limit-${minutes ?? 'none'}`,
    }));
  switch (editOf(task)) {
    case 'none':
      return undefined;
    case 'set':
      return { ...menu, items: itemsOf(ProjectLimitRule.limitChoices) };
    case 'extend': {
      // The options depend on the present limit and on the time already worked, and their labels
      // are worded as extensions.
      const choices = ProjectLimitRule.extendOptions(limitMinutes, workedMs);
      const head = ProjectLimitRule.extendHead(workedMs);
      return { ...menu, head, items: itemsOf(choices, ProjectLimitRule.extendItem) };
    }
    case 'late': {
      const head = ProjectLimitRule.lateHead(workedMs);
      return { ...menu, head, items: itemsOf(ProjectLimitRule.lateOptions(workedMs)) };
    }
  }
}

function parallelMenuOf({ parallel, missionId }: ProjectTaskView): ProjectPopupMenu<Parallel> {
  const inMission = missionId !== undefined;
  // Undefined and false must stay apart: undefined follows the surroundings, false is exclusive by
  // the task's own setting.
  const current = parallel === undefined ? 'follow' : parallel ? 'parallel' : 'exclusive';
  // The `Record` type makes a new mode fail to compile until it has a label.
  const labels: Readonly<Record<Parallel, string>> = {
    follow: inMission ? '跟随 Mission' : '默认（独占）',
    parallel: '可并行',
    exclusive: '独占',
  };
  const items = ProjectSwarmRule.parallelOptions(current, inMission).map((value) => ({
    value,
    label: labels[value],
    testId: `task-parallel-${value}`,
  }));
  return { label: '并行', items, current };
}
