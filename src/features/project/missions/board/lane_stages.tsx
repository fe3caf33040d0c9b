/*
 * Lays out an open lane as one place per board stage, each with its held tasks, cards, a fold and
 * a row to load more. LaneStages pairs the loaded rows with the stages and lets the stage rule
 * work out what each holds; Stage and HeldHeads draw that and keep rows that leave until their
 * motion ends. Which stages are expanded is kept in the shared environment, so a tap on the fold
 * reports there first and then loads a page if there is nothing to reveal.
 */
import { type ReactNode, useState } from 'react';
import { useIsShown } from '../../../../core/use_is_shown';
import * as LaneLimits from '../../../../data/projects/lanes/lane_limits';
import type { ProjectLaneRows } from '../../../../data/projects/lanes/lane_state';
import { FoldReveal } from '../../../../motion/fold';
import { useMovingRows } from '../../../../motion/list/moving_rows';
import { RowCollapse } from '../../../../motion/list/row_collapse';
import { Pressable } from '../../../../motion/pressable';
import type { ProjectMissionLaneHead } from '../../../../protocol/project_lane';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import type { ProjectTaskCounts } from '../../../../protocol/project_task_counts';
import { ProjectLaneMore, useReportMoreFail } from '../../../../widgets/rows/project_lane_more';
import * as ProjectBoardStage from '../../board/project_board_stage';
import { PersonPicture } from '../../cards/person_picture';
import { ProjectStatusIcon } from '../../marks/project_event_icon';
import * as ProjectHoldText from '../../rules/project_hold_text';
import { LaneCard, LaneRelease } from './lane_card';
import { knownNameOf, type LaneEnv } from './lane_env';
import * as LaneStageRule from './lane_stage_rule';
import styles from './lane_stages.module.css';
import { ProjectHeldHeadCard } from './project_held_head_card';

/** The tasks of an open lane by how far they are: one stage below the other, or side by side where there is room. */
export function LaneStages({
  laneId,
  lanes,
  counts,
  mission,
  env,
  children,
}: {
  laneId: string;
  /** By the status of their tasks. */
  lanes: readonly ProjectLaneRows[];
  counts: ProjectTaskCounts;
  /** Absent for the tasks outside any. */
  mission?: ProjectMissionLaneHead;
  env: LaneEnv;
  /** What else belongs to the last stage. */
  children?: ReactNode;
}) {
  return (
    <div className={styles.stages}>
      {ProjectBoardStage.boardStages.map((stage) => {
        const { status } = stage;
        // Undefined when no loaded lane has this status. The stage still takes its number from the
        // counts, so it can stand there with a fold and no cards.
        const lane = lanes.find(({ key }) => key === status);
        const { hidden } = env;
        return (
          <Stage
            key={status}
            {...stage}
            stageKey={`${laneId}|${status}`}
            lane={lane}
            filled={LaneStageRule.stageOf(status, { rows: lane?.rows, counts, hidden, mission })}
            env={env}
          >
            {status === 'done' && children}
          </Stage>
        );
      })}
    </div>
  );
}

const idOf = ({ taskId }: { readonly taskId: string }) => taskId;

function Stage({
  status,
  label,
  stageKey,
  lane,
  filled,
  env,
  children,
}: ProjectBoardStage.ProjectBoardStage & {
  /**
   * Lane id and status joined by a bar, such as "~other|done", so that the same status in two
   * lanes expands separately.
   */
  stageKey: string;
  lane: ProjectLaneRows | undefined;
  filled: LaneStageRule.LaneStage;
  env: LaneEnv;
  children: ReactNode;
}) {
  const { tasks, count } = filled;
  const isExpanded = env.expanded.has(stageKey);
  const first = LaneStageRule.shownAtFirst(status);
  // A task that drops out of the list stays in cards.shown, marked as leaving, until its row has
  // collapsed and cards.done removes it. That is why the stage stays open below while cards are
  // shown, even if its count is 0 already.
  const cards = useMovingRows(isExpanded ? tasks : tasks.slice(0, first), idOf);
  const folded = LaneStageRule.foldedCount(status, filled);
  // Only the first done task shows its summary. Held tasks are sorted to the front, so that is a
  // held one if any is loaded and visible.
  const summarised = status === 'done' ? tasks[0] : undefined;
  return (
    <FoldReveal
      open={count > 0 || cards.shown.length > 0 || Boolean(children)}
      className={styles.place}
    >
      <section className={styles.stage} data-testid={`lane-sec:${stageKey}`}>
        <h4 className={styles.head} aria-label={`${label} ${count}`}>
          <ProjectStatusIcon status={status} size={16} />
          <span className={styles.label}>{label}</span>
          <span className={styles.count}>{count}</span>
        </h4>
        <HeldHeads filled={filled} env={env} />
        {cards.shown.map(({ key, row: task, born, leaving }) => (
          <RowCollapse key={key} born={born} leaving={leaving} onGone={() => cards.done(key)}>
            <div className={styles.card} data-row={leaving ? undefined : `card:${key}`}>
              <LaneCard task={task} env={env} withSummary={task === summarised} />
            </div>
          </RowCollapse>
        ))}
        <FoldReveal open={!isExpanded && folded > 0} dropWhenClosed>
          <Folded
            stageKey={stageKey}
            count={folded}
            tasks={tasks.slice(first)}
            lane={lane}
            env={env}
            onTap={() => env.onExpand(stageKey)}
          />
        </FoldReveal>
        {isExpanded && lane?.cursor !== undefined && (
          <ProjectLaneMore
            label={ProjectBoardStage.moreText(LaneLimits.moreOf(lane.key, count, tasks.length))}
            busy={lane.loadingMore}
            onMore={() => env.lanes.pages.more(lane)}
            data-testid={`lane-more:${stageKey}`}
          />
        )}
        {children}
      </section>
    </FoldReveal>
  );
}

/** The held tasks that are not among the cards. */
function HeldHeads({
  filled: { held, heldMore },
  env,
}: {
  filled: LaneStageRule.LaneStage;
  env: LaneEnv;
}) {
  // Keyed by task id, which is why the key can serve as the id to release. A row that is leaving
  // loses its button at once, so it cannot be released again while it collapses.
  const { shown, done } = useMovingRows(held, idOf);
  // The last number stays while its line closes.
  const [lastMore, setLastMore] = useState(heldMore);
  // Set during the render, so React renders again at once with the new number; the comparison with
  // lastMore keeps this from repeating. A change to 0 is not stored: from 3 to 0, the text still
  // says 3 while the fold closes.
  if (heldMore > 0 && heldMore !== lastMore) setLastMore(heldMore);
  return (
    <>
      {shown.map(({ key, row, born, leaving }) => (
        <RowCollapse key={key} born={born} leaving={leaving} onGone={() => done(key)}>
          <div className={styles.card}>
            <ProjectHeldHeadCard
              held={row}
              releaserName={knownNameOf(env.names, row.releaserId)}
              releaseButton={row.canRelease && !leaving && <LaneRelease taskId={key} env={env} />}
              onOpen={env.onOpen}
            />
          </div>
        </RowCollapse>
      ))}
      <FoldReveal open={heldMore > 0} dropWhenClosed>
        <p className={styles.heldMore} data-testid="lane-held-head-more">
          {ProjectHoldText.headHeldMore(lastMore)}
        </p>
      </FoldReveal>
    </>
  );
}

/** Stands for the tasks that are folded away, with the pictures of who is to do them. */
function Folded({
  stageKey,
  count,
  tasks,
  lane,
  env: { lanes, names },
  onTap,
}: {
  stageKey: string;
  count: number;
  /** Those of them that are loaded. */
  tasks: readonly ProjectTaskView[];
  lane: ProjectLaneRows | undefined;
  env: LaneEnv;
  onTap: () => void;
}) {
  const isShown = useIsShown();
  const reportFail = useReportMoreFail();
  // A task without an assignee yields an empty array, which flatMap drops. The Set keeps each
  // person once, in the order of their first task, and the first three get a picture.
  const people = [...new Set(tasks.flatMap(({ assigneeId }) => assigneeId || []))];
  const unfold = async () => {
    // Expands before anything is loaded, so the stage responds to the tap without waiting for the
    // server.
    onTap();
    if (tasks.length > 0 || !lane) return;
    // The member may have left during the wait, so whether this is still shown is asked
    // afterwards, and a failure is reported only then.
    if (!(await lanes.pages.more(lane)) && isShown()) reportFail();
  };
  return (
    <Pressable
      kind="text"
      className={styles.folded}
      data-testid={`lane-fold:${stageKey}`}
      onClick={() => void unfold()}
    >
      {people.slice(0, 3).map((id) => (
        <PersonPicture key={id} person={names.personOf(id)} size={20} />
      ))}
      <span>{ProjectHoldText.headHeldMore(count)}</span>
    </Pressable>
  );
}
