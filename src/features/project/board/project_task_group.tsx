import { useIsShown } from '../../../core/use_is_shown';
import { useValue } from '../../../core/use_value';
import type { ProjectLaneGroup, ProjectLaneRows } from '../../../data/projects/lanes/lane_state';
import type { ProjectLaneStore } from '../../../data/projects/lanes/lane_store';
import { ArriveFade } from '../../../motion/arrive_fade';
import { ofStatus } from '../../../protocol/project_task_counts';
import {
  ProjectLaneLoadingRow,
  ProjectLaneMore,
  useReportMoreFail,
} from '../../../widgets/rows/project_lane_more';
import { GroupHead } from './group_head';
import { LaneMore, LaneRows, rowKeys } from './lane_section';
import type { ProjectTaskChoice } from './project_task_choice';
import styles from './project_task_group.module.css';
import { useRowEnv } from './row_env';
import { TaskRows } from './task_rows';
import type { TaskViewProps } from './task_view';

/** The tasks by who is to do them. Those that have ended are folded. */
export function ProjectTaskGroupView({
  controller: { lanes, slot },
  choice,
  state,
  counts,
  names,
  onOpen,
}: TaskViewProps) {
  const env = useRowEnv(names, counts);
  const folds = useGroupFolds(lanes, choice);
  const order = state.groups.flatMap((group) => {
    const id = keyOf(group);
    const { terminal } = group;
    const ended = terminal && folds.isOpen(group) ? [...rowKeys(terminal), `~ended:${id}`] : [];
    return [`~${id}`, ...rowKeys(group.open), `~more:${id}`, ...ended];
  });
  return (
    <TaskRows
      order={[...order, '~more-groups']}
      placed={state.placed}
      slot={slot}
      className={styles.list}
    >
      {state.groups.map((group, i) => {
        const { open, terminal, assigneeId } = group;
        const { done, cancelled } = group.counts;
        const id = keyOf(group);
        const isOpen = folds.isOpen(group);
        return (
          <section key={id} className={styles.group} data-testid={`task-group-${id}`}>
            <div data-row={`~${id}`}>
              <GroupHead
                assignee={assigneeId === undefined ? undefined : names.personOf(assigneeId)}
                counts={group.counts}
                unfolded={isOpen}
                divided={i > 0}
                onToggle={terminal && (() => void folds.toggle(group, terminal))}
              />
            </div>
            <LaneRows lane={open} env={env} showAssignee={false} onOpen={onOpen} />
            <div data-row={`~more:${id}`}>
              <LaneMore lane={open} total={totalOf(group)} lanes={lanes} />
            </div>
            {terminal && isOpen && (
              <>
                <LaneRows lane={terminal} env={env} showAssignee={false} onOpen={onOpen} />
                <div data-row={`~ended:${id}`}>
                  {terminal.opened ? (
                    <LaneMore lane={terminal} total={done + cancelled} lanes={lanes} />
                  ) : (
                    <ArriveFade grace>
                      <ProjectLaneLoadingRow label="正在载入任务…" />
                    </ArriveFade>
                  )}
                </div>
              </>
            )}
          </section>
        );
      })}
      {state.nextGroupCursor !== undefined && (
        <div data-row="~more-groups">
          <ProjectLaneMore
            label="展开更多"
            busy={state.loadingGroups}
            onMore={() => lanes.pages.moreGroups()}
            data-testid="task-more-groups"
          />
        </div>
      )}
    </TaskRows>
  );
}

/** The tasks of nobody are a group too. */
function keyOf({ assigneeId = '' }: ProjectLaneGroup): string {
  return assigneeId;
}

function totalOf({ open: { key }, counts }: ProjectLaneGroup): number {
  if (key === 'alert') return counts.alert;
  return key === 'open' ? counts.todo + counts.queued + counts.inProgress : ofStatus(counts, key);
}

/** The groups whose ended tasks are shown. They are loaded when the member first unfolds them. */
function useGroupFolds(lanes: ProjectLaneStore, { unfolded }: ProjectTaskChoice) {
  const open = useValue(unfolded);
  const isShown = useIsShown();
  const reportFail = useReportMoreFail();
  // Those that were never loaded, or no longer are, wait for the next tap.
  const isOpen = (group: ProjectLaneGroup) =>
    open.has(keyOf(group)) && (group.terminal?.opened || group.terminal?.loadingMore) === true;
  const toggle = async (group: ProjectLaneGroup, ended: ProjectLaneRows) => {
    const others = [...open].filter((id) => id !== keyOf(group));
    unfolded.value = new Set(isOpen(group) ? others : [...others, keyOf(group)]);
    if (ended.opened || (await lanes.pages.more(ended)) || !isShown()) return;
    reportFail();
  };
  return { isOpen, toggle };
}
