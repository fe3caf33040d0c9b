/*
 * Renders one section per assignee: a head, the open tasks and, when unfolded, the ended ones.
 * Which groups are unfolded is kept in the `ProjectTaskChoice`, not in the component, so it
 * outlasts a change of view. `useGroupFolds` reads that set, changes it on a toggle and loads the
 * ended tasks of an unfolded group that has none loaded yet. The row keys given to `TaskRows` are
 * built from the same groups and folds as the sections, and must keep to their order.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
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
  const folds = useGroupFolds(state.groups, lanes, choice);
  // For a folded group a7 this gives `~a7`, the keys of its open rows and `~more:a7`. Unfolded,
  // the ended rows and `~ended:a7` follow. The ids must equal the `data-row` values below.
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
        // These two make up the total of the ended lane, which holds both statuses: 20 done and 2
        // cancelled give 22.
        const { done, cancelled } = group.counts;
        const id = keyOf(group);
        // A group without a `terminal` lane gets no `onToggle`, and shows no ended rows even if
        // its id is in the set.
        const isOpen = folds.isOpen(group);
        return (
          <section key={id} className={styles.group} data-testid={`task-group-${id}`}>
            <div data-row={`~${id}`}>
              <GroupHead
                assignee={assigneeId === undefined ? undefined : names.personOf(assigneeId)}
                counts={group.counts}
                unfolded={isOpen}
                divided={i > 0}
                onToggle={terminal && (() => folds.toggle(group))}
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
  // Nobody's group has the key "", the same one that `unfolded` uses, so its row ids are just `~`
  // and `~more:`.
  return assigneeId;
}

function totalOf({ open: { key }, counts }: ProjectLaneGroup): number {
  if (key === 'alert') return counts.alert;
  return key === 'open' ? counts.todo + counts.queued + counts.inProgress : ofStatus(counts, key);
}

/** The groups whose ended tasks are shown. Those are loaded once they are to be seen, also after another view. */
function useGroupFolds(
  groups: readonly ProjectLaneGroup[],
  lanes: ProjectLaneStore,
  { unfolded }: ProjectTaskChoice,
) {
  const open = useValue(unfolded);
  // Ids whose first ended page is under way. A ref, because a change here needs no new render and
  // must be seen at once by the next call of `load`.
  const loading = useRef(new Set<string>());
  const isShown = useIsShown();
  const reportFail = useReportMoreFail();
  const isOpen = (group: ProjectLaneGroup) => open.has(keyOf(group));
  const fold = (id: string) => {
    // Starts from the notifier's present value, not from `open`: after the wait in `load`, the
    // member may have unfolded other groups, and an older set would fold them again.
    unfolded.value = new Set([...unfolded.value].filter((other) => other !== id));
  };
  const toggle = (group: ProjectLaneGroup) => {
    // Both ways assign a new set. The effect below compares `open` by identity, so a set changed
    // in place would not start the load.
    if (isOpen(group)) fold(keyOf(group));
    else unfolded.value = new Set([...open, keyOf(group)]);
  };
  // An effect event, so the effect can call it without running again whenever `lanes` or
  // `reportFail` changes.
  const load = useEffectEvent(async (id: string, ended: ProjectLaneRows) => {
    // The effect runs on each change of `groups`, also while a page is still on its way; without
    // this the same page would be asked for twice.
    if (loading.current.has(id)) return;
    loading.current.add(id);
    const isLoaded = await lanes.pages.more(ended);
    loading.current.delete(id);
    if (isLoaded) return;
    // Folding takes the id out of the set, so the next change of `groups` does not try the failed
    // load again. The member can, by unfolding once more.
    fold(id);
    // Asked after the wait, since the view may have gone out of sight meanwhile; then the group
    // folds without a message.
    if (isShown()) reportFail();
  });
  // Loading hangs on the set, not on the toggle, so a group that is already unfolded when this
  // view mounts gets its tasks too.
  useEffect(() => {
    for (const group of groups) {
      const { terminal } = group;
      if (terminal && !terminal.opened && open.has(keyOf(group))) void load(keyOf(group), terminal);
    }
  }, [groups, open]);
  return { isOpen, toggle };
}
