/*
 * Renders one lane of open tasks, followed by a section each for done and cancelled tasks. Lanes
 * come from the state and totals from the project's counts, so a head can show more than is
 * loaded. The order for `TaskRows` is built from the same two sources as the markup, and its keys
 * must match the `data-row` values there.
 */
import { laneOf, type ProjectLaneRows } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../data/projects/lanes/lane_store';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import { LaneMore, LaneRows, rowKeys } from './lane_section';
import styles from './project_task_list.module.css';
import { useRowEnv } from './row_env';
import { TaskRows } from './task_rows';
import type { TaskViewProps } from './task_view';

const openLanes = ['open', 'todo', 'queued', 'in_progress', 'alert'];

/** The tasks one below the other: the open ones, then those that have ended. */
export function ProjectTaskListView({
  controller: { lanes, slot },
  state,
  counts,
  names,
  onOpen,
}: TaskViewProps) {
  const env = useRowEnv(names, counts);
  // The filter decides which of these keys the state holds, so the first match is taken; under the
  // filter "done" there may be none.
  const open = state.lanes.find(({ key }) => openLanes.includes(key));
  const filter = ProjectTaskLogic.filterOf(state.query);
  // The unfiltered lane mixes three statuses, so their counts are added: 5, 4 and 3 give 12.
  const openCount =
    filter === 'all'
      ? counts.todo + counts.queued + counts.inProgress
      : ProjectTaskLogic.countOf(counts, filter);
  // A section without loaded rows is dropped, head and all, and the `flatMap` also narrows `lane`
  // to a defined one.
  const ended = [
    { title: '已完成', lane: laneOf(state, 'done'), count: counts.done },
    { title: '已取消', lane: laneOf(state, 'cancelled'), count: counts.cancelled },
  ].flatMap(({ lane, ...section }) => (lane?.rows.length ? [{ ...section, lane }] : []));
  // The key is `~more:open` even if the lane is "queued". Ended lanes have no such key, because
  // their more button sits in the head, under `~done` or `~cancelled`.
  const order = [
    ...(open ? [...rowKeys(open), '~more:open'] : []),
    ...ended.flatMap(({ lane }) => [`~${lane.key}`, ...rowKeys(lane)]),
  ];
  return (
    <TaskRows order={order} placed={state.placed} slot={slot} className={styles.list}>
      {open && (
        <>
          <LaneRows lane={open} env={env} showAssignee onOpen={onOpen} />
          <div data-row="~more:open">
            <LaneMore lane={open} total={openCount} lanes={lanes} />
          </div>
        </>
      )}
      {ended.map(({ title, lane, count }) => (
        <section key={lane.key} className={styles.section}>
          <ProjectTaskSectionHead title={title} lane={lane} count={count} lanes={lanes} />
          <LaneRows lane={lane} env={env} showAssignee onOpen={onOpen} />
        </section>
      ))}
    </TaskRows>
  );
}

function ProjectTaskSectionHead({
  title,
  lane,
  count,
  lanes,
}: {
  title: string;
  lane: ProjectLaneRows;
  count: number;
  lanes: ProjectLaneStore;
}) {
  return (
    <div className={styles.head} data-row={`~${lane.key}`}>
      <h3 className={styles.title}>
        {title} <span className={styles.count}>{count}</span>
      </h3>
      <div className={styles.more}>
        <LaneMore lane={lane} total={count} lanes={lanes} />
      </div>
    </div>
  );
}
