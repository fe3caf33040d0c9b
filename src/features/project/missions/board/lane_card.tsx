/*
 * Fits a task of a lane to the general task card: the ids on the task are turned into people,
 * names and an ask through the shared environment. The release button is a component of its own
 * that needs just a task id, so it also serves held tasks of which no full task is loaded.
 */
import { missionLaneOf } from '../../../../data/projects/lanes/lane_state';
import type { ProjectTaskView } from '../../../../protocol/project_task';
import { releaserIdOf } from '../../cards/project_card_hold';
import * as ProjectLiveText from '../../cards/project_live_text';
import { ProjectTaskCard } from '../../cards/project_task_card';
import { ProjectHoldReleaseButton } from '../project_hold_release_button';
import { knownNameOf, type LaneEnv } from './lane_env';

/** The card of a task in a lane. */
export function LaneCard({
  task,
  env,
  withSummary = false,
}: {
  task: ProjectTaskView;
  env: LaneEnv;
  withSummary?: boolean;
}) {
  const { state, names, askOf, onOpen } = env;
  const { taskId, assigneeId, missionId, status, hold } = task;
  const mission = missionId ? missionLaneOf(state, missionId) : undefined;
  // All three must be true: a done task without a hold has nothing to release, and a held one gets
  // the button only if its hold allows releasing.
  const canRelease = status === 'done' && hold.held !== undefined && hold.canRelease;
  return (
    <ProjectTaskCard
      task={task}
      assignee={assigneeId ? names.personOf(assigneeId) : undefined}
      withSummary={withSummary}
      ask={askOf(task)}
      onMission={{
        openDepTitles: ProjectLiveText.openTitlesOf(task, names.openTitleOf),
        releaserName: knownNameOf(names, releaserIdOf(task)),
        coordinatorName: knownNameOf(names, mission?.head.coordinatorAgentId),
        releaseButton: canRelease && <LaneRelease taskId={taskId} env={env} />,
      }}
      onOpen={onOpen}
    />
  );
}

/** Releases a held task. */
export function LaneRelease({
  taskId,
  env: { release, names, lanes },
}: {
  taskId: string;
  env: LaneEnv;
}) {
  // Once the task is gone, the lanes are refreshed; nobody waits for that promise here.
  return (
    <ProjectHoldReleaseButton
      onRelease={() => release(taskId)}
      titleOf={names.openTitleOf}
      onGone={() => void lanes.refresh()}
    />
  );
}
