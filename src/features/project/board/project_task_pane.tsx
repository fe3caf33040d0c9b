/*
 * Puts together the task tab: a toolbar with its floating copy, the shelf of what needs the
 * member, and the tasks in one of three views. A selection goes to the `ProjectTaskChoice`, which
 * answers with two values: `look`, what was chosen, and `content`, what is loaded and on screen.
 * While they differ, the old tasks stay, dimmed. The choice is kept per controller outside React,
 * and the hooks here tie it to the mounted pane: they start it, feed it the counts and report a
 * choice that was taken back.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { isEmpty } from '../../../data/projects/lanes/lane_state';
import { usePageStack } from '../../../motion/pages/page_context';
import { SkeletonSwap } from '../../../motion/skeleton';
import { StaleDim } from '../../../motion/stale_dim';
import type { ProjectTaskCounts } from '../../../protocol/project_task_counts';
import { useToast } from '../../../widgets/overlays/overlay_context';
import { ProjectLaneLoadingRow } from '../../../widgets/rows/project_lane_more';
import type { ProjectDetailController } from '../detail/project_detail_controller';
import type { ProjectPaneProps } from '../detail/project_panes';
import { UnderBar } from '../detail/under_bar';
import { ProjectMissionBoard } from '../missions/board/project_mission_board';
import type { ProjectNeedsMe } from '../needs_me/project_needs_me';
import { ProjectNeedsMeShelf } from '../needs_me/project_needs_me_shelf';
import { useNeedsMe } from '../needs_me/use_needs_me';
import { projectOpener } from '../project_opener';
import * as ProjectTaskLogic from '../rules/project_task_logic';
import { ProjectTaskBoard } from './project_task_board';
import { lookOf, ProjectTaskChoice, type TaskLook } from './project_task_choice';
import { ProjectTaskFloatBar } from './project_task_float_bar';
import { ProjectTaskGroupView } from './project_task_group';
import { ProjectTaskListView } from './project_task_list';
import { ProjectTaskToolbar } from './project_task_toolbar';
import { NoTasks, NothingFound, TasksFailed } from './project_task_zones';
import type { TaskViewProps } from './task_view';
import { ToolbarFloat } from './toolbar_float';
import { useTaskNames } from './use_task_names';

/** The tasks of a project, as a board, by assignee or as a list. */
export function ProjectTaskPane({ controller }: ProjectPaneProps) {
  const home = useValue(controller.home);
  if (!home) return null;
  // The count takes in all tasks, whatever the filter. At zero `Tasks` is unmounted, which stops
  // its listeners, but the choice stays in `choices`.
  if (ProjectTaskLogic.countOf(home.counts, 'all') === 0) return <NoTasks />;
  return <Tasks controller={controller} counts={home.counts} />;
}

function Tasks({
  controller,
  counts,
}: {
  controller: ProjectDetailController;
  counts: ProjectTaskCounts;
}) {
  const { lanes, slot } = controller;
  const choice = useChoice(controller, counts);
  const look = useValue(choice.look);
  const state = useValue(choice.content);
  const failed = useValue(choice.failed);
  const names = useTaskNames(controller, choice);
  const needsMe = useNeedsMe(controller, choice.content);
  const onOpen = useOpenTask(controller.projectId);
  const content = useRef<HTMLDivElement>(null);
  const float = useToolbarFloat(controller, content);

  // Read back from the query that the state was loaded for, so it tells what is on screen, not
  // what was asked.
  const shown = state && lookOf(state.query);
  // After a switch from board to list, `look` says list and `shown` still board: stale until the
  // list has come or the choice is taken back. Before the first load nothing is shown, so nothing
  // is stale and the skeleton stands instead.
  const isStale =
    shown !== undefined && !(shown.view === look.view && shown.filter === look.filter);
  // The one way for both toolbars, the shelf and the empty result to change the look. The float
  // and the slot are reset even when the look stays the same, as `choice.select` gives no sign
  // that it ignored the change.
  const select = (change: Partial<TaskLook>) => {
    choice.select(change);
    float.leave();
    slot.beginAnew();
  };
  // Shared by the toolbar and its floating copy, so both show the same choice and are busy
  // together.
  const toolbar = { choice, counts, busy: isStale, onSelect: select };
  return (
    <>
      <ProjectTaskToolbar {...toolbar} data-testid="task-toolbar" />
      <UnderBar>
        <ProjectTaskFloatBar state={float.state}>
          <ProjectTaskToolbar {...toolbar} data-testid="task-toolbar-float" />
        </ProjectTaskFloatBar>
      </UnderBar>
      <ProjectNeedsMeShelf
        controller={controller}
        needsMe={needsMe}
        shown={look.filter === 'all'}
        personOf={names.personOf}
        onOpen={onOpen}
        onShowStuck={() => select({ filter: 'alert' })}
      />
      <div ref={content}>
        {failed ? (
          <TasksFailed onRetry={() => lanes.refresh()} />
        ) : (
          <SkeletonSwap
            loading={!state}
            skeleton={<ProjectLaneLoadingRow label="正在载入任务…" data-testid="task-loading" />}
          >
            {state && (
              <StaleDim stale={isStale}>
                <Content
                  controller={controller}
                  choice={choice}
                  state={state}
                  counts={counts}
                  names={names}
                  needsMe={needsMe}
                  onOpen={onOpen}
                  onClearFilter={() => select({ filter: 'all' })}
                />
              </StaleDim>
            )}
          </SkeletonSwap>
        )}
      </div>
    </>
  );
}

const views = {
  board: ProjectTaskBoard,
  group: ProjectTaskGroupView,
  list: ProjectTaskListView,
};

/** The tasks on screen, in the form that they were loaded for. */
function Content({
  needsMe,
  onClearFilter,
  ...tasks
}: TaskViewProps & { needsMe: ProjectNeedsMe; onClearFilter: () => void }) {
  const { state } = tasks;
  // Comes before the check for emptiness, so a state by mission gets its board even without a
  // task.
  if (state.byMission) return <ProjectMissionBoard {...tasks} needsMe={needsMe} />;
  if (isEmpty(state)) return <NothingFound onClear={onClearFilter} />;
  const { view, filter } = lookOf(state.query);
  const View = views[view];
  // The key makes React build the view anew when the mode or the filter changes, say from
  // `board|all` to `board|queued`, so no state inside the view is carried over. New rows or counts
  // keep it mounted.
  return <View key={`${view}|${filter}`} {...tasks} />;
}

/** They outlive the pane: the member comes back from another tab to the same tasks. */
const choices = new WeakMap<ProjectDetailController, ProjectTaskChoice>();

function useChoice(controller: ProjectDetailController, counts: ProjectTaskCounts) {
  // Takes the choice left by an earlier mount, if there is one; setting it again on later renders
  // puts back the same object. The weak map lets it go together with its controller.
  const choice = choices.get(controller) ?? new ProjectTaskChoice(controller.lanes);
  choices.set(controller, choice);
  const toast = useToast();
  // `start` returns its unsubscribe, which becomes the cleanup. Layout effects run before the
  // plain effects of the same commit, so the choice already follows the lanes when the next line
  // may change the filter.
  useLayoutEffect(() => choice.start(), [choice]);
  // Runs whenever the counts change: when the last alert ends under the filter "alert", the look
  // goes back to "all".
  useEffect(() => choice.leaveEmptyAlerts(counts), [choice, counts]);
  useEffect(
    () =>
      choice.takenBack.listen(() =>
        toast.show('alert', '没能切换，当前显示的还是上一份内容', { failed: true }),
      ),
    [choice, toast],
  );
  return choice;
}

function useOpenTask(projectId: string): (taskId: string) => void {
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  return (taskId) => opener.task(stack, projectId, taskId);
}

const toolbarHeight = 44;

function useToolbarFloat(
  { slot }: ProjectDetailController,
  content: React.RefObject<HTMLElement | null>,
): ToolbarFloat {
  const float = useOwned(() => new ToolbarFloat());
  useEffect(() => {
    const { scroller } = slot;
    // Without a scroller at this point nothing is listened to, and the float gets no scroll
    // events.
    if (!scroller) return;
    const onScroll = () => {
      const { scrollTop } = scroller;
      const top = content.current?.getBoundingClientRect().top ?? 0;
      const { jumped } = slot;
      // Moving `jumped` from the offset to the top leaves their sum as it was: scrollTop 500, top
      // -100 and jumped 200 become 300 and 100, both adding up to 400. The comparison takes the
      // raw scrollTop: with a stickyOffset of 100 it holds above 144. Both slot values are read
      // anew on each event.
      float.onScroll(
        { offset: scrollTop - jumped, top: top + jumped },
        scrollTop > slot.stickyOffset + toolbarHeight,
      );
    };
    // Passive, as the handler does not cancel the event and scrolling need not wait for it.
    scroller.addEventListener('scroll', onScroll, { passive: true });
    return () => scroller.removeEventListener('scroll', onScroll);
  }, [slot, content, float]);
  return float;
}
