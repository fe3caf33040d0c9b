/*
 * Turns the counts of a project's tasks into the popup menu that picks a status filter, and holds
 * the labels that the toolbar shows for the same filters.
 */
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import type { ProjectPopupMenu } from '../menus/project_popup_menu';
import * as ProjectTaskLogic from '../rules/project_task_logic';

type Filter = ProjectTaskLogic.ProjectTaskStatusFilter;

/**
 * Typed as a full record, so a filter added to the type will not compile until it has a label.
 */
export const filterLabels: Readonly<Record<Filter, string>> = {
  all: '全部',
  todo: '待办',
  queued: '排队',
  inProgress: '进行中',
  done: '已完成',
  cancelled: '已取消',
  alert: '异常',
};

const always: readonly Filter[] = ['all', 'todo', 'queued', 'inProgress', 'done', 'cancelled'];

/** The statuses to choose from, with how many tasks each has. */
export function statusMenuOf(counts: ProjectTaskCounts, current: Filter): ProjectPopupMenu<Filter> {
  // With `counts.alert` at 0 the menu has the six entries of `always`; with 2 it has a seventh,
  // last, set off by `sep` and marked as an alert.
  const filters = counts.alert > 0 ? [...always, 'alert' as const] : always;
  return {
    label: '按状态筛选',
    current,
    items: filters.map((filter) => ({
      value: filter,
      label: filterLabels[filter],
      testId: `task-menu-${filter}`,
      count: ProjectTaskLogic.countOf(counts, filter),
      sep: filter === 'todo' || filter === 'alert',
      alert: filter === 'alert',
    })),
  };
}
