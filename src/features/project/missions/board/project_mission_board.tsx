/*
 * Renders the board of a project: a lane for each loaded mission, a row to load further missions,
 * and a last lane for the tasks outside any. The board gathers what the lanes share into one
 * environment, which they read from and call back through. Whether a mission is open is kept in
 * the folds of the lane store, while the last lane keeps that itself. Both are drawn by Lane,
 * which adjusts the scroll position before it closes.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useProvider } from '../../../../core/use_provider';
import { useToday } from '../../../../core/use_today';
import { useRead, useValue } from '../../../../core/use_value';
import * as DataProviders from '../../../../data/data_providers';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import { laneOf, type ProjectMissionLane } from '../../../../data/projects/lanes/lane_state';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { FoldReveal } from '../../../../motion/fold';
import { useMotionReduce } from '../../../../motion/motion_scope';
import { usePageStack } from '../../../../motion/pages/page_context';
import { noTasks } from '../../../../protocol/project_task_counts';
import { ProjectLaneLoadingRow, ProjectLaneMore } from '../../../../widgets/rows/project_lane_more';
import { NearSlots, TaskSlot } from '../../board/task_rows';
import type { TaskViewProps } from '../../board/task_view';
import { useCreatedTask } from '../../board/use_created_task';
import { useElapsed } from '../../clock/use_elapsed';
import type { ProjectTabSlot } from '../../detail/project_tab_slot';
import type { ProjectNeedsMe } from '../../needs_me/project_needs_me';
import { useCardAsks } from '../../needs_me/use_needs_me';
import { projectOpener } from '../../project_opener';
import { missionSay } from '../../rules/project_mission_say';
import { CancelledTasks } from './cancelled_tasks';
import type { LaneEnv } from './lane_env';
import { ProjectLaneHeadBar } from './lane_head_bar';
import { LaneStages } from './lane_stages';
import { ProjectMissionRunners } from './mission_runners';
import * as MissionSayFacts from './mission_say_facts';
import { ProjectMissionSayLine } from './mission_say_line';
import styles from './project_mission_board.module.css';

/** A board of this width has room for four columns. */
const wide = 668;

/** The tasks of a project by the missions that they belong to; then those that belong to none. */
export function ProjectMissionBoard({
  controller,
  state,
  names,
  onOpen,
  needsMe,
}: TaskViewProps & { needsMe: ProjectNeedsMe }) {
  const { lanes, slot, repository } = controller;
  const { memberId = '' } = useProvider(DataProviders.authStore).value;
  // Kept on the board because a closed lane drops its content, and state inside it would be lost.
  // Keys are only added, so an expanded stage stays so for as long as the board is mounted.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const board = useRef<HTMLDivElement>(null);
  const { folds } = lanes;
  const { missionLanes, missionCursor, loadingHeads } = state;
  // What attach returns is the cleanup, run on unmount or when the folds change. Effects run in
  // the order they are written, so the folds are attached before they first meet the missions
  // below.
  useLayoutEffect(() => folds.attach(), [folds]);
  useLayoutEffect(() => {
    // The width is handed over as a function and so is measured when meet asks for it. In a layout
    // effect the board is already in the document, and what is decided here can apply before the
    // first paint. A board of exactly 668 pixels is wide; one that is not mounted counts as 0.
    folds.meet(missionLanes, () => (board.current?.clientWidth ?? 0) >= wide);
  }, [folds, missionLanes]);
  useCreatedTask(state, slot);
  const env: LaneEnv = {
    lanes,
    state,
    names,
    myId: memberId,
    hidden: useValue(needsMe.taskIds),
    askOf: useCardAsks(controller, needsMe, names.personOf),
    release: (taskId) => repository.releaseHeldTask(taskId),
    onOpen,
    expanded,
    // Makes a new Set, since React would skip an update that returns the same one, and starts from
    // the latest, so that two calls before a render both count.
    onExpand: (stageKey) => setExpanded((old) => new Set([...old, stageKey])),
  };
  // Until the home has a value this is 0. It is used only for the number in the label of the row
  // below; whether that row appears depends on the cursor.
  const activeCount = useValue(controller.home)?.missionCounts.active ?? 0;
  return (
    <div ref={board} className={styles.board} data-testid="task-mission-board">
      <NearSlots slot={slot}>
        {missionLanes.map((mission) => {
          const { missionId } = mission.head;
          return (
            <TaskSlot key={missionId} id={`~${missionId}`} className={styles.lane}>
              <MissionLane
                mission={mission}
                projectId={controller.projectId}
                slot={slot}
                env={env}
              />
            </TaskSlot>
          );
        })}
      </NearSlots>
      {missionCursor !== undefined && (
        <ProjectLaneMore
          label={`展开更多 ${LaneLimits.moreOf('open', activeCount, missionLanes.length)} 场`}
          busy={loadingHeads}
          onMore={() => lanes.pages.moreMissionHeads()}
          data-testid="lane-more-heads"
        />
      )}
      <div className={styles.lane}>
        <OtherLane slot={slot} env={env} />
      </div>
    </div>
  );
}

function MissionLane({
  mission,
  projectId,
  slot,
  env,
}: {
  mission: ProjectMissionLane;
  projectId: string;
  slot: ProjectTabSlot;
  env: LaneEnv;
}) {
  const { head } = mission;
  const { missionId, name, counts } = head;
  const { lanes } = env;
  const opener = useProvider(projectOpener);
  const stack = usePageStack();
  const isOpen = useRead(lanes.folds, (folds) => folds.isOpen(missionId));
  const hasFailed = useRead(lanes, (lanes) => lanes.missions.hasFailed(missionId));
  // Goes by whether there are lanes, not by whether they have rows, so a mission whose lanes are
  // all empty counts as loaded.
  const isLoaded = mission.lanes.length > 0;
  // While everything is loaded again, the last tasks stay.
  const [last, setLast] = useState(mission.lanes);
  // Set during the render and only for a different list, so it settles after one more render. An
  // empty list is not stored, or there would be nothing to show during a reload.
  if (isLoaded && mission.lanes !== last) setLast(mission.lanes);
  // After a failure the last tasks are not used, so an unloaded mission ends up with no rows and
  // shows the row to retry. The loading row is thus left for a mission of which no tasks have been
  // seen since this lane was mounted.
  const rows = isLoaded || hasFailed ? mission.lanes : last;
  const onMission = () => opener.mission(stack, projectId, missionId);
  const runners = MissionSayFacts.runnersOf(mission, env);
  return (
    <Lane
      title={name}
      mission={{ counts, onOpen: onMission }}
      isOpen={isOpen}
      slot={slot}
      onToggle={() => lanes.folds.put(missionId, !isOpen)}
      say={<MissionSay mission={mission} env={env} />}
      runners={runners}
    >
      {rows.length > 0 ? (
        <LaneStages laneId={missionId} lanes={rows} counts={counts} mission={head} env={env} />
      ) : (
        <div className={styles.waiting}>
          {hasFailed ? (
            <ProjectLaneMore
              label="没能载入，点此重试"
              busy={false}
              onMore={async () => {
                lanes.missions.want(missionId);
                // Tells the row that all went well without waiting for the result; if loading
                // fails again, hasFailed brings the retry row back.
                return true;
              }}
              data-testid={`lane-fail:${missionId}`}
            />
          ) : (
            <ArriveFade grace>
              <ProjectLaneLoadingRow label="正在载入任务…" />
            </ArriveFade>
          )}
        </div>
      )}
    </Lane>
  );
}

/**
 * Separate from MissionLane, so that the passing of time renders only this line again and not the
 * cards of the lane.
 */
function MissionSay({ mission, env }: { mission: ProjectMissionLane; env: LaneEnv }) {
  const since = MissionSayFacts.waitingSince(mission);
  const waitedMs = useElapsed(since === undefined ? undefined : { workedAt: since });
  const today = useToday();
  // Adding the waited time to its start gives the present moment by the same clock: a start of
  // 1000 and 500 waited make 1500. Where nothing waits, no such clock runs and the value for today
  // is enough.
  const now = since === undefined || waitedMs === undefined ? today : since + waitedMs;
  const facts = MissionSayFacts.sayFactsOf(mission, env);
  return <ProjectMissionSayLine segments={missionSay(facts, now)} />;
}

/** The tasks outside any mission. */
function OtherLane({ slot, env }: { slot: ProjectTabSlot; env: LaneEnv }) {
  const [isOpen, setOpen] = useState(false);
  const { state } = env;
  const { otherCounts: counts = noTasks, lanes } = state;
  const { todo, queued, inProgress, done, cancelled } = counts;
  const hasTasks = todo + queued + inProgress + done + cancelled > 0;
  // Counts and loaded rows can disagree, so the lane disappears only when both are empty. The hook
  // has to stay above this return, as hooks must run in the same order on each render.
  if (!hasTasks && lanes.every(({ rows }) => rows.length === 0)) return null;
  const say = MissionSayFacts.otherSay(counts);
  return (
    <Lane
      title="其他任务"
      isOpen={isOpen}
      slot={slot}
      onToggle={() => setOpen(!isOpen)}
      say={
        <FoldReveal open={!isOpen && say.length > 0}>
          <ProjectMissionSayLine segments={say} />
        </FoldReveal>
      }
      runners={MissionSayFacts.otherRunnersOf(laneOf(state, 'in_progress'), env)}
    >
      <LaneStages laneId="~other" lanes={lanes} counts={counts} env={env}>
        {cancelled > 0 && <CancelledTasks count={cancelled} env={env} />}
      </LaneStages>
    </Lane>
  );
}

/** A lane: folded, it tells who works on its tasks, open it shows them. */
function Lane({
  title,
  mission,
  isOpen,
  slot,
  onToggle,
  say,
  runners,
  children,
}: Pick<Parameters<typeof ProjectLaneHeadBar>[0], 'title' | 'mission' | 'onToggle'> &
  Pick<Parameters<typeof ProjectMissionRunners>[0], 'runners'> & {
    isOpen: boolean;
    slot: ProjectTabSlot;
    say: ReactNode;
    children: ReactNode;
  }) {
  const lane = useRef<HTMLElement>(null);
  const reduce = useMotionReduce();
  // Shared by the head and the runners; the latter stand there only while the lane is folded, so
  // for them it opens. The position is corrected before onToggle, while the lane still has its
  // full height.
  const toggle = () => {
    if (isOpen) holdHead(lane.current, slot);
    onToggle();
  };
  return (
    <section ref={lane} aria-label={title}>
      <ProjectLaneHeadBar title={title} open={isOpen} mission={mission} onToggle={toggle} />
      {say}
      <FoldReveal open={!isOpen && runners.length > 0} dropWhenClosed>
        <ProjectMissionRunners runners={runners} onTap={toggle} />
      </FoldReveal>
      {!isOpen && runners.length === 0 && <div className={styles.gap} />}
      <FoldReveal open={isOpen} dropWhenClosed>
        <ArriveFade arrive={reduce}>{children}</ArriveFade>
      </FoldReveal>
    </section>
  );
}

/** A lane that closes under its head stays where the member sees that. */
function holdHead(lane: HTMLElement | null, slot: ProjectTabSlot): void {
  const top = lane?.getBoundingClientRect().top ?? 0;
  // Only a lane whose top has scrolled above the lower edge of the bar is moved. With the top at
  // -300 and the edge at 100 the jump is -400, which brings the two together; a top at 150 is left
  // alone.
  if (lane && top < slot.barBottom) slot.jumpBy(top - slot.barBottom);
}
